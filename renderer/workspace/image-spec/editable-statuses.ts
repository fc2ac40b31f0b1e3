/*
 * Groups project statuses into two lists; the second extends the first with `delivered`, so an
 * addition to the first reaches both.
 */
import type { ProjectStatus } from '../../api/records/project'

export const COUNT_EDITABLE_STATUSES: readonly ProjectStatus[] = [
  'draft',
  'not_started',
  'waiting_clarification',
  'waiting_direction',
  'ready_to_generate',
]

export const SPEC_EDITABLE_STATUSES: readonly ProjectStatus[] = [
  ...COUNT_EDITABLE_STATUSES,
  'delivered',
]
