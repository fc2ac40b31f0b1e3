import { notFound } from '../http/http-error'
import type { ServiceRequest } from '../http/route'
import type { Records } from '../records/records'
import type { ProjectRecord } from './project-record'

/** The project named by the ":id" parameter. Another user's project is a 404. */
export function ownProject(
  records: Records,
  { params, userId }: Pick<ServiceRequest, 'params' | 'userId'>,
): ProjectRecord {
  const record = records.projects.get(params.id!)
  if (record?.ownerId !== userId) throw notFound('这个项目')
  return record
}
