/*
 * Uploads a file through the desktop client as base64 text, and fills in a name and a MIME type
 * where the file has none.
 */
import type { ProjectAsset } from '../../../contract/assets'
import { desktopClient } from '../desktop-client/desktop-client'
import { readFileBase64 } from '../desktop-client/read-file-base64'

export async function uploadLayerImage(
  file: File,
  target: { assetType: 'layer_overlay_image' | 'reference_image'; projectId?: string },
): Promise<{ asset: ProjectAsset }> {
  // `||` also replaces an empty string, which is what a `File` of unknown type reports; `??` would
  // keep it.
  return desktopClient.assets.upload({
    ...target,
    fileName: file.name || 'layer-image',
    mimeType: file.type || 'application/octet-stream',
    base64: await readFileBase64(file),
  })
}
