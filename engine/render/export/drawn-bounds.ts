import { localBox, rectToBounds, unionBounds } from '../../document/geometry/bounds'
import { strokeOutset } from '../../document/geometry/outsets'
import { vectorNetworkBounds } from '../../document/geometry/path-bounds'
import type { NodeEffect } from '../../document/records/paint'
import type { Bounds } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { freeWidthShareOnLeft } from '../../document/text/text-alignment'
import { resolveCharacterStyle } from '../../fonts/node-fonts'
import { blurSigma } from '../scene/effect-geometry'
import { grow } from '../scene/ink-bounds'
import { clipsText, textClip } from '../text/draw-text'
import { measureTextNode } from '../text/measure-text'
import { cachedTextOutline } from '../text/outline/text-outline-path'
import { textPieces } from '../text/paragraph/text-pieces'
import type { TextResources } from '../text/text-resources'

/** A Gaussian blur ends this many standard deviations from an edge. */
const BLUR_REACH = 3
/** A margin for synthetic bold, which widens glyphs, as a fraction of the font size. */
const GLYPH_MARGIN = 1 / 32

/**
 * The node's box and all that the node itself draws, in its own coordinates. Unlike `inkBounds` it
 * measures the glyphs, so it is tight enough to size an image by. The text's fonts must be loaded.
 */
export function drawnBounds(text: TextResources, node: SceneNode): Bounds {
  const shape = shapeBounds(text, node)
  return node.effects.reduce(
    (bounds, effect) => unionBounds(effectBounds(shape, effect), bounds),
    shape,
  )
}

function shapeBounds(text: TextResources, node: SceneNode): Bounds {
  const box = localBox(node)
  const stroke = strokeOutset(node.strokes)
  const miters = stroke * Math.max(1, node.strokeMiterLimit)
  if (node.type === 'TEXT') {
    return clipsText(node)
      ? textClip(node)
      : unionBounds(box, grow(glyphBounds(text, node), miters))
  }
  if (!node.vectorNetwork) return grow(box, stroke)
  return unionBounds(box, grow(rectToBounds(vectorNetworkBounds(node.vectorNetwork)), miters))
}

function glyphBounds(text: TextResources, node: SceneNode): Bounds {
  const styles = textPieces(node).map(({ style }) => resolveCharacterStyle(node, style))
  const fontSize = Math.max(0, ...styles.map((style) => style.fontSize))
  const hasDecoration = styles.some(({ textDecoration }) => textDecoration !== 'NONE')
  const outline = hasDecoration ? null : cachedTextOutline(text, node)
  if (outline) {
    const [minX = 0, minY = 0, maxX = 0, maxY = 0] = outline.getBounds()
    // Hinting moves a glyph by up to a pixel.
    return grow({ minX, minY, maxX, maxY }, 1 + GLYPH_MARGIN * fontSize)
  }
  // Decorations are not part of the outline, and some faces have none that can be read.
  const { width, height } = measureTextNode(text, node) ?? node
  const x = (node.width - width) * freeWidthShareOnLeft(node)
  const lines = rectToBounds({ x, y: 0, width, height })
  return grow(unionBounds(lines, localBox(node)), fontSize)
}

function effectBounds(shape: Bounds, effect: NodeEffect): Bounds | null {
  const { type, visible, offset, spread } = effect
  if (!visible || type === 'INNER_SHADOW' || type === 'BACKGROUND_BLUR') return null
  const reach = BLUR_REACH * blurSigma(effect)
  if (type !== 'DROP_SHADOW') return grow(shape, reach)
  const { minX, minY, maxX, maxY } = grow(shape, reach + Math.max(0, spread))
  return {
    minX: minX + offset.x,
    minY: minY + offset.y,
    maxX: maxX + offset.x,
    maxY: maxY + offset.y,
  }
}
