import type { LayerDocument } from '../../contract/layer-document'
import type { LocalGeneration } from '../../contract/local-images'
import { desktopClient } from '../api/client/desktop-client'

const PREFIX = 'layer-edit-'

/** The file name under which a local image is uploaded, and under which the upload is found again. */
export function localSourceFileName({
  id,
  fileName,
  imageUrl,
}: Pick<LocalGeneration, 'id' | 'fileName' | 'imageUrl'>): string {
  const name = id.replace(/[^A-Za-z0-9_-]+/g, '_').slice(0, 96) || 'local-image'
  const extension = /\.([a-z0-9]{1,8})$/i.exec(fileName)?.[1]?.toLowerCase()
  return `${PREFIX}${name}.${extension ?? (imageUrl.includes('image/jpeg') ? 'jpg' : 'png')}`
}

/** The source image's name to show: for an uploaded local image its name in the workspace. */
export async function displayedSourceName({
  project_id,
  source_name,
}: LayerDocument): Promise<string | null> {
  if (!project_id || !source_name?.startsWith(PREFIX)) return source_name
  // Another machine may have generated the image.
  const { items } = await desktopClient.images.listLocal(project_id).catch(() => ({ items: [] }))
  const image = items.find((item) => localSourceFileName(item) === source_name)
  return image ? `图 ${image.planIndex || 1}` : null
}
