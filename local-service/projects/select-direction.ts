/*
 * Stores the user's choice of direction, makes the project ready to generate and notes the choice
 * in the conversation. The choice can still be changed while the project is ready, and each time
 * adds another message; in later statuses it is refused with a 409.
 */
import { HttpError, notFound } from '../http/http-error'
import type { ServiceContext } from '../records/service-context'
import { newMessage } from './message'
import type { ProjectRecord } from './project-record'

export function selectDirection(
  { now }: ServiceContext,
  { project }: ProjectRecord,
  directionId: string,
): void {
  const direction = project.directions.find(({ id }) => id === directionId)
  if (!direction) throw notFound('这个创意方向')
  if (!['waiting_direction', 'ready_to_generate'].includes(project.status)) {
    throw new HttpError(409, 'DIRECTION_LOCKED', '这个项目已经确认过创意方向。')
  }
  project.selected_direction_id = direction.id
  project.status = 'ready_to_generate'
  project.messages.push(
    newMessage(now(), 'user', 'user_direction_choice', `确认创意：${direction.name}`),
  )
}
