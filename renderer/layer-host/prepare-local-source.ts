/*
 * Makes a locally generated image available to the service as a project asset, from which a layer
 * document can be created. It finds the image, shows its preview, obtains the asset, reports the
 * local generation as complete and returns the asset's id. The asset is sought first in memory,
 * then among the project's uploads, and is uploaded only if both fail. The file name links a local
 * image to its upload, so changing how it is derived would make earlier uploads unrecognisable.
 */
import type { LocalGeneration } from '../../contract/local-images'
import { apiPost } from '../api/client/api-verbs'
import { desktopClient } from '../api/client/desktop-client'
import type { ProjectAsset } from '../api/records/project-asset'
import { fetchProjectAssets } from '../api/workspace-api'
import type { LayerHost } from './layer-host'
import { localSourceFileName } from './local-source-name'
import { readLayerImage } from './read-layer-image'

const ASSET_TYPE = 'desktop_local_generation'

/** The returned function caches the assets it has found or uploaded. */
export function createLocalSourcePreparer(): LayerHost['prepareLocalSource'] {
  const assetCache = new Map<string, ProjectAsset>()

  return async (imageId, projectId, { onStage, onPreview }) => {
    if (!projectId) throw new Error('缺少本机图片所属项目。')
    onStage('正在读取本机图片…')
    const { items } = await desktopClient.images.listLocal(projectId)
    const image = items.find(({ id }) => id === imageId)
    if (!image) throw new Error('本机图片不存在，请返回项目重新选择。')
    onPreview(image.imageUrl)

    // Images are looked up per project, so the key holds both ids: project `p1` and image `i7`
    // give `p1:i7`.
    const key = `${projectId}:${imageId}`
    const fileName = localSourceFileName(image)
    let asset = assetCache.get(key) ?? (await findUploadedAsset(projectId, fileName))
    if (!asset) {
      onStage('正在上传图片…')
      asset = await uploadLocalImage(projectId, image, fileName)
    }
    // Stored before the completion call: if that call fails, the next attempt skips the upload and
    // repeats only the rest. A failed upload never gets here, so it is tried again.
    assetCache.set(key, asset)

    onStage('正在同步图片信息…')
    // Runs for a reused asset as well as a new one. The count covers the project's whole local
    // list, while `asset_ids` names just this image's asset.
    await apiPost(`/api/projects/${encodeURIComponent(projectId)}/local-generation/complete`, {
      local_image_count: items.length,
      profile_name: image.profileName ?? '',
      model_id: image.modelId ?? '',
      asset_ids: [asset.id],
    })
    return { kind: 'asset', id: asset.id }
  }
}

async function findUploadedAsset(
  projectId: string,
  fileName: string,
): Promise<ProjectAsset | undefined> {
  const items = await fetchProjectAssets(projectId)
  return items.find((asset) => asset.asset_type === ASSET_TYPE && asset.file_name === fileName)
}

async function uploadLocalImage(
  projectId: string,
  image: LocalGeneration,
  fileName: string,
): Promise<ProjectAsset> {
  const { dataUrl, mimeType } = await readLayerImage(image.imageUrl)
  const comma = dataUrl.indexOf(',')
  // Both checks guard the slice below: without a comma, `indexOf` gives -1 and `slice(0)` would
  // send the whole string as base64.
  if (!dataUrl.startsWith('data:image/') || comma < 0) throw new Error('读取本机图片失败。')
  const { asset } = await desktopClient.assets.upload({
    projectId,
    assetType: ASSET_TYPE,
    fileName,
    mimeType: mimeType || 'image/png',
    base64: dataUrl.slice(comma + 1),
  })
  return asset
}
