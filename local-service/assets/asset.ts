/*
 * Describes an uploaded file and maps it to its public form, its URL and its place on disk. The
 * record holds the metadata while the bytes lie in a separate file, and the asset's id links
 * record, URL and file.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** A file that a user has uploaded. */
export interface AssetRecord {
  id: string
  ownerId: string
  projectId: string | null
  assetType: string
  fileName: string
  mimeType: string
  sha256: string
}

export function contentPath(asset: AssetRecord): string {
  return `/api/assets/${asset.id}/content`
}

export function isImage(asset: AssetRecord): boolean {
  return asset.mimeType.startsWith('image/')
}

/** The asset as the service's clients see it. */
export function publicAsset(asset: AssetRecord) {
  // The thumbnail is the full image under the same URL; other files get null.
  return {
    id: asset.id,
    project_id: asset.projectId,
    asset_type: asset.assetType,
    url: contentPath(asset),
    thumbnail_url: isImage(asset) ? contentPath(asset) : null,
    file_name: asset.fileName,
    mime_type: asset.mimeType,
    status: 'ready',
  }
}

export function assetFile(folder: string, assetId: string): string {
  // The file name has no extension; the type is known from the record's `mimeType`.
  return join(folder, 'assets', assetId)
}

export function readAsset(folder: string, assetId: string): Buffer {
  return readFileSync(assetFile(folder, assetId))
}
