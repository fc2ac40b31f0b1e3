/** Times are sent in UTC and without a zone. */
export function serviceTime(date: Date): string {
  return date.toISOString().slice(0, -1)
}

export function readServiceTime(text: string): number {
  return Date.parse(`${text}Z`)
}
