/** Whether the text is a well-formed service id, which is safe in a URL without encoding. */
export function isServiceId(text: string): boolean {
  return /^[A-Za-z0-9_-]+$/.test(text)
}
