import { basename, extname } from 'node:path/posix'
import type { ProjectAsset } from '../../../contract/assets'
import { parseUrl } from '../settings/parse-url'

/** One asset of a project as an image request uses it. */
export interface ProjectGenerationAsset {
  assetId: string
  sha256?: string
  purpose?: string
  content_path?: string
  assetType: string
  fileName: string
  mimeType: string
  url: string
}

/** The service uses snake_case; records created by pages use camelCase. */
type AssetRecord = Partial<ProjectAsset> & {
  assetId?: string
  assetType?: string
  fileName?: string
  mimeType?: string
}

const IMAGE_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.webp', '.gif', '.avif', '.heic', '.heif']

/** Reference images go to the model; attachments are never sent. */
export function partitionProjectGenerationAssets(records: readonly AssetRecord[] | undefined): {
  referenceImages: ProjectGenerationAsset[]
  attachments: ProjectGenerationAsset[]
} {
  const referenceImages: ProjectGenerationAsset[] = []
  const attachments: ProjectGenerationAsset[] = []
  for (const record of records ?? []) {
    const url = record.url?.trim()
    if (!url) continue
    // The base is only needed to parse relative URLs.
    const path = parseUrl(url, 'http://localhost')?.pathname ?? ''
    const givenName = (record.file_name || record.fileName || '').trim()
    const mimeType = (
      record.mime_type ||
      record.mimeType ||
      'application/octet-stream'
    ).toLowerCase()
    const isImage =
      mimeType.startsWith('image/') ||
      IMAGE_EXTENSIONS.includes(extname(givenName || path).toLowerCase())
    const list = isImage ? referenceImages : attachments
    list.push({
      assetId: (record.id || record.assetId || '').trim(),
      ...(record.sha256 !== undefined && { sha256: record.sha256 }),
      ...(record.purpose !== undefined && { purpose: record.purpose }),
      ...(record.content_path !== undefined && { content_path: record.content_path }),
      assetType: (record.asset_type || record.assetType || '').trim() || 'attachment',
      fileName: givenName || basename(path) || 'asset',
      mimeType,
      url,
    })
  }
  return { referenceImages, attachments }
}
