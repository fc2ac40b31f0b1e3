import { notFound } from '../http/refusal'
import type { ServiceRequest } from '../http/route'
import type { Records } from '../records/records'
import type { ProjectRecord } from './project-record'

/** The project that the path's ":id" names; another user's counts as missing. */
export function ownProject(
  records: Records,
  { params, userId }: Pick<ServiceRequest, 'params' | 'userId'>,
): ProjectRecord {
  const record = records.projects.get(params.id!)
  if (record?.ownerId !== userId) throw notFound('这个项目')
  return record
}
