/** A file that a page asks the host to upload to the service. */
export interface AssetUploadRequest {
  projectId?: string
  fileName: string
  mimeType: string
  assetType: string
  base64: string
}

/** One file of a project as the service lists it. */
export interface ProjectAsset {
  id: string
  asset_type?: string
  url?: string
  thumbnail_url?: string
  file_name?: string
  mime_type?: string
  sha256?: string
  purpose?: string
  content_path?: string
}

/** The error message of an image that is too large to be read as a data URL. */
export const IMAGE_TOO_LARGE = '图片过大，不能生成批注截图。'

export interface ImageDataUrlPayload {
  dataUrl: string
  mimeType: string
  byteLength: number
}

/** "local": saved on this machine; "remote": a delivered variant of the service. */
export interface SaveAllImagesItem {
  id: string
  kind: 'local' | 'remote'
}
