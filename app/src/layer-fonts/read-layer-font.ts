import { createHash } from 'node:crypto'
import { LAYER_FONT_STALLED, type LayerFontRequest } from '../../../contract/layer-fonts'
import { parseUrl } from '../settings/parse-url'

const LAYER_FONT_MAX_BYTES = 64 * 1024 * 1024
/** `fetch` itself waits five minutes for data. */
const STALL_TIMEOUT_MS = 20_000

export interface LayerFontAsset {
  readonly url: string
  readonly byteLength: number
  /** 64 lower-case hexadecimal digits. */
  readonly sha256: string
}

/** The font sources from the build settings. In development they point to the local service. */
export interface LayerFontSettings {
  /** The only URL prefix that fonts may come from. Ends with "/". */
  readonly publicPrefix: string
  /** Fonts that a page may ask for by id alone. */
  readonly pinnedFonts: Readonly<Record<string, LayerFontAsset>>
}

/** Downloads a font and verifies its length and SHA-256. */
export async function readLayerFontBytes(
  request: LayerFontRequest,
  settings: LayerFontSettings,
  stallTimeoutMs = STALL_TIMEOUT_MS,
): Promise<Uint8Array> {
  const asset = layerFontAsset(request, settings)
  if (!asset) throw new Error('Layer editor font is not allowlisted.')
  const stall = new AbortController()
  const timer = setTimeout(() => stall.abort(new Error(LAYER_FONT_STALLED)), stallTimeoutMs)
  try {
    return await downloadFont(asset, stall.signal, () => timer.refresh())
  } finally {
    clearTimeout(timer)
  }
}

async function downloadFont(
  asset: LayerFontAsset,
  signal: AbortSignal,
  onData: () => void,
): Promise<Uint8Array> {
  const response = await fetch(asset.url, {
    signal,
    headers: {
      Accept: 'font/ttf,application/octet-stream;q=0.8',
      // A compressed response would have a different Content-Length.
      'Accept-Encoding': 'identity',
    },
    redirect: 'error',
  })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`Layer editor font fetch failed (${response.status}).`)
  }
  const declared = Number(response.headers.get('Content-Length'))
  if (declared && (declared !== asset.byteLength || declared > LAYER_FONT_MAX_BYTES)) {
    await response.body?.cancel()
    throw new Error('Layer editor font response length is invalid.')
  }
  return verifyLayerFontBytes(await readBounded(response, signal, onData), asset)
}

function layerFontAsset(
  request: LayerFontRequest,
  { publicPrefix, pinnedFonts }: LayerFontSettings,
): LayerFontAsset | undefined {
  if (typeof request === 'string') {
    const id = request.trim()
    return Object.hasOwn(pinnedFonts, id) ? pinnedFonts[id] : undefined
  }
  // Normalize first: ".." segments could escape the prefix.
  const url = parseUrl(request.url)?.href
  if (!url?.startsWith(publicPrefix)) return undefined
  const { byteLength, sha256 } = request
  if (!Number.isFinite(byteLength) || !/^[0-9a-f]{64}$/.test(sha256)) return undefined
  return { url, byteLength, sha256 }
}

async function readBounded(
  { body }: Response,
  signal: AbortSignal,
  onData: () => void,
): Promise<Uint8Array> {
  const chunks: Uint8Array[] = []
  let length = 0
  // A garbage collection makes fetch() forget its signal while the body is being read.
  const stream = body?.pipeThrough(new TransformStream<Uint8Array, Uint8Array>(), { signal })
  for await (const chunk of stream ?? []) {
    onData()
    length += chunk.length
    if (length > LAYER_FONT_MAX_BYTES) throw new Error('Layer editor font size is invalid.')
    chunks.push(chunk)
  }
  const bytes = new Uint8Array(length)
  let offset = 0
  for (const chunk of chunks) {
    bytes.set(chunk, offset)
    offset += chunk.length
  }
  return bytes
}

function verifyLayerFontBytes(bytes: Uint8Array, asset: LayerFontAsset): Uint8Array {
  if (bytes.length === 0) throw new Error('Layer editor font size is invalid.')
  if (bytes.length !== asset.byteLength) {
    throw new Error('Layer editor font byte length does not match the pinned asset.')
  }
  if (createHash('sha256').update(bytes).digest('hex') !== asset.sha256) {
    throw new Error('Layer editor font checksum does not match the pinned asset.')
  }
  return bytes
}
