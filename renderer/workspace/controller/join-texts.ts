/** What comes back after a failure stands before what was typed meanwhile. */
export function joinTexts(returned: string, typed: string): string {
  return [returned, typed].filter((text) => text.trim() !== '').join('\n')
}
