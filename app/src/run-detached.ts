/** Starts work that nobody waits for; a failure of it is logged and goes no further. */
export function runDetached(what: string, work: () => unknown): void {
  Promise.resolve()
    .then(work)
    .catch((error) => console.error(`${what} failed:`, error))
}
