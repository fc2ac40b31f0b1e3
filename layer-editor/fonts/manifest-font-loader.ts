import type { FontManifest } from '../../contract/font-manifest'
import { weightFromStyleName } from '../../engine/document/text/font-style-name'
import type { HostFontLoader } from '../../engine/fonts/font-manager'
import { getLayerHost, type LayerHost } from '../../renderer/layer-host/layer-host'
import { findFamily, isItalicStyle, nearestWeight } from './family-weights'

type ReadFontBytes = (url: string) => Promise<Uint8Array | null>

/** Serves the manifest's faces. Each file is read once, even if that read failed. */
export function createManifestFaceLoader(
  manifest: FontManifest,
  readBytes: ReadFontBytes,
): HostFontLoader {
  const reads = new Map<string, Promise<Uint8Array | null>>()
  return async (family, style) => {
    const url = nearestSourceUrl(manifest, family, style)
    if (!url) return null
    const read = reads.get(url) ?? readBytes(url)
    reads.set(url, read)
    return read
  }
}

/** The loader that a mount installs in the font manager. */
export function manifestFontLoader(manifest: FontManifest): HostFontLoader {
  const host = getLayerHost()
  // Null makes the font manager try its other sources.
  return createManifestFaceLoader(manifest, (url) =>
    readFontFile(manifest, host, url).catch(() => null),
  )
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
