import { hasWindow } from '../../document/records/has-window'
import type { FaceData } from '../face'
import { sortedUniqueCharacters, type WebFontFile } from './web-font-request'
import {
  openWebFontService,
  type RemoteFontFetch,
  WEB_FONT_PROVIDERS,
  type WebFontProviderId,
  type WebFontService,
} from './web-font-service'

/**
 * Lists and downloads the fonts of public web font services. Inside a page it sends nothing unless
 * the host installs a `RemoteFontFetch`. Failures yield empty lists: web fonts are optional, and
 * the caller moves on to its next source.
 */
export class WebFontResolver {
  private enabled: WebFontProviderId[] = ['google', 'fontsource']
  private remoteFetch: RemoteFontFetch | null = null
  private readonly resolverPromises = new Map<WebFontProviderId, Promise<WebFontService>>()
  private readonly familiesPromises = new Map<WebFontProviderId, Promise<string[]>>()
  /** Requests in flight, by request key. */
  private readonly fontPromises = new Map<string, Promise<FaceData[]>>()
  /** Keys of the requests that found nothing. They are not repeated. */
  private readonly failedFonts = new Set<string>()

  constructor(private readonly isInPage = hasWindow) {}

  setEnabled(enabled: Partial<Record<WebFontProviderId, boolean>>): void {
    this.enabled = WEB_FONT_PROVIDERS.filter((provider) => enabled[provider] === true)
    this.failedFonts.clear()
  }

  setRemoteFetch(remoteFetch: RemoteFontFetch | null): void {
    this.remoteFetch = remoteFetch
    this.resolverPromises.clear()
    this.familiesPromises.clear()
    this.failedFonts.clear()
  }

  enabledProviders(): WebFontProviderId[] {
    return [...this.enabled]
  }

  preloadFamilies(providers: readonly WebFontProviderId[] = this.enabled): void {
    // listFamilies never rejects and keeps its result for the next caller.
    for (const provider of providers) void this.listFamilies(provider)
  }

  /** The provider's family names, sorted. */
  async listFamilies(provider: WebFontProviderId): Promise<string[]> {
    if (!this.mayFetch()) return []
    const families =
      this.familiesPromises.get(provider) ??
      this.service(provider)
        .then((service) => service.listFamilies())
        .then((names) => [...new Set(names)].sort((a, b) => a.localeCompare(b)))
        .catch(() => [])
    this.familiesPromises.set(provider, families)
    return families
  }

  /** The files of the first family name that any provider has, the preferred file first. */
  async fetchFont(
    families: readonly string[],
    style: string,
    characters = '',
  ): Promise<FaceData[]> {
    if (!this.mayFetch()) return []
    const request = sortedUniqueCharacters(characters)
    for (const family of families) {
      for (const provider of this.enabled) {
        const files = await this.requestOnce(provider, family, style, request)
        if (files.length > 0) return files
      }
    }
    return []
  }

  async fetchRemote(url: string, init?: RequestInit): Promise<Response> {
    // The host may remove its hook while a request is between two of its steps.
    if (!this.mayFetch()) throw new TypeError('No font proxy fetcher')
    return (this.remoteFetch ?? fetch)(url, init)
  }

  private mayFetch(): boolean {
    return this.remoteFetch !== null || !this.isInPage
  }

  private service(provider: WebFontProviderId): Promise<WebFontService> {
    const service =
      this.resolverPromises.get(provider) ??
      openWebFontService(provider, (url, init) => this.fetchRemote(url, init))
    this.resolverPromises.set(provider, service)
    return service
  }

  private async requestOnce(
    provider: WebFontProviderId,
    family: string,
    style: string,
    characters: string,
  ): Promise<FaceData[]> {
    const key = [provider, family, style, characters].join('|')
    if (this.failedFonts.has(key)) return []
    const request =
      this.fontPromises.get(key) ??
      this.service(provider)
        .then((service) => service.resolveFiles(family, style, characters))
        .then((files) => this.download(files))
        .catch(() => [])
    this.fontPromises.set(key, request)
    const faces = await request
    this.fontPromises.delete(key)
    if (faces.length === 0) this.failedFonts.add(key)
    return faces
  }

  private async download(files: readonly WebFontFile[]): Promise<FaceData[]> {
    const responses = await Promise.all(files.map(({ url, init }) => this.fetchRemote(url, init)))
    const bodies = responses
      .filter((response) => response.ok)
      .map((response) => response.arrayBuffer())
    return (await Promise.all(bodies)).map((body) => new Uint8Array(body))
  }
}
