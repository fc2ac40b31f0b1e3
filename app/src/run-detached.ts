/** Runs work in the background and logs its failure. */
export function runDetached(what: string, work: () => unknown): void {
  Promise.resolve()
    .then(work)
    .catch((error) => console.error(`${what} failed:`, error))
}
