import type { CanvasKit, TypefaceFontProvider } from 'canvaskit-wasm'
import { defaultFontFamily } from '../document/records/text-style'
import { registerFontInBrowser } from './document-fonts'
import { type FaceData, faceKey, isMachineFamily } from './face'
import { nearestFace } from './nearest-face'
import { type FontProvider, ProviderRegistry } from './provider-registry'

/** What is loaded for one family and style. */
interface LoadedFace {
  readonly family: string
  readonly style: string
  data: FaceData
  /** Further files of the same style: web font subsets and faces that were replaced. */
  readonly supplemental: Set<FaceData>
  /** The files that were added to `document.fonts`. */
  readonly inDocument: WeakSet<FaceData>
}

const ALIAS_PREFIX = '__tessaline_face_'

/**
 * The loaded faces, their registration with the graphics library's font provider, and the choice of
 * a face for a requested style. Everything here is synchronous; `FontManager` adds the loading.
 *
 * Providers hold each file under its alias alone. Every registration copies the file, 10 to 20 MB
 * for a Chinese face, and no paragraph asks for a loaded face by its family name.
 */
export class FaceRegistry {
  /** The faces by family, then by style, in load order. */
  private readonly loadedFamilies = new Map<string, Map<string, LoadedFace>>()
  private readonly faceAliases = new Map<string, Map<FaceData, string>>()
  private readonly faceAliasData = new Map<string, FaceData>()
  private nextFaceAliasId = 0
  private localFontsEnabled = false
  /** Keys of the machine faces that were registered while machine fonts were enabled. */
  private readonly localReadyFaces = new Set<string>()
  private readonly blockedNodeIds = new Set<string>()
  private registrationGeneration = 0
  private readonly fontProviders = new ProviderRegistry(() => this.registrationGeneration++)
  private readonly sharedProviders = new Map<CanvasKit, TypefaceFontProvider>()
  protected readonly cjkFallbackFamilies: string[] = []
  protected readonly arabicFallbackFamilies: string[] = []

  /** Increases whenever new glyphs may be available. Text shaped under an older value is stale. */
  generation(): number {
    return this.registrationGeneration
  }

  /**
   * The provider that all renderers of the library share; callers must not delete it. The library
   * keeps a face that has shaped text even after its provider is deleted, so every further provider
   * would leak a copy of each face.
   */
  sharedProvider(library: CanvasKit): TypefaceFontProvider {
    let provider = this.sharedProviders.get(library)
    if (!provider) {
      provider = library.TypefaceFontProvider.Make()
      this.sharedProviders.set(library, provider)
      this.attachProvider(library, provider)
    }
    return provider
  }

  /** Attaches a provider and registers every face loaded so far with it. */
  attachProvider(_library: unknown, provider: FontProvider): void {
    this.fontProviders.attach(provider)
    this.registrationGeneration++
    for (const [alias, data] of this.faceAliasData) {
      this.fontProviders.registerFontInProvider(provider, alias, data)
    }
  }

  /** Detaches one provider, or all of them. */
  detachProvider(provider?: FontProvider): void {
    this.fontProviders.detach(provider)
  }

  /** The most recently attached provider. */
  provider(): FontProvider | null {
    return this.fontProviders.current()
  }

  /** Makes renderers skip the nodes and their subtrees until `unblockNodes`. */
  blockNodesUntilFontsResolve(nodeIds: Iterable<string>): void {
    for (const id of nodeIds) this.blockedNodeIds.add(id)
  }

  unblockNodes(nodeIds: Iterable<string>): void {
    for (const id of nodeIds) this.blockedNodeIds.delete(id)
  }

  isNodeBlocked(nodeId: string): boolean {
    return this.blockedNodeIds.has(nodeId)
  }

  /**
   * After machine fonts are enabled again, a face renders only once it is passed to `markLoaded`.
   */
  setLocalFontsEnabled(enabled: boolean): void {
    if (enabled === this.localFontsEnabled) return
    this.localFontsEnabled = enabled
    if (!enabled) this.localReadyFaces.clear()
    this.registrationGeneration++
  }

  /** The family itself, or the stand-in for a machine family that cannot render at the moment. */
  localRenderingFamily(family: string): string {
    if (!isMachineFamily(family) || this.usableFacesOf(family).length > 0) return family
    const standIn = this.cjkFallbackFamilies.find(
      (fallback) => !isMachineFamily(fallback) && this.loadedFamilies.has(fallback),
    )
    return standIn ?? defaultFontFamily
  }

  getCJKFallbackFamilies(): readonly string[] {
    return this.cjkFallbackFamilies
  }

  getArabicFallbackFamilies(): readonly string[] {
    return this.arabicFallbackFamilies
  }

  setCJKFallbackFamily(family: string): void {
    if (!this.cjkFallbackFamilies.includes(family)) this.cjkFallbackFamilies.push(family)
  }

  setArabicFallbackFamily(family: string): void {
    if (!this.arabicFallbackFamilies.includes(family)) this.arabicFallbackFamilies.push(family)
  }

  isLoaded(family: string): boolean {
    return this.loadedFamilies.has(this.localRenderingFamily(family))
  }

  isStyleLoaded(family: string, style: string): boolean {
    if (!isMachineFamily(family)) return this.loadedData(family, style) !== null
    return this.selectFace(this.localRenderingFamily(family), style) !== null
  }

  /** The face of exactly this family and style. */
  loadedData(family: string, style: string): FaceData | null {
    return this.usableFace(family, style)?.data ?? null
  }

  /** The face behind an alias, or all faces of a family with the exact style first. */
  loadedDataForFamily(family: string, style: string): FaceData[] {
    const aliased = this.faceAliasData.get(family)
    if (aliased) return [aliased]
    const exact = this.loadedData(family, style)
    const all = this.usableFacesOf(family).map((face) => face.data)
    return [...new Set(exact ? [exact, ...all] : all)]
  }

  /** The loaded face nearest to the style. */
  selectedLoadedFace(family: string, style: string): { data: FaceData; key: string } | null {
    const face = this.selectFace(family, style)
    return face && { data: face.data, key: faceKey(family, face.style) }
  }

  /**
   * The family names for a paragraph. Each is an alias of exactly one file, so the graphics library
   * never matches styles itself. Without a loaded face it is the plain family name.
   */
  renderFamilies(family: string, style: string): string[] {
    const renderingFamily = this.localRenderingFamily(family)
    const face = this.selectFace(renderingFamily, style)
    if (!face) return [renderingFamily]
    return filesOf(face).map((data) => this.registerFontWithProviders(renderingFamily, data))
  }

  renderFamily(family: string, style: string): string {
    return this.renderFamilies(family, style)[0] ?? family
  }

  /** Registers a face whose bytes were obtained elsewhere. */
  markLoaded(family: string, style: string, data: FaceData): void {
    this.registerAndCache(family, style, data)
  }

  /** Stores the face of a family and style. Returns the bytes kept, which may be an equal copy. */
  registerAndCache(family: string, style: string, bytes: FaceData): FaceData {
    const isMachineFace = isMachineFamily(family)
    const data = isMachineFace ? this.findEqualFace(family, bytes) : bytes
    if (isMachineFace) this.markMachineFaceReady(family, style)

    const styles = this.loadedFamilies.get(family) ?? new Map<string, LoadedFace>()
    this.loadedFamilies.set(family, styles)
    const face = styles.get(style)
    if (!face)
      styles.set(style, { family, style, data, supplemental: new Set(), inDocument: new WeakSet() })
    else if (face.data !== data) this.replaceFace(face, data)

    this.registerFontWithProviders(family, data)
    return data
  }

  /** Adds a further file to a loaded family and style. */
  registerSupplemental(family: string, style: string, data: FaceData): void {
    const face = this.loadedFamilies.get(family)?.get(style)
    if (!face || face.supplemental.has(data)) return
    face.supplemental.add(data)
    this.registerFontWithProviders(family, data)
  }

  /**
   * Makes the family's loaded faces available to CSS and 2D canvases. Loading doesn't do this: the
   * browser validates each file on the main thread, which takes 0.2 s or more for a Chinese face.
   */
  addToDocumentFonts(family: string): void {
    for (const face of this.facesOf(family)) {
      // When faces have equal descriptors, the browser prefers the one added last.
      for (const data of filesOf(face).reverse()) {
        if (!face.inDocument.has(data)) registerFontInBrowser(family, face.style, data)
        face.inDocument.add(data)
      }
    }
  }

  /** Offers the file to every provider that lacks it. Returns the alias that they hold it under. */
  registerFontWithProviders(family: string, data: FaceData): string {
    const aliases = this.faceAliases.get(family) ?? new Map<FaceData, string>()
    let alias = aliases.get(data)
    if (!alias) {
      alias = `${ALIAS_PREFIX}${this.nextFaceAliasId++}`
      this.faceAliases.set(family, aliases.set(data, alias))
      this.faceAliasData.set(alias, data)
    }
    this.fontProviders.registerInAll(alias, data)
    return alias
  }

  /** Lets go of the family's replaced faces, so that their bytes can be collected. */
  releaseUnusedLocalAliases(family: string): void {
    const kept = new Set(this.facesOf(family).map((face) => face.data))
    const aliases = this.faceAliases.get(family) ?? new Map<FaceData, string>()
    for (const [data, alias] of aliases) {
      if (kept.has(data)) continue
      aliases.delete(data)
      this.faceAliasData.delete(alias)
    }
  }

  private replaceFace(face: LoadedFace, data: FaceData): void {
    const previous = face.data
    face.data = data
    if (isMachineFamily(face.family)) this.releaseUnusedLocalAliases(face.family)
    else face.supplemental.add(previous)
  }

  private markMachineFaceReady(family: string, style: string): void {
    const key = faceKey(family, style)
    if (!this.localFontsEnabled || this.localReadyFaces.has(key)) return
    this.localReadyFaces.add(key)
    this.registrationGeneration++
  }

  /** A machine font is read anew for each of its styles; the providers need only one copy. */
  private findEqualFace(family: string, data: FaceData): FaceData {
    const known = new Set(this.facesOf(family).map((face) => face.data))
    return [...known].find((other) => other === data || bytesEqual(other, data)) ?? data
  }

  private selectFace(family: string, style: string): LoadedFace | null {
    return this.usableFace(family, style) ?? nearestFace(this.usableFacesOf(family), style)
  }

  private usableFace(family: string, style: string): LoadedFace | null {
    const face = this.loadedFamilies.get(family)?.get(style)
    return face && this.isUsable(face) ? face : null
  }

  private usableFacesOf(family: string): LoadedFace[] {
    return this.facesOf(family).filter((face) => this.isUsable(face))
  }

  private facesOf(family: string): LoadedFace[] {
    return [...(this.loadedFamilies.get(family)?.values() ?? [])]
  }

  private isUsable({ family, style }: LoadedFace): boolean {
    return !isMachineFamily(family) || this.localReadyFaces.has(faceKey(family, style))
  }
}

function filesOf(face: LoadedFace): FaceData[] {
  return [...new Set([face.data, ...face.supplemental])]
}

function bytesEqual(a: Uint8Array, b: Uint8Array): boolean {
  if (a.length !== b.length) return false
  for (let index = 0; index < a.length; index++) {
    if (a[index] !== b[index]) return false
  }
  return true
}
