const ZONE = /(?:z|[+-]\d{2}:\d{2})$/i

/** Parses a service timestamp to milliseconds: as UTC if it has no zone, 0 if it is invalid. */
export function parseServerTime(text: string | null | undefined): number {
  if (!text) return 0
  return Date.parse(ZONE.test(text) ? text : `${text}Z`) || 0
}
