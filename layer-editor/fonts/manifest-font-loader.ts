import type { FontManifest } from '../../contract/font-manifest'
import { LAYER_FONT_STALLED } from '../../contract/layer-fonts'
import { weightFromStyleName } from '../../engine/document/text/font-style-name'
import type { HostFontLoader } from '../../engine/fonts/font-manager'
import { getLayerHost, type LayerHost } from '../../renderer/layer-host/layer-host'
import { findFamily, isItalicStyle, nearestWeight } from './family-weights'

type ReadFontBytes = (url: string) => Promise<Uint8Array | null>

/** Receives a face that the loader reported as missing because its download had stalled. */
type LateFaceListener = (family: string, style: string, data: Uint8Array) => void

interface FontRead {
  /** Null if the read fails, and while it is stalled. */
  bytes: Promise<Uint8Array | null>
  /** The result after all attempts. */
  finalBytes: Promise<Uint8Array | null>
}

/** Each takes at least as long as the host waits for data. */
const MAX_STALLED_READS = 15

/** Serves the manifest's faces. A file is read again only after a stall, not after a failure. */
export function createManifestFaceLoader(
  manifest: FontManifest,
  readBytes: ReadFontBytes,
  onLateFace: LateFaceListener,
): HostFontLoader {
  const reads = new Map<string, FontRead>()
  return async (family, style) => {
    const url = nearestSourceUrl(manifest, family, style)
    if (!url) return null
    const read = reads.get(url) ?? startRead(() => readBytes(url))
    reads.set(url, read)
    const bytes = await read.bytes
    if (!bytes) void read.finalBytes.then((late) => late && onLateFace(family, style, late))
    return bytes
  }
}

/** The loader that a mount installs in the font manager. */
export function manifestFontLoader(
  manifest: FontManifest,
  onLateFace: LateFaceListener,
): HostFontLoader {
  const host = getLayerHost()
  return createManifestFaceLoader(manifest, (url) => readFontFile(manifest, host, url), onLateFace)
}

function startRead(read: () => Promise<Uint8Array | null>): FontRead {
  let reportStall = () => {}
  const stalled = new Promise<null>((resolve) => {
    reportStall = () => resolve(null)
  })
  const finalBytes = readWithRetries(read, reportStall)
  const fontRead: FontRead = { bytes: Promise.race([finalBytes, stalled]), finalBytes }
  void finalBytes.then(() => {
    fontRead.bytes = finalBytes
  })
  return fontRead
}

async function readWithRetries(
  read: () => Promise<Uint8Array | null>,
  onStall: () => void,
): Promise<Uint8Array | null> {
  for (let attempt = 0; attempt < MAX_STALLED_READS; attempt++) {
    try {
      return await read()
    } catch (error) {
      // Null makes the font manager try its other sources.
      if (!(error instanceof Error && error.message === LAYER_FONT_STALLED)) return null
      onStall()
    }
  }
  return null
}

function nearestSourceUrl(
  manifest: FontManifest,
  family: string,
  style: string,
): string | undefined {
  const sources = findFamily(manifest, family)?.sources ?? []
  const sameSlant = sources.filter((source) => isItalicStyle(source.style) === isItalicStyle(style))
  const candidates = sameSlant.length > 0 ? sameSlant : sources
  const weight = nearestWeight(
    candidates.map((source) => source.weight),
    weightFromStyleName(style),
  )
  return candidates.find((source) => source.weight === weight)?.url
}

async function readFontFile(
  manifest: FontManifest,
  host: LayerHost | null,
  url: string,
): Promise<Uint8Array | null> {
  for (const { id, sources } of manifest.fonts) {
    const source = sources.find((candidate) => candidate.url === url)
    if (source && host?.readFont) {
      return host.readFont({ id, url, byteLength: source.byte_length, sha256: source.sha256 })
    }
  }
  const response = await fetch(url, { credentials: 'omit', cache: 'force-cache' })
  return response.ok ? new Uint8Array(await response.arrayBuffer()) : null
}
