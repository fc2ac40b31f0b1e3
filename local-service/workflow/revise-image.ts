import { textField } from '../http/read-fields'
import { notFound, Refusal } from '../http/refusal'
import { newMessage } from '../projects/message'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'
import { queueJob } from './new-job'

/** Queues a new version of one delivered image after the user's remarks. */
export function reviseImage(
  context: ServiceContext,
  record: ProjectRecord,
  variantId: string,
  body: Record<string, unknown>,
): void {
  const { project } = record
  const variant = project.variants.find(({ id }) => id === variantId)
  const feedback = textField(body, 'feedback')
  const rounds = project.max_revision_rounds ?? context.settings.capabilities.max_revision_rounds
  if (!variant) throw notFound('这张图片')
  if (!feedback) throw new Refusal(400, 'FEEDBACK_MISSING', '请先写下修改意见。')
  if (variant.settlement_status !== 'settled') {
    throw new Refusal(409, 'NOT_DELIVERED', '这张图片还没有交付，暂时不能修改。')
  }
  if (project.revision_count >= rounds) {
    throw new Refusal(409, 'REVISION_LIMIT', `已达到最大修改轮数（${rounds}轮），请新建委托继续。`)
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
    // The client shows the remark by itself until the new version is there.
    messageOnDelivery: newMessage(context.now(), 'user', 'user_revision', feedback),
  })
}

function checkSnapshot(snapshot: unknown): void {
  if (snapshot === undefined) return
  const { data_url: dataUrl, annotations } = (snapshot ?? {}) as Record<string, unknown>
  const fits =
    typeof dataUrl === 'string' && dataUrl.startsWith('data:image/') && Array.isArray(annotations)
  if (!fits) throw new Refusal(400, 'SNAPSHOT_INVALID', '批注截图无效，请重新批注。')
}
