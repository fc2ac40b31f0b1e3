/*
 * Resolves the pause in which an intake job waits for the user to pick a designer. It checks the
 * waiting state, the designer and the optional token before it changes the record, then stores the
 * choice in the project and the intake and sends the job back to parsing the brief.
 */
import { HttpError } from '../http/http-error'
import { textField } from '../http/read-fields'
import { designerImageSpec } from '../projects/image-spec'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'
import { resumeIntake } from './queue-job'

/** Applies the user's choice: a recommended designer, the current one, or direct generation. */
export function chooseDesigner(
  { designers }: ServiceContext,
  record: ProjectRecord,
  body: Record<string, unknown>,
): void {
  const { job, project, intake } = record
  if (job?.status !== 'waiting_input' || job.waitReason !== 'designer_selection') {
    throw new HttpError(409, 'NOT_WAITING', '这个项目已经不需要选择设计师。')
  }
  const designer = designers.find(({ id }) => id === body.designer_id)
  if (!designer)
    throw new HttpError(400, 'DESIGNER_UNKNOWN', '这位设计师暂时无法接单，请重新选择。')

  const token = textField(body, 'direct_generation_token')
  // The token has to match the one in the routing result stored on the job when it began to wait.
  // A request without a token passes and may still ask for manual direct generation.
  if (token && token !== job.routing?.direct_generation_token) {
    throw new HttpError(409, 'DIRECT_TOKEN_INVALID', '需求评估已更新，请重新匹配设计师。')
  }
  if (token) intake.direct = 'ready'
  else if (body.manual_direct_generation === true) intake.direct = 'manual'

  project.designer_id = designer.id
  if (body.use_designer_default_image_spec === true) {
    Object.assign(project, designerImageSpec(designer))
  }
  // Without this flag the resumed intake would, while routing is on, ask for a designer again.
  intake.designerChosen = true
  resumeIntake(record)
}
