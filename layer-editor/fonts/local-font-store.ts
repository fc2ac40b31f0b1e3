/*
 * Lists the machine's font families at once, but reads their files only when a family is
 * requested. A request finds the listed entry, probes the files of that family, and keeps one face
 * per style; reading a face then picks the nearest of these and fetches its bytes. Probing and
 * reading go through the same file cache, so a file that was just probed usually needn't be opened
 * again. After disposal, requests for a family give null.
 */
import type { LayerFont } from '../../contract/font-manifest'
import type { FaceData } from '../../engine/fonts/face'
import {
  type FamilyWeightInfo,
  familyWeightInfo,
  resolveFace,
  uniqueSortedWeights,
} from './family-weights'
import { fontOfFace } from './font-collection'
import {
  buildLocalFamilyEntries,
  facesInFile,
  type LocalFace,
  type MachineFace,
  onePerStyle,
} from './local-faces'
import { LruCache } from './lru-cache'

interface LocalFaceFile {
  data: FaceData
  weight: number
  italic: boolean
  style: string
  source: string
}

interface ResolvedFamily {
  entry: LayerFont
  faces: LocalFace[]
}

/**
 * Wrapping the entry in a manifest of one font gives machine families the same weight rules as
 * manifest families.
 */
export function localFamilyInfo(entry: LayerFont): FamilyWeightInfo | null {
  return familyWeightInfo({ version: 'local', fonts: [entry] }, entry.family)
}

/** Lists, probes and reads the fonts installed on the machine. */
export class LocalFontStore {
  readonly entries: LayerFont[]
  /**
   * Keyed by the position in machineFaces. For a collection, the value is the face's extracted
   * font, not the whole file.
   */
  private readonly files: LruCache<number, FaceData>
  private readonly families: LruCache<string, ResolvedFamily>
  private disposed = false

  constructor(
    private readonly machineFaces: readonly MachineFace[],
    { maxCachedBytes = 64 * 1024 * 1024, maxCachedFaces = 16, maxCachedFamilies = 32 } = {},
  ) {
    this.entries = buildLocalFamilyEntries(machineFaces)
    this.files = new LruCache({
      maxEntries: maxCachedFaces,
      maxSize: maxCachedBytes,
      sizeOf: (data) => data.byteLength,
    })
    this.families = new LruCache({ maxEntries: maxCachedFamilies })
  }

  /** The family's entry with the weights and sources of its usable files. */
  async resolveFamily(id: string): Promise<LayerFont | null> {
    return (await this.resolve(id))?.entry ?? null
  }

  /** The family's face that is closest to the requested one. */
  async readFace(id: string, weight: number, italic: boolean): Promise<LocalFaceFile | null> {
    const family = await this.resolve(id)
    const info = family && localFamilyInfo(family.entry)
    if (!info) return null
    const nearest = resolveFace(info, weight, italic)
    // The nearest weight and slant were derived from these same faces, so the comparison can be
    // exact.
    const face = family.faces.find(
      (face) => face.weight === nearest.weight && face.italic === nearest.italic,
    )
    if (!face) return null
    return {
      data: await this.readFile(face.index),
      ...nearest,
      style: face.style,
      source: face.url,
    }
  }

  dispose(): void {
    this.disposed = true
    this.files.clear()
    this.families.clear()
  }

  private async resolve(id: string): Promise<ResolvedFamily | null> {
    const entry = this.entries.find((candidate) => candidate.id === id)
    if (!entry || this.disposed) return null
    const family = await this.families.getOrLoad(id, () => this.probeFamily(entry))
    // Disposal may happen while the probe is awaited, so the flag is checked again before the
    // result is handed out.
    return this.disposed ? null : family
  }

  private async probeFamily(entry: LayerFont): Promise<ResolvedFamily> {
    const found: LocalFace[] = []
    for (const [index, face] of this.machineFaces.entries()) {
      // The entry's display name was trimmed when the list was built, so the face's family must be
      // trimmed to match.
      if (face.family.trim() !== entry.display_name) continue
      // The family is still usable without an unreadable file.
      const data = await this.readFile(index).catch(() => null)
      if (data) found.push(...facesInFile(face, index, data))
    }
    const faces = onePerStyle(found)
    const weights = uniqueSortedWeights(faces.map(({ weight }) => weight))
    // The slant is passed on only within the style name, from which familyWeightInfo reads it
    // back.
    const sources = faces.map(({ weight, style, url }) => {
      return { weight, style, url, byte_length: 0, sha256: '' }
    })
    // The listed entry stays without weights; the resolved one is a copy.
    return { faces, entry: { ...entry, weights, sources } }
  }

  /**
   * Rejects if the file can't be read or lacks the face. Probing treats that as a file to skip,
   * while readFace passes the rejection to its caller.
   */
  private readFile(index: number): Promise<FaceData> {
    return this.files.getOrLoad(index, async () => {
      this.assertNotDisposed()
      const face = this.machineFaces[index]!
      const blob = await face.blob()
      const file = new Uint8Array(await blob.arrayBuffer())
      // Reading the blob takes time, and a store disposed meanwhile must not deliver the data.
      this.assertNotDisposed()
      return fontOfFace(file, face.postscriptName)
    })
  }

  private assertNotDisposed(): void {
    if (this.disposed) throw new Error('Local font access is disabled')
  }
}
