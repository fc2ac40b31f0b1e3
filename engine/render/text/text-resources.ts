import type { Font, Typeface, TypefaceFontProvider } from 'canvaskit-wasm'
import type { NodeId } from '../../document/records/node-id'
import type { SceneNode } from '../../document/records/scene-node'
import { defaultFontFamily, defaultFontSize } from '../../document/records/text-style'
import { type FaceData, toArrayBuffer } from '../../fonts/face'
import type { FontSettledCallback } from '../../fonts/fallback/font-resolution-queue'
import { fontManager } from '../../fonts/font-manager'
import { deleteAll } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { createOverlayFont, FallbackFonts } from './fallback-fonts'
import { ShapingCache } from './shaping-cache'

/** One renderer's fonts: the overlay fonts and the text it has shaped. */
export class TextResources {
  /** The font manager owns this provider. */
  fontProvider: TypefaceFontProvider | null = null
  fontsLoaded = false
  /** The font manager's generation at the last `syncFontGeneration`. Cached pictures carry it. */
  fontGeneration = 0
  onFontResolutionSettled: FontSettledCallback | undefined

  /** The overlay fonts' typeface. Null, like those fonts, until `loadFonts` finds one. */
  uiTypeface: Typeface | null = null
  textFont: Font
  labelFont: Font | null = null
  sizeFont: Font | null = null
  sectionTitleFont: Font | null = null
  componentLabelFont: Font | null = null
  fallbackFonts: FallbackFonts | null = null

  readonly shapingCache = new ShapingCache()
  /** The text nodes that wait for font demands, with the keys of those demands. */
  private readonly pendingFontNodes = new Map<NodeId, { node: SceneNode; keys: Set<string> }>()
  /** The font generation in which each node's stored text picture was first seen. */
  private readonly textPictureGenerations = new Map<
    NodeId,
    { data: Uint8Array; generation: number }
  >()
  private destroyed = false

  constructor(readonly graphicsLibrary: GraphicsLibrary) {
    this.textFont = new graphicsLibrary.Font(null, defaultFontSize)
  }

  /**
   * Takes the shared font provider and loads the overlay fonts. From then on `onDemandSettled` reports
   * the nodes whose pictures are stale because a font that they waited for arrived or was not found.
   */
  async loadFonts(onDemandSettled?: (nodeIds: NodeId[]) => void): Promise<void> {
    if (this.destroyed) return
    this.onFontResolutionSettled = ({ key }, nodeIds) => {
      if (this.destroyed) return
      this.settleDemand(key, nodeIds)
      onDemandSettled?.(nodeIds)
    }
    this.releaseProvider()
    this.fontProvider = fontManager.sharedProvider(this.graphicsLibrary)
    this.fallbackFonts = new FallbackFonts(
      this.graphicsLibrary,
      this.fontProvider,
      this.onFontResolutionSettled,
    )
    this.syncFontGeneration()

    const data = await fontManager.loadFont(defaultFontFamily)
    if (this.destroyed) return
    if (data) this.createOverlayFonts(data)
    this.fontsLoaded = true
    this.syncFontGeneration()
  }

  syncFontGeneration(): void {
    this.fontGeneration = fontManager.generation()
  }

  trackFontDemand(node: SceneNode, demandKey: string): void {
    const keys = this.pendingFontNodes.get(node.id)?.keys ?? new Set()
    this.pendingFontNodes.set(node.id, { node, keys: keys.add(demandKey) })
  }

  /** A stored text picture is current only in the font generation in which it was first seen. */
  isTextPictureCurrent({ id, textPicture }: SceneNode): boolean {
    if (!textPicture) {
      this.textPictureGenerations.delete(id)
      return false
    }
    const seen = this.textPictureGenerations.get(id)
    if (seen?.data === textPicture) return seen.generation === this.fontGeneration
    this.textPictureGenerations.set(id, { data: textPicture, generation: this.fontGeneration })
    return true
  }

  destroy(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.fontsLoaded = false
    this.deleteOverlayFonts()
    this.releaseProvider()
  }

  private settleDemand(demandKey: string, nodeIds: readonly NodeId[]): void {
    this.syncFontGeneration()
    for (const id of nodeIds) {
      this.textPictureGenerations.delete(id)
      const pending = this.pendingFontNodes.get(id)
      if (!pending) continue
      pending.node.textPicture = null
      pending.keys.delete(demandKey)
      if (pending.keys.size === 0) this.pendingFontNodes.delete(id)
    }
  }

  private createOverlayFonts(data: FaceData): void {
    const library = this.graphicsLibrary
    const typeface = library.Typeface.MakeTypefaceFromData(toArrayBuffer(data))
    if (!typeface) return
    this.deleteOverlayFonts()
    this.uiTypeface = typeface
    const createFont = (size: number) => createOverlayFont(library, typeface, size)
    this.textFont = createFont(defaultFontSize)
    this.labelFont = createFont(11)
    this.sizeFont = createFont(10)
    this.sectionTitleFont = createFont(12)
    this.componentLabelFont = createFont(11)
  }

  private deleteOverlayFonts(): void {
    deleteAll([
      this.textFont,
      this.labelFont,
      this.sizeFont,
      this.sectionTitleFont,
      this.componentLabelFont,
      this.uiTypeface,
    ])
  }

  private releaseProvider(): void {
    this.shapingCache.clear()
    this.fallbackFonts?.destroy()
    this.fallbackFonts = null
    this.fontProvider = null
  }
}
