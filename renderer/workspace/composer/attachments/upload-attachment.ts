import { desktopClient } from '../../../api/client/desktop-client'
import { readFileBase64 } from '../../../api/client/read-file-base64'
import type { ProjectAsset } from '../../../api/records/project-asset'
import { assetTypeForFile } from './attachment-kinds'

/** Uploads a file. Without `projectId`, the asset is attached later, by id, with the brief. */
export async function uploadAttachment(file: File, projectId?: string): Promise<ProjectAsset> {
  const { asset } = await desktopClient.assets.upload({
    projectId: projectId || undefined,
    assetType: assetTypeForFile(file),
    fileName: file.name || 'asset',
    mimeType: file.type || 'application/octet-stream',
    base64: await readFileBase64(file),
  })

  return asset
}
