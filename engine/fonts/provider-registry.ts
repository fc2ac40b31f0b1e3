import type { FaceData } from './face'

/** The part of the graphics library's typeface provider that faces are registered through. */
export interface FontProvider {
  /** Copies the bytes. Returns null or throws when they are not a usable font. */
  registerFont(bytes: Uint8Array, family: string): unknown
}

const MIN_FONT_FILE_SIZE = 4

/** The attached font providers and the faces that each of them already holds. */
export class ProviderRegistry {
  /** In attach order. */
  private readonly registrations = new Map<FontProvider, Map<string, Set<FaceData>>>()

  constructor(private readonly onRegistered: () => void) {}

  /** The most recently attached provider. */
  current(): FontProvider | null {
    return [...this.registrations.keys()].at(-1) ?? null
  }

  attach(provider: FontProvider): void {
    this.registrations.delete(provider)
    this.registrations.set(provider, new Map())
  }

  /** Detaches one provider, or all of them. */
  detach(provider?: FontProvider): void {
    if (provider) this.registrations.delete(provider)
    else this.registrations.clear()
  }

  /** Returns whether at least one provider holds the face afterwards. */
  registerFontWithProviders(family: string, data: FaceData): boolean {
    let isHeld = false
    for (const provider of this.registrations.keys()) {
      if (this.registerFontInProvider(provider, family, data)) isHeld = true
    }
    return isHeld
  }

  registerFontInProvider(provider: FontProvider, family: string, data: FaceData): boolean {
    const families = this.registrations.get(provider)
    if (!families || data.length < MIN_FONT_FILE_SIZE) return false
    const faces = families.get(family) ?? new Set()
    if (faces.has(data)) return true
    if (!providerAccepts(provider, family, data)) return false
    families.set(family, faces.add(data))
    this.onRegistered()
    return true
  }

  /** Drops the record of a registration. The providers keep their copy: they cannot remove one. */
  forget(family: string, data: FaceData): void {
    for (const families of this.registrations.values()) {
      const faces = families.get(family)
      faces?.delete(data)
      if (faces?.size === 0) families.delete(family)
    }
  }

  /** The faces that any provider holds under the family name. */
  registeredFaces(family: string): FaceData[] {
    return [...this.registrations.values()].flatMap((families) => [...(families.get(family) ?? [])])
  }
}

function providerAccepts(provider: FontProvider, family: string, data: FaceData): boolean {
  try {
    return provider.registerFont(data, family) !== null
  } catch {
    // A broken font must cost only itself. The face stays loaded and is offered again later.
    return false
  }
}
