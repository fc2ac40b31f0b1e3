/*
 * Takes a report of images made on the user's machine and keeps it as one message in the project.
 * Repeated reports replace that message but collect its asset ids, so images can be reported one
 * after another. The project becomes delivered when a report counts as complete; no job is
 * involved.
 */
import { HttpError } from '../http/http-error'
import { textField, textListField } from '../http/read-fields'
import { checkManifest } from '../projects/freeze-manifest'
import { newMessage } from '../projects/message'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'

const TYPE = 'desktop_local_generation_complete'

/** Records that the images were generated on the user's machine, which delivers the project. */
export function reportLocalImages(
  { now }: ServiceContext,
  record: ProjectRecord,
  body: Record<string, unknown>,
): void {
  const { project } = record
  const count = Number(body.local_image_count)
  // A missing count becomes NaN and is refused here, as are fractions, zero and negative numbers.
  if (!Number.isInteger(count) || count < 1) {
    throw new HttpError(400, 'IMAGE_COUNT_INVALID', '本机图片数量无效。')
  }
  if (body.expected_manifest_sha256 !== undefined) {
    checkManifest(record, body.expected_manifest_sha256)
  }
  const earlier = project.messages.find((message) => message.message_type === TYPE)
  const newIds = textListField(body, 'asset_ids')
  const payload = {
    local_image_count: count,
    profile_name: textField(body, 'profile_name'),
    model_id: textField(body, 'model_id'),
  }
  // Merges the ids before the old message is dropped: [a, b] and then [b, c] give [a, b, c].
  const assetIds = [...new Set([...(earlier?.asset_ids ?? []), ...newIds])]
  project.messages = project.messages.filter((message) => message !== earlier)
  project.messages.push(
    newMessage(now(), 'designer', TYPE, '图片已在桌面端生成。', { assetIds, payload }),
  )
  // A single image may be uploaded for the layer editor while others are still generating.
  const isComplete = newIds.length === 0 || count >= (project.resolved_target_image_count ?? 1)
  // With a target of 4, a report of 1 image with an asset id leaves the status alone; a count of
  // 4, or a report without asset ids, delivers.
  if (isComplete) project.status = 'delivered'
}
