/*
 * Uploads a file through the desktop client as base64, with a fixed name if the file has none and
 * the generic binary type if the browser could not tell its type.
 */
import { desktopClient } from '../api/client/desktop-client'
import { readFileBase64 } from '../api/client/read-file-base64'
import type { ProjectAsset } from '../api/records/project-asset'

export async function uploadLayerImage(
  file: File,
  target: { assetType: 'layer_overlay_image' | 'reference_image'; projectId?: string },
): Promise<{ asset: ProjectAsset }> {
  return desktopClient.assets.upload({
    ...target,
    fileName: file.name || 'layer-image',
    mimeType: file.type || 'application/octet-stream',
    base64: await readFileBase64(file),
  })
}
