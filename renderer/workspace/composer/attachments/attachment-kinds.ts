/*
 * Classifies attachments, both files about to be uploaded and assets already stored, by MIME type
 * and by file extension. The extension matters because a browser may leave a file's type empty.
 * The patterns differ on purpose of use: acceptance is the widest, while upload type, image check
 * and display check each have their own list.
 */
import type { AssetType, ProjectAsset } from '../../../api/records/project-asset'

export const ATTACHMENT_ACCEPT = 'image/*,.md,.txt,.pdf,.docx,.xlsx'

const ACCEPTED_NAME = /\.(?:png|jpe?g|webp|gif|avif|heic|heif|bmp|svg|tiff?|md|txt|pdf|docx|xlsx)$/i
const PRODUCT_IMAGE_NAME = /\.(?:png|jpe?g|webp|gif)$/i
const IMAGE_NAME = /\.(?:png|jpe?g|webp|gif|avif|heic|heif)$/i
/**
 * The MIME part has no end anchor, so `image/heic-sequence` matches too.
 */
const NOT_DISPLAYABLE = /^image\/(?:heic|heif|tiff)|\.(?:heic|heif|tiff?)$/i

const TYPE_LABELS: Record<string, string> = {
  product_image: '产品图',
  reference_image: '参考图',
  reference_file: '附件',
  revision_source_image: '待修改图',
}

export function isAcceptedAttachment(file: File): boolean {
  return file.type.startsWith('image/') || ACCEPTED_NAME.test(file.name)
}

export function assetTypeForFile(file: File): AssetType {
  // Without a MIME type, `a.png` becomes a product image and `a.bmp` a reference file.
  return file.type.startsWith('image/') || PRODUCT_IMAGE_NAME.test(file.name)
    ? 'product_image'
    : 'reference_file'
}

export function isImageAsset(asset: ProjectAsset): boolean {
  return (
    Boolean(asset.mime_type?.startsWith('image/')) ||
    IMAGE_NAME.test(asset.file_name || asset.url || '')
  )
}

/** Whether Chromium can decode the image's format. */
export function isDisplayable({ mime_type, file_name, url }: ProjectAsset): boolean {
  // Either the MIME type or the name is enough to rule an asset out.
  return ![mime_type, file_name || url].some((text) => NOT_DISPLAYABLE.test(text ?? ''))
}

/** Whether the asset is the client-only stand-in for the image being revised. */
export function isRevisionSource(asset: ProjectAsset): boolean {
  return asset.id.startsWith('revision:')
}

export function assetTypeLabel(asset: ProjectAsset): string {
  return TYPE_LABELS[asset.asset_type ?? ''] ?? '素材'
}

/** The label of a non-image attachment, such as "PDF". */
export function assetExtensionLabel(asset: ProjectAsset): string {
  const extension = extensionOf(asset.file_name) || extensionOf(asset.url)
  // Cut to eight characters to keep the label short: `application/octet-stream` gives "OCTET-ST".
  const subtype = asset.mime_type?.split('/')[1]?.slice(0, 8)
  return (extension || subtype || 'FILE').toUpperCase()
}

function extensionOf(name: string | undefined): string | undefined {
  // Drops a query first, so `a/b.pdf?v=1` gives "pdf".
  return name?.split('?')[0]?.match(/\.([a-z0-9]{1,8})$/i)?.[1]
}
