/*
 * Turns a submitted brief into a stored project with a queued intake job. The brief, the designer,
 * the assets and the image a designer may require are checked before anything is stored. Then the
 * project is built with the brief as its first message, the assets are linked to it, the job is
 * queued and the record is saved. From there the workflow steps take over.
 */
import { isImage } from '../assets/asset'
import { HttpError } from '../http/http-error'
import { textField, textListField } from '../http/read-fields'
import { designerImageSpec, readImageSpec } from '../projects/image-spec'
import { newMessage } from '../projects/message'
import { newProject } from '../projects/new-project'
import type { ProjectRecord } from '../projects/project-record'
import { readImageCount } from '../projects/read-image-count'
import type { ServiceContext } from '../records/service-context'
import { headlineOfBrief } from './headline'
import { queueJob } from './queue-job'

/** Creates a project from a brief and queues its intake. */
export function startFromBrief(
  context: ServiceContext,
  ownerId: string,
  body: Record<string, unknown>,
): ProjectRecord {
  const { records, settings, designers, now } = context
  const brief = textField(body, 'brief')
  const designer = designers.find(({ id }) => id === body.designer_id)
  const assetIds = textListField(body, 'asset_ids')
  // Unknown ids and other users' assets drop out here, and the length check below notices: 3 ids
  // with 2 assets left are refused.
  const assets = assetIds
    .map((id) => records.assets.get(id))
    .filter((asset) => asset?.ownerId === ownerId)
    .filter((asset) => asset !== undefined)
  if (!brief) throw new HttpError(400, 'BRIEF_MISSING', '请先写下你的设计需求。')
  if (!designer)
    throw new HttpError(400, 'DESIGNER_UNKNOWN', '这位设计师暂时无法接单，请重新选择。')
  if (assets.length !== assetIds.length) {
    throw new HttpError(400, 'ASSET_UNKNOWN', '有素材已失效，请重新上传。')
  }
  if (designer.requires_image_asset && !assets.some(isImage)) {
    throw new HttpError(400, 'IMAGE_ASSET_REQUIRED', '请您提供必要的图片作为参考。')
  }

  // The designer's spec, when asked for, replaces the one in the request, which is then not read.
  const designersSpec =
    body.use_designer_default_image_spec === true ? designerImageSpec(designer) : undefined
  const record = newProject(context, ownerId, {
    name: headlineOfBrief(brief),
    brief_summary: brief.slice(0, 60),
    status: 'not_started',
    designer_id: designer.id,
    target_image_count: readImageCount(body.target_image_count ?? 'auto', settings),
    messages: [newMessage(now(), 'user', 'user_message', brief, { assetIds })],
    ...(designersSpec ?? readImageSpec(body)),
  })
  // The full text, from which the directions are later built; brief_summary holds at most its
  // first 60 characters.
  record.brief = brief
  record.briefAssetIds = assetIds
  // An asset that already belongs to a project keeps that link.
  for (const asset of assets) {
    records.assets.put({ ...asset, projectId: asset.projectId ?? record.id })
  }
  queueJob(context, record, 'project_intake_v2')
  // The route does not save this record itself, so it has to be stored here.
  return records.projects.put(record)
}
