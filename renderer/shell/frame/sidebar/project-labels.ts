/*
 * Turns a project's status and timestamp into the short Chinese texts of its sidebar row, and
 * tells which statuses wait for the user.
 */
import { parseServerTime } from '../../../api/records/parse-server-time'

const STATUS_LABELS = new Map([
  ['draft', '草稿'],
  ['not_started', '未开始'],
  ['waiting_clarification', '等待补充信息'],
  ['waiting_direction', '等待确认创意'],
  ['ready_to_generate', '待生成'],
  ['generating', '生成中'],
  ['delivered', '已交付'],
  ['failed', '失败'],
])

const WAITING_FOR_USER = ['waiting_clarification', 'waiting_direction', 'ready_to_generate']

export function projectStatusLabel(status: string | null | undefined): string {
  // `||` makes null, undefined and "" read as not started. A status missing from the map is shown
  // as it is, so "paused" stays "paused".
  return STATUS_LABELS.get(status || 'not_started') ?? status ?? ''
}

/** Whether the project needs the user's input to continue. */
export function isWaitingForUser(status: string): boolean {
  return WAITING_FOR_USER.includes(status)
}

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** A short relative time for a service timestamp; "" if it is invalid. */
export function relativeTimeLabel(time: string | null | undefined, now = Date.now()): string {
  const timestamp = parseServerTime(time)
  if (!timestamp) return ''
  // A server clock ahead of this one would give a negative age; it counts as 0.
  const elapsed = Math.max(0, now - timestamp)
  const days = Math.floor(elapsed / DAY)
  if (elapsed < MINUTE) return '刚刚'
  if (elapsed < HOUR) return `${Math.floor(elapsed / MINUTE)} 分`
  if (elapsed < DAY) return `${Math.floor(elapsed / HOUR)} 小时`
  if (days < 30) return `${days} 天`
  // Months are 30 days and years 365, so 364 days give floor(364 / 30) = 12 months and one day
  // more gives 1 year.
  if (days < 365) return `${Math.floor(days / 30)} 月`
  return `${Math.floor(days / 365)} 年`
}
