import type { NodeLookup } from '../document/records/scene-node'
import { defaultFontFamily } from '../document/records/text-style'
import { styleNameForWeight } from '../document/text/font-style-name'
import { builtInFontFiles } from './built-in/built-in-font-files'
import { fetchBundledFont } from './built-in/fetch-bundled-font'
import {
  type FaceData,
  type FontKey,
  faceKey,
  familyNameVariants,
  isMachineFamily,
  REGULAR_STYLE,
} from './face'
import { FaceRegistry } from './face-registry'
import { type FallbackPackScript, fallbackPackFor } from './fallback/fallback-packs'
import { isVariableFontFile } from './font-file-probe'
import {
  type FindLocalFontOptions,
  type LocalFontAccessState,
  type MachineFontEntry,
  MachineFonts,
} from './machine-fonts'
import { collectFontKeys } from './node-fonts'
import { sortedUniqueCharacters } from './web/web-font-request'
import { WebFontResolver } from './web/web-font-resolver'
import type { RemoteFontFetch, WebFontProviderId } from './web/web-font-service'

/** The application's own font source, asked before any other. */
export type HostFontLoader = (family: string, style: string) => Promise<FaceData | null>

/** Lets a host keep downloaded web fonts. */
export interface DownloadedFontCache {
  read(family: string, style: string, characters: string): Promise<FaceData | null>
  write(family: string, style: string, data: FaceData, coverageKey: string): Promise<void>
}

export interface FontFamilyOption {
  family: string
  source: 'bundled' | 'local' | WebFontProviderId
}

type FallbackFamiliesByScript = Map<FallbackPackScript, readonly string[]>

/**
 * Loads faces from the host, machine fonts, built-in files, the download cache and web services,
 * in that order. Loading never rejects: a failing source logs a warning and yields null.
 */
export class FontManager extends FaceRegistry {
  private hostFontLoader: HostFontLoader | null = null
  private downloadedFontCache: DownloadedFontCache | null = null
  private fallbackUserAgent: string | undefined
  /** By face key, the characters that its web downloads were requested for. */
  private readonly remoteCoverage = new Map<string, Set<string>>()
  /** The loads by URL path. Concurrent loads share a buffer, so that providers copy it once. */
  private readonly bundledFontLoads = new Map<string, Promise<FaceData>>()
  private cjkFallbackPromise: Promise<readonly string[]> | null = null
  private arabicFallbackPromise: Promise<readonly string[]> | null = null

  constructor(
    private readonly machineFonts = new MachineFonts(),
    private readonly webFonts = new WebFontResolver(),
  ) {
    super()
  }

  setHostFontLoader(loader: HostFontLoader | null): void {
    this.hostFontLoader = loader
  }

  setHostFallbackFontLoader(loader: HostFontLoader | null): void {
    this.setHostFontLoader(loader)
  }

  setDownloadedFontCache(cache: DownloadedFontCache | null): void {
    this.downloadedFontCache = cache
  }

  /** Selects the platform whose installed fonts are tried as fallbacks. */
  setFallbackUserAgent(userAgent: string | undefined): void {
    this.fallbackUserAgent = userAgent
  }

  setOnlineFontProviders(enabled: Partial<Record<WebFontProviderId, boolean>>): void {
    this.webFonts.setEnabled(enabled)
  }

  setWebFontFetch(remoteFetch: RemoteFontFetch | null): void {
    this.webFonts.setRemoteFetch(remoteFetch)
  }

  enabledOnlineFontProviders(): WebFontProviderId[] {
    return this.webFonts.enabledProviders()
  }

  preloadWebFontFamilies(): void {
    this.webFonts.preloadFamilies()
  }

  preloadGoogleFamilies(): void {
    if (this.enabledOnlineFontProviders().includes('google'))
      this.webFonts.preloadFamilies(['google'])
  }

  localAccessState(): LocalFontAccessState {
    return this.machineFonts.accessState
  }

  requestLocalFontAccess(): Promise<MachineFontEntry[]> {
    return this.machineFonts.requestAccess()
  }

  findLocalFont(
    family: string,
    style?: string,
    options?: FindLocalFontOptions,
  ): Promise<FaceData | null> {
    return this.machineFonts.find(family, style, options)
  }

  /** Every available family, sorted. An installed family hides others of the same name. */
  async listFamilyOptions(): Promise<FontFamilyOption[]> {
    const installed = await this.machineFonts.list()
    const sources = new Map<string, FontFamilyOption['source']>([[defaultFontFamily, 'bundled']])
    this.webFonts.preloadFamilies()
    for (const provider of this.webFonts.enabledProviders()) {
      for (const family of await this.webFonts.listFamilies(provider)) {
        if (!sources.has(family)) sources.set(family, provider)
      }
    }
    for (const { family } of installed) sources.set(family, 'local')
    return [...sources]
      .map(([family, source]) => ({ family, source }))
      .sort((a, b) => a.family.localeCompare(b.family))
  }

  async listFamilies(): Promise<string[]> {
    return (await this.listFamilyOptions()).map((option) => option.family)
  }

  collectFontKeys(graph: NodeLookup, nodeIds: Iterable<string>): FontKey[] {
    return collectFontKeys(graph, nodeIds)
  }

  /** Loads a face from the first source that has it. Web fonts are subset to `characters`. */
  async loadFont(family: string, style = REGULAR_STYLE, characters = ''): Promise<FaceData | null> {
    if (isMachineFamily(family)) {
      return this.selectedLoadedFace(this.localRenderingFamily(family), style)?.data ?? null
    }
    const loaded = this.reuseLoadedFace(family, style)
    if (!loaded) {
      return (
        (await this.loadLocalFont(family, style)) ??
        (await this.loadCachedFont(family, style, characters)) ??
        this.loadRemoteFont(family, style, characters)
      )
    }
    if (!this.remoteStyleNeedsCoverage(family, style, [...characters])) return loaded
    return (await this.loadRemoteFont(family, style, characters)) ?? loaded
  }

  ensureNodeFont(family: string, weight: number): Promise<FaceData | null> {
    return this.loadFont(family, styleNameForWeight(weight))
  }

  /** Loads a face from the host, the machine's fonts or a built-in file. */
  async loadLocalFont(family: string, style = REGULAR_STYLE): Promise<FaceData | null> {
    if (isMachineFamily(family)) return this.loadFont(family, style)
    const loaded = this.reuseLoadedFace(family, style)
    if (loaded) return loaded
    const bytes =
      (await this.loadHostFont(family, style)) ??
      (await this.findLocalFont(family, style)) ??
      (await this.loadBuiltInFont(family, style))
    return bytes && this.registerAndCache(family, style, bytes)
  }

  async loadCachedFont(
    family: string,
    style = REGULAR_STYLE,
    characters = '',
  ): Promise<FaceData | null> {
    const bytes = await this.readDownloadedFont(family, style, characters)
    return bytes && this.registerAndCache(family, style, bytes)
  }

  /** Downloads a face that covers `characters` and everything requested for it before. */
  async loadRemoteFont(
    family: string,
    style = REGULAR_STYLE,
    characters = '',
  ): Promise<FaceData | null> {
    const key = faceKey(family, style)
    const covered = this.remoteCoverage.get(key)
    if (covered && characters && !this.remoteStyleNeedsCoverage(family, style, [...characters])) {
      return this.loadedData(family, style)
    }
    const request = sortedUniqueCharacters([...(covered ?? []), characters].join(''))
    return trySource('Web font fetch failed', family, style, async () => {
      const names = familyNameVariants(family)
      const [preferred, ...others] = await this.webFonts.fetchFont(names, style, request)
      if (!preferred) return null
      await this.writeDownloadedFont(family, style, preferred, request)
      const kept = this.registerAndCache(family, style, preferred)
      this.remoteCoverage.set(key, new Set([...(this.remoteCoverage.get(key) ?? []), ...request]))
      for (const data of others) this.registerSupplemental(family, style, data)
      return kept
    })
  }

  /** Whether the face is a web font subset that was requested without some of the characters. */
  remoteStyleNeedsCoverage(family: string, style: string, characters: readonly string[]): boolean {
    const covered = this.remoteCoverage.get(faceKey(family, style))
    return covered !== undefined && characters.some((character) => !covered.has(character))
  }

  fetchBundledFont(path: string): Promise<FaceData> {
    let load = this.bundledFontLoads.get(path)
    if (!load) {
      load = fetchBundledFont(path).finally(() => this.bundledFontLoads.delete(path))
      this.bundledFontLoads.set(path, load)
    }
    return load
  }

  loadHostFont(family: string, style: string): Promise<FaceData | null> {
    return trySource('Host fallback font load failed', family, style, () =>
      this.hostFontLoader?.(family, style),
    )
  }

  readDownloadedFont(family: string, style: string, characters = ''): Promise<FaceData | null> {
    return trySource('Downloaded font cache read failed', family, style, () =>
      this.downloadedFontCache?.read(family, style, characters),
    )
  }

  async writeDownloadedFont(
    family: string,
    style: string,
    data: FaceData,
    coverageKey = '',
  ): Promise<void> {
    await trySource('Downloaded font cache write failed', family, style, () =>
      this.downloadedFontCache?.write(family, style, data, coverageKey),
    )
  }

  /** The CJK fallback families. Searches for them at most once. */
  async ensureCJKFallback(): Promise<readonly string[]> {
    const families = this.cjkFallbackFamilies
    if (families.length > 0) return families
    this.cjkFallbackPromise ??= this.ensureFallbackFamilies('cjk', families, {
      allowVariableLocalFonts: true,
    })
    return this.cjkFallbackPromise
  }

  /** The Arabic fallback families. Searches for them at most once. */
  async ensureArabicFallback(): Promise<readonly string[]> {
    const families = this.arabicFallbackFamilies
    if (families.length > 0) return families
    this.arabicFallbackPromise ??= this.ensureFallbackFamilies('arabic', families)
    return this.arabicFallbackPromise
  }

  /** Loads fallback families for the scripts. All CJK scripts share one list. */
  async ensureFallbackPack(
    scripts: readonly FallbackPackScript[] = ['cjk', 'arabic'],
    characters = '',
  ): Promise<FallbackFamiliesByScript> {
    const loads = scripts.map(
      async (script) => [script, await this.ensureScriptFallback(script, characters)] as const,
    )
    return new Map(await Promise.all(loads))
  }

  /** Tries the script's fallback pack and appends each family that loads to `families`. */
  async ensureFallbackFamilies(
    script: FallbackPackScript,
    families: string[],
    { allowVariableLocalFonts = false } = {},
    characters = '',
  ): Promise<readonly string[]> {
    const pack = fallbackPackFor(script, this.fallbackUserAgent)
    const append = (family: string) => {
      if (!families.includes(family)) families.push(family)
    }
    const appendLoaded = async (load: (family: string) => Promise<FaceData | null>) => {
      const faces = await Promise.all(pack.remoteFamilies.map(load))
      pack.remoteFamilies.filter((_, index) => faces[index]).forEach(append)
    }
    for (const family of pack.localFamilies) {
      if (await this.loadLocalFallbackFace(family, allowVariableLocalFonts)) append(family)
    }
    if (families.length === 0 || characters) {
      await appendLoaded((family) => this.loadRemoteFont(family, REGULAR_STYLE, characters))
    }
    // Offline and without font access, the built-in Arabic face is all there is.
    if (families.length === 0 && script === 'arabic') {
      await appendLoaded((family) => this.loadLocalFont(family))
    }
    return families
  }

  private ensureScriptFallback(
    script: FallbackPackScript,
    characters: string,
  ): Promise<readonly string[]> {
    if (!characters && script === 'arabic') return this.ensureArabicFallback()
    if (!characters && script === 'cjk') return this.ensureCJKFallback()
    const families = script === 'arabic' ? this.arabicFallbackFamilies : this.cjkFallbackFamilies
    return this.ensureFallbackFamilies(script, families, {}, characters)
  }

  /** Reuses a loaded face: reading an installed font again would register a second copy. */
  private async loadLocalFallbackFace(
    family: string,
    allowVariable: boolean,
  ): Promise<FaceData | null> {
    const bytes =
      this.loadedData(family, REGULAR_STYLE) ??
      (await this.loadHostFont(family, REGULAR_STYLE)) ??
      (await this.findLocalFont(family, undefined, { allowVariable }))
    return bytes && this.registerAndCache(family, REGULAR_STYLE, bytes)
  }

  /** Returns the face if it is loaded, and offers it again to providers that rejected it. */
  private reuseLoadedFace(family: string, style: string): FaceData | null {
    const data = this.loadedData(family, style)
    if (data) this.registerFontWithProviders(family, data)
    return data
  }

  private async loadBuiltInFont(family: string, style: string): Promise<FaceData | null> {
    const path = builtInFontFiles[faceKey(family, style)]
    if (!path) return null
    const bytes = await trySource('Bundled font load failed', family, style, () =>
      this.fetchBundledFont(path),
    )
    return bytes && !isVariableFontFile(bytes) ? bytes : null
  }
}

/** Asks one font source and turns its failure into a warning. Returns null for a machine family. */
async function trySource<T>(
  warning: string,
  family: string,
  style: string,
  load: () => Promise<T | null> | undefined,
): Promise<T | null> {
  if (isMachineFamily(family)) return null
  try {
    return (await load()) ?? null
  } catch (error) {
    console.warn(`${warning} for "${family}" ${style}:`, error)
    return null
  }
}

/** The page's one font manager. It outlives every editor and renderer. */
export const fontManager = new FontManager()
