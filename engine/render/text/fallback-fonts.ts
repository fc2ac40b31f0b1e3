import type { Font, Typeface, TypefaceFontProvider } from 'canvaskit-wasm'
import { REGULAR_STYLE } from '../../fonts/face'
import { fallbackScriptFor } from '../../fonts/fallback/fallback-scripts'
import { coverageDemand } from '../../fonts/fallback/font-demand'
import {
  type FontSettledCallback,
  fontResolutionQueue,
} from '../../fonts/fallback/font-resolution-queue'
import { fontManager } from '../../fonts/font-manager'
import { deleteAfter, deleteAll } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { MISSING_GLYPH } from './paragraph/shaped-lines'

export function createOverlayFont(
  library: GraphicsLibrary,
  typeface: Typeface,
  size: number,
): Font {
  const font = new library.Font(typeface, size)
  // Without linear metrics, advances round to whole pixels, which spaces small text unevenly.
  font.setLinearMetrics(true)
  font.setSubpixel(true)
  return font
}

/**
 * The CJK fallback faces of one font provider, for overlay text. Arabic is left out: it needs
 * shaping, which overlay text doesn't get.
 */
export class FallbackFonts {
  private readonly fontsByAlias = new Map<string, Font>()
  private readonly fontsByCharacter = new Map<string, Font>()

  constructor(
    private readonly library: GraphicsLibrary,
    private readonly provider: TypefaceFontProvider,
    private readonly onDemandSettled: FontSettledCallback,
  ) {}

  /** A font at `size` that has the character. If none has, starts loading one for its script. */
  fontFor(character: string, size: number): Font | undefined {
    const font = this.fontsByCharacter.get(character) ?? this.findFont(character)
    if (!font) {
      this.demandScriptOf(character)
      return undefined
    }
    this.fontsByCharacter.set(character, font)
    font.setSize(size)
    return font
  }

  destroy(): void {
    deleteAll([...this.fontsByAlias.values()])
  }

  private findFont(character: string): Font | undefined {
    return fontManager
      .getCJKFallbackFamilies()
      .flatMap((family) => fontManager.renderFamilies(family, REGULAR_STYLE))
      .flatMap((alias) => this.fontsByAlias.get(alias) ?? this.createFont(alias) ?? [])
      .find((font) => font.getGlyphIDs(character)[0] !== MISSING_GLYPH)
  }

  private createFont(alias: string): Font | null {
    const { library } = this
    // The provider's typeface, if it has one, is reused: a CJK file is too large to copy again.
    const typeface: Typeface | null = this.provider.matchFamilyStyle(alias, {})
    if (!typeface) return null
    const font = deleteAfter(typeface, () => createOverlayFont(library, typeface, 0))
    this.fontsByAlias.set(alias, font)
    return font
  }

  private demandScriptOf(character: string): void {
    const script = fallbackScriptFor(character)
    if (!script || script === 'arabic') return
    // The queue resolves a demand once and never rejects; the outcome arrives through the callback.
    void fontResolutionQueue.demand(coverageDemand(script, []), this.onDemandSettled)
  }
}
