const ZONE = /(?:z|[+-]\d{2}:\d{2})$/i

/** A time text of the service in milliseconds: UTC when it names no zone, 0 when it can't be read. */
export function parseServerTime(text: string | null | undefined): number {
  if (!text) return 0
  return Date.parse(ZONE.test(text) ? text : `${text}Z`) || 0
}
