/*
 * Keeps a project's generation manifest in step with its plans. The manifest is rebuilt from the
 * first direction's plans and the brief's image assets, and a SHA-256 over that content decides
 * whether a new version is stored. A change of image size goes to the project and its plans first,
 * then through the same rebuild. Clients send the hash back with an edit, and a mismatch shows
 * that they worked from an older manifest.
 */
import { createHash } from 'node:crypto'
import { contentPath, isImage } from '../assets/asset'
import { HttpError } from '../http/http-error'
import type { Records } from '../records/records'
import { formatSize, plannedSize } from './image-spec'
import type { ImageSpec, ManifestPage, ReferenceAsset } from './project'
import type { ProjectRecord } from './project-record'

/** Whether the project's plans can be generated only from a frozen manifest. */
function needsManifest({ project }: ProjectRecord): boolean {
  return project.directions.some(({ image_plans }) =>
    image_plans.some((plan) => plan.contract_version === 'unified_proposal_v3'),
  )
}

/** Rebuilds the manifest. Its hash and version change only if its content did. */
export function freezeManifest(records: Records, record: ProjectRecord): void {
  const { project } = record
  if (!needsManifest(record)) return
  const plans = project.directions[0]?.image_plans ?? []
  const references = referenceAssets(records, record)
  const pages = plans.map(
    (plan): ManifestPage => ({
      index: plan.index,
      prompt: plan.image_prompt ?? '',
      image_plan_size: plan.size,
      image_spec: { size: plan.size },
      reference_assets: references,
    }),
  )
  // The project's own tier, ratio and edges are hashed along with the pages, so a change to one of
  // them gives a new hash even if the plans' size text stays the same.
  const sha256 = createHash('sha256')
    .update(JSON.stringify([pages, imageSpecOf(project)]))
    .digest('hex')
  const current = project.generation_manifest
  // Equal content leaves the version and previousManifest alone. A first manifest gets version 1;
  // a change to version 3 keeps 3 as previousManifest and stores 4.
  if (current?.sha256 === sha256) return
  if (current) record.previousManifest = current
  project.generation_manifest = { sha256, version: (current?.version ?? 0) + 1, pages }
}

export function applyImageSpec(
  records: Records,
  record: ProjectRecord,
  spec: ImageSpec | undefined,
): void {
  if (!spec) return
  Object.assign(record.project, spec)
  // With null edges the project keeps the nulls, while the plans get a concrete size.
  const size = formatSize(plannedSize(spec))
  for (const direction of record.project.directions) {
    for (const plan of direction.image_plans) plan.size = size
  }
  freezeManifest(records, record)
}

/** Rejects a change based on an outdated manifest. */
export function checkManifest(record: ProjectRecord, expectedSha256: unknown): void {
  const current = record.project.generation_manifest
  if (current && expectedSha256 !== current.sha256) {
    throw new HttpError(409, 'MANIFEST_CHANGED', '设计方案已更新，请核对最新提示词后重试。')
  }
}

function imageSpecOf(project: ImageSpec): unknown[] {
  return [
    project.image_resolution_tier,
    project.image_aspect_ratio,
    project.image_width,
    project.image_height,
  ]
}

/**
 * Ids without a stored asset and assets that aren't images drop out. The order of briefAssetIds is
 * kept and affects the hash.
 */
function referenceAssets(records: Records, { briefAssetIds }: ProjectRecord): ReferenceAsset[] {
  return briefAssetIds
    .map((id) => records.assets.get(id))
    .filter((asset) => asset !== undefined)
    .filter(isImage)
    .map((asset) => ({
      asset_id: asset.id,
      content_path: contentPath(asset),
      file_name: asset.fileName,
      mime_type: asset.mimeType,
      sha256: asset.sha256,
    }))
}
