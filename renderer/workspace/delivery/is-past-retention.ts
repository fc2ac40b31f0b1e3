import { parseServerTime } from '../../api/records/parse-server-time'

const RETENTION_MS = 720 * 60 * 60 * 1000

/** Whether the service may have deleted an image that was created at this time. */
export function isPastRetention(createdAt: string | undefined): boolean {
  const created = parseServerTime(createdAt)
  return created > 0 && Date.now() - created > RETENTION_MS
}
