import type { GoogleFamilyOptions, InitializedProvider, ProviderContext } from 'unifont'
import { chooseFontFiles, resolveOptionsFor, type WebFontFile } from './web-font-request'

/** The providers in the order in which they are tried. */
export const WEB_FONT_PROVIDERS = ['google', 'fontsource', 'bunny', 'fontshare'] as const

export type WebFontProviderId = (typeof WEB_FONT_PROVIDERS)[number]

/** Carries all web font traffic. Called with absolute URLs. */
export type RemoteFontFetch = (url: string, init?: RequestInit) => Promise<Response>

export interface WebFontService {
  listFamilies(): Promise<string[]>
  resolveFiles(family: string, style: string, characters: string): Promise<WebFontFile[]>
}

/**
 * Opens one provider's catalog. The provider is initialized directly and not by `createUnifont`,
 * which only uses the global fetch and, in a page, routes it through a third party's proxy.
 */
export async function openWebFontService(
  id: WebFontProviderId,
  remoteFetch: RemoteFontFetch,
): Promise<WebFontService> {
  const { providers } = await import('unifont')
  const context: ProviderContext = {
    storage: passThroughStorage,
    fetch: rejectErrorStatus(remoteFetch),
  }
  // Only the Google provider has family options; the others are never given any.
  const provider = (await providers[id]()(context)) as
    | InitializedProvider<GoogleFamilyOptions>
    | undefined
  return {
    listFamilies: async () => (await provider?.listFonts?.()) ?? [],
    async resolveFiles(family, style, characters) {
      const isSubset = id === 'google' && characters !== ''
      const result = await provider?.resolveFont(family, {
        ...resolveOptionsFor(style, characters),
        options: isSubset ? { experimental: { glyphs: [characters] } } : undefined,
      })
      return chooseFontFiles(result?.fonts ?? [])
    },
  }
}

/** Stores nothing: the resolver and the font manager already remember what they asked for. */
const passThroughStorage: ProviderContext['storage'] = {
  getItem: async <T>(_key: string, load?: () => T | Promise<T>) => (load ? load() : null),
  setItem: () => {},
}

function rejectErrorStatus(remoteFetch: RemoteFontFetch): RemoteFontFetch {
  return async (url, init) => {
    const response = await remoteFetch(url, init)
    if (!response.ok) throw new Error(`GET ${url} failed with status ${response.status}`)
    return response
  }
}
