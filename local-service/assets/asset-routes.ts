/*
 * Serves uploads, per-project asset lists and the stored bytes. Both upload routes share one
 * function that checks the form, writes the file under a fresh id and then stores the record; the
 * content route goes the other way, from record to file.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { HttpError, notFound } from '../http/http-error'
import { readFormData } from '../http/read-form-data'
import type { Route, ServiceRequest, ServiceResponse } from '../http/route'
import { ownProject } from '../projects/own-project'
import { newId } from '../records/new-id'
import type { ServiceContext } from '../records/service-context'
import { type AssetRecord, assetFile, isImage, publicAsset, readAsset } from './asset'

const MAX_BYTES = 20 * 1024 * 1024

const ASSET_TYPES = [
  'product_image',
  'reference_image',
  'reference_file',
  'revision_source_image',
  'desktop_local_generation',
  'layer_overlay_image',
]

export function assetRoutes(context: ServiceContext): Route[] {
  const { records, folder } = context
  return [
    {
      method: 'POST',
      pattern: '/api/assets',
      // Null stores the asset without a project; a project can still list it through its
      // `briefAssetIds`.
      handle: (request) => upload(context, request, null),
    },
    {
      method: 'POST',
      pattern: '/api/projects/:id/assets',
      // The project is looked up before the form is parsed, so a failed lookup leaves no file
      // behind.
      handle: (request) => upload(context, request, ownProject(records, request).id),
    },
    {
      method: 'GET',
      pattern: '/api/projects/:id/assets',
      handle(request) {
        const { id, briefAssetIds } = ownProject(records, request)
        const items = records.assets
          .all()
          .filter((asset) => asset.projectId === id || briefAssetIds.includes(asset.id))
        return { data: { items: items.map(publicAsset) } }
      },
    },
    {
      method: 'GET',
      pattern: '/api/assets/:id/content',
      handle({ params, userId }) {
        const asset = records.assets.get(params.id!)
        // An unknown id gives undefined here, so it gets the same answer as another user's asset
        // and doesn't reveal which ids exist.
        if (asset?.ownerId !== userId) throw notFound('这个素材')
        // An SVG counts as an image and is shown inline, so `sandbox` is what keeps its scripts
        // from running when it is opened as a page.
        return {
          headers: {
            'Content-Type': asset.mimeType,
            'X-Content-Type-Options': 'nosniff',
            // Uploaded HTML must not run on the service's origin.
            'Content-Disposition': isImage(asset) ? 'inline' : 'attachment',
            'Content-Security-Policy': 'sandbox',
          },
          body: readAsset(folder, asset.id),
        }
      },
    },
  ]
}

async function upload(
  { folder, records }: ServiceContext,
  { headers, body, userId }: ServiceRequest,
  projectId: string | null,
): Promise<ServiceResponse> {
  const form = await readFormData(headers, body)
  const file = form?.get('file')
  if (!(file instanceof File) || file.size === 0)
    throw new HttpError(400, 'FILE_MISSING', '上传文件为空。')
  // Exactly 20 MiB (20,971,520 bytes) passes; one byte more is refused.
  if (file.size > MAX_BYTES) {
    throw new HttpError(413, 'FILE_TOO_LARGE', '单个素材不能超过 20MB。')
  }
  // A missing field becomes the string "null", which the list below rejects.
  const assetType = String(form?.get('asset_type'))
  if (!ASSET_TYPES.includes(assetType)) {
    throw new HttpError(400, 'ASSET_TYPE_INVALID', '不支持这种素材。')
  }

  const bytes = Buffer.from(await file.arrayBuffer())
  const asset: AssetRecord = {
    id: newId('asset'),
    ownerId: userId,
    projectId,
    assetType,
    fileName: file.name || 'asset',
    mimeType: file.type || 'application/octet-stream',
    sha256: createHash('sha256').update(bytes).digest('hex'),
  }
  const target = assetFile(folder, asset.id)
  // The file comes before the record: if the write throws, no record points at missing bytes.
  mkdirSync(dirname(target), { recursive: true })
  writeFileSync(target, bytes)
  records.assets.put(asset)
  return { data: { asset: publicAsset(asset) } }
}
