/*
 * Applies a partial edit in place: a field the body leaves out keeps its value, and a new size is
 * passed on to the plans and the manifest. Because a later check can throw after an earlier field
 * was set, the record passed in has to be a copy that can be discarded.
 */
import { HttpError } from '../http/http-error'
import { textField } from '../http/read-fields'
import type { ServiceContext } from '../records/service-context'
import { applyImageSpec } from './freeze-manifest'
import { readImageSpec } from './image-spec'
import { isActive } from './job'
import type { ProjectRecord } from './project-record'
import { readImageCount } from './read-image-count'

/** Changes the name, the number of images or their size. */
export function editProject(
  { records, settings }: ServiceContext,
  record: ProjectRecord,
  body: Record<string, unknown>,
): void {
  const { project, job } = record
  if (body.name !== undefined) {
    const name = textField(body, 'name')
    if (!name) throw new HttpError(400, 'NAME_MISSING', '项目名称不能为空。')
    project.name = name
  }
  if (body.target_image_count !== undefined) {
    if (project.directions.length > 0) {
      throw new HttpError(409, 'IMAGE_COUNT_LOCKED', '提示词已生成，不能修改图片张数。')
    }
    project.target_image_count = readImageCount(body.target_image_count, settings)
  }
  const spec = readImageSpec(body)
  // An active intake job doesn't block a new size; an active job of another workflow does.
  if (spec && isActive(job) && job.workflow !== 'project_intake_v2') {
    throw new HttpError(409, 'JOB_RUNNING', '图片正在生成，暂时不能修改规格。')
  }
  applyImageSpec(records, record, spec)
}
