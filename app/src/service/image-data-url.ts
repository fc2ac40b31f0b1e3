/*
 * Turns an image address into a base64 data URL, whether it holds inline data, names a saved file
 * or points to a remote one. An address that is not inline is classified before anything is read,
 * and one outside the allowed sources is refused. Whatever the source, the bytes end in
 * imageDataUrlPayload, which applies the same limits on size and type.
 */
import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { IMAGE_TOO_LARGE, type ImageDataUrlPayload } from '../../../contract/assets'
import { LAYER_ASSET_MAX_BYTES } from '../../../contract/layer-document'
import { apiBaseUrl } from '../settings/base-urls'
import { parseUrl } from '../settings/parse-url'
import { classifyImageSource, type ImageSource, savedImageId } from './image-source'
import {
  type FileSources,
  fetchFile,
  fetchProtectedApiAsset,
  IMAGE_ACCEPT_HEADER,
} from './protected-file'
import { readLimited } from './response-body'

/** Fits any 4K image: 4096 × 4096 pixels are 64 MiB before compression. */
const MAX_BYTES = LAYER_ASSET_MAX_BYTES
/**
 * ALLOWED_MIME_TYPES is derived from this table, so an extension added here also admits its type
 * from inline data and responses.
 */
const MIME_BY_EXTENSION: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.avif': 'image/avif',
  '.heic': 'image/heic',
  '.heif': 'image/heif',
}
const ALLOWED_MIME_TYPES = new Set(Object.values(MIME_BY_EXTENSION))

/** Reads an image as a data URL, so that a page can draw it without tainting its canvas. */
export async function imageToDataUrl(
  sources: FileSources,
  rawUrl: string,
): Promise<ImageDataUrlPayload> {
  const text = rawUrl.trim()
  if (!text) throw new Error('缺少图片地址。')
  // The `i` flag admits `image/HEIC`, and `s` lets the payload span lines. Buffer.from skips the
  // line break, so `cG\nVu` still decodes to 3 bytes.
  const inline = /^data:(image\/[a-z0-9.+-]+);base64,(.*)$/is.exec(text)
  if (inline)
    return imageDataUrlPayload(Buffer.from(inline[2]!, 'base64'), inline[1]!.toLowerCase())

  const url = parseUrl(text, `${apiBaseUrl(sources.settings)}/`)
  const source = url && classifyImageSource(sources.settings, url)
  if (!source) throw new Error('图片来源不在桌面端允许的范围内。')
  return source === 'saved' ? readSavedImage(sources, url) : readRemoteImage(sources, url, source)
}

async function readSavedImage(sources: FileSources, url: URL): Promise<ImageDataUrlPayload> {
  const file = sources.savedImage(savedImageId(url))?.filePath
  if (!file) throw new Error('本地图片不存在。')
  return imageDataUrlPayload(await readFile(file), mimeTypeOf(file))
}

async function readRemoteImage(
  sources: FileSources,
  url: URL,
  source: Exclude<ImageSource, 'saved'>,
): Promise<ImageDataUrlPayload> {
  // The session cookie goes to the service but not to a storage host, for which the empty string
  // makes fetchFile leave the header out.
  const response =
    source === 'protected'
      ? await fetchProtectedApiAsset(sources, url)
      : await fetchFile(
          url,
          IMAGE_ACCEPT_HEADER,
          source === 'service' ? await sources.remoteCookieHeader() : '',
        )
  if (!response?.ok) throw new Error(`无法读取批注原图（${response?.status}）。`)
  const contentType =
    response.headers.get('content-type')?.split(';')[0]?.trim().toLowerCase() ?? ''
  // With no usable Content-Type the path's extension decides, and a path without one, such as
  // `/variants/large/image`, counts as PNG.
  const mimeType = ALLOWED_MIME_TYPES.has(contentType) ? contentType : mimeTypeOf(url.pathname)
  // readLimited stops just past the limit, so an oversized image arrives cut short but still
  // longer than MAX_BYTES, and the size check rejects it.
  return imageDataUrlPayload(await readLimited(response, MAX_BYTES), mimeType)
}

function imageDataUrlPayload(content: Buffer, mimeType: string): ImageDataUrlPayload {
  const byteLength = content.byteLength
  if (byteLength === 0) throw new Error('图片内容为空。')
  if (byteLength > MAX_BYTES) throw new Error(IMAGE_TOO_LARGE)
  if (!ALLOWED_MIME_TYPES.has(mimeType)) {
    throw new Error('只支持 PNG、JPEG、WebP 或 GIF 图片生成批注截图。')
  }
  return { dataUrl: `data:${mimeType};base64,${content.toString('base64')}`, mimeType, byteLength }
}

function mimeTypeOf(path: string): string {
  return MIME_BY_EXTENSION[extname(path).toLowerCase()] ?? 'image/png'
}
