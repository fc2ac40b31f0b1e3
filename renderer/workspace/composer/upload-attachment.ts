import { desktopClient } from '../../api/client/desktop-client'
import { readFileBase64 } from '../../api/client/read-file-base64'
import type { ProjectAsset } from '../../api/records/project-asset'
import { assetTypeForFile } from './attachment-kinds'

/** Gives a file to the service; without a project it waits for the brief that names it. */
export async function uploadAttachment(file: File, projectId?: string): Promise<ProjectAsset> {
  const reply = await desktopClient.assets.upload({
    projectId: projectId || undefined,
    assetType: assetTypeForFile(file),
    fileName: file.name || 'asset',
    mimeType: file.type || 'application/octet-stream',
    base64: await readFileBase64(file),
  })
  const { asset } = reply as { asset?: ProjectAsset }
  if (!asset?.id) throw new Error(`The upload of ${file.name} was answered without an asset.`)
  return asset
}
