/*
 * Checks the user's feedback on one image and queues a job that makes its next version. The image
 * must be settled and the project must have revision rounds left. The variant's id, direction and
 * index go into the job, so the new image joins the versions of the old one. The feedback serves
 * as the prompt and also becomes a user message once the job delivers.
 */
import { HttpError, notFound } from '../http/http-error'
import { textField } from '../http/read-fields'
import { newMessage } from '../projects/message'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'
import { queueJob } from './queue-job'

/** Queues a revision of one delivered image from the user's feedback. */
export function reviseImage(
  context: ServiceContext,
  record: ProjectRecord,
  variantId: string,
  body: Record<string, unknown>,
): void {
  const { project } = record
  const variant = project.variants.find(({ id }) => id === variantId)
  const feedback = textField(body, 'feedback')
  // A limit on the project itself wins over the general setting.
  const rounds = project.max_revision_rounds ?? context.settings.capabilities.max_revision_rounds
  if (!variant) throw notFound('这张图片')
  if (!feedback) throw new HttpError(400, 'FEEDBACK_MISSING', '请先写下修改意见。')
  if (variant.settlement_status !== 'settled') {
    throw new HttpError(409, 'NOT_DELIVERED', '这张图片还没有交付，暂时不能修改。')
  }
  // revision_count rises on delivery: with a limit of 3, a count of 2 still allows a revision and
  // a count of 3 refuses it.
  if (project.revision_count >= rounds) {
    throw new HttpError(
      409,
      'REVISION_LIMIT',
      `已达到最大修改轮数（${rounds}轮），请新建委托继续。`,
    )
  }
  checkSnapshot(body.annotation_snapshot)

  queueJob(context, record, 'revision_v2', {
    images: [
      {
        planIndex: variant.direction_image_index,
        directionId: variant.direction_id,
        sourceVariantId: variant.id,
        prompt: feedback,
        parameters: {},
      },
    ],
    // The client shows the feedback optimistically until the new version is delivered.
    messageOnDelivery: newMessage(context.now(), 'user', 'user_revision', feedback),
  })
}

function checkSnapshot(snapshot: unknown): void {
  if (snapshot === undefined) return
  // null becomes an empty object and is refused below, whereas a snapshot that was left out is
  // accepted above.
  const { data_url: dataUrl, annotations } = (snapshot ?? {}) as Record<string, unknown>
  const fits =
    typeof dataUrl === 'string' && dataUrl.startsWith('data:image/') && Array.isArray(annotations)
  if (!fits) throw new HttpError(400, 'SNAPSHOT_INVALID', '批注截图无效，请重新批注。')
}
