/** Whether the text can be an id of the service, which stands in an address as it is. */
export function isServiceId(text: string): boolean {
  return /^[A-Za-z0-9_-]+$/.test(text)
}
