import { type FaceData, toArrayBuffer } from './face'

/** The part of the graphics library's typeface provider that faces are registered through. */
export interface FontProvider {
  /** Copies the bytes. Returns null or throws when they are not a usable font. */
  registerFont(bytes: ArrayBuffer, family: string): unknown
}

const MIN_FONT_FILE_SIZE = 4

/** The attached font providers and the aliases that each holds. An alias never changes its file. */
export class ProviderRegistry {
  /** Each provider's aliases, with the providers in attach order. */
  private readonly registrations = new Map<FontProvider, Set<string>>()

  constructor(private readonly onRegistered: () => void) {}

  /** The most recently attached provider. */
  current(): FontProvider | null {
    return [...this.registrations.keys()].at(-1) ?? null
  }

  attach(provider: FontProvider): void {
    this.registrations.delete(provider)
    this.registrations.set(provider, new Set())
  }

  /** Detaches one provider, or all of them. */
  detach(provider?: FontProvider): void {
    if (provider) this.registrations.delete(provider)
    else this.registrations.clear()
  }

  registerInAll(alias: string, data: FaceData): void {
    for (const provider of this.registrations.keys()) {
      this.registerFontInProvider(provider, alias, data)
    }
  }

  registerFontInProvider(provider: FontProvider, alias: string, data: FaceData): void {
    const aliases = this.registrations.get(provider)
    if (!aliases || aliases.has(alias) || !providerAccepts(provider, alias, data)) return
    aliases.add(alias)
    this.onRegistered()
  }
}

function providerAccepts(provider: FontProvider, alias: string, data: FaceData): boolean {
  if (data.length < MIN_FONT_FILE_SIZE) return false
  try {
    return provider.registerFont(toArrayBuffer(data), alias) !== null
  } catch {
    // A broken font must not affect others. The face stays loaded and is offered again later.
    return false
  }
}
