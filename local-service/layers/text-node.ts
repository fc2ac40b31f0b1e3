/*
 * Converts one text found in an image into an editable text layer. Position, font and color come
 * from the drawn text, `flaws` overrides some values to imitate imperfect recognition, and the
 * rest are fixed defaults. Lines and vertical columns differ in padding, line height, alignment
 * and fitting, and only lines get a color check.
 */
import type { LayerNode, LayerSize } from '../../contract/layer-document'
import type { DrawnText } from '../images/place-text'
import type { SeparationFlaws } from './separation-flaws'

/**
 * What the texts of one separation share; `canvas` decides which of them count as small.
 */
interface Recognition {
  separationId: string
  sourceSha256: string
  canvas: LayerSize
  flaws: SeparationFlaws
}

/**
 * For horizontal text only. A column computes its own: a lineHeight of 50 at size 40 gives 1.25.
 */
const LINE_HEIGHT = 1.2

/** The layer for a recognized text. */
export function textNode(
  text: DrawnText,
  index: number,
  parentId: string,
  { separationId, sourceSha256, canvas, flaws }: Recognition,
): LayerNode {
  const vertical = text.direction === 'vertical'
  // Pad the box: a line that measures slightly wider than its box would wrap.
  const padding = text.size / 16
  // Size 32 adds 2 to the width. A column also moves left by 1 to stay centered, while a line
  // keeps its left edge.
  const box = {
    x: round(vertical ? text.x - padding / 2 : text.x),
    y: round(text.y),
    width: Math.ceil(text.width + padding),
    height: Math.ceil(text.height),
  }
  // Converted once, so that `fill` and `original_fill` hold the same string.
  const fill = (flaws.fill ?? text.color).toUpperCase()
  // Flag small text for review, as real recognition would.
  const isSmall = !vertical && text.size < Math.min(canvas.width, canvas.height) * 0.045
  // Ids count from 1 in the order of the texts. On an 800 by 800 canvas, horizontal text below
  // size 36 needs review by default.
  return {
    id: `text-${separationId}-${index + 1}`,
    type: 'text',
    name: text.content,
    parent_id: parentId,
    ...box,
    rotation: 0,
    opacity: 1,
    visible: true,
    locked: false,
    text: text.content,
    font: {
      family_id: text.family.toLowerCase().replaceAll(' ', '-'),
      family: text.family,
      size: vertical ? text.size : text.size * (flaws.sizeFactor ?? 1),
      weight: text.weight,
      italic: false,
      fallback_used: false,
    },
    fill,
    stroke: null,
    shadow: null,
    line_height: vertical ? round(text.lineHeight / text.size, 4) : LINE_HEIGHT,
    letter_spacing: 0,
    text_align: vertical ? 'center' : 'left',
    text_align_vertical: 'top',
    text_decoration: 'none',
    style_runs: [],
    recognition: { source: flaws.recognitionSource ?? 'vision', bbox: box, render_bbox: box },
    // A column wraps in its box, but fitting measures a single line and would shrink it.
    text_fit: vertical ? 'done' : 'pending',
    needs_review: flaws.needsReview ?? isSmall,
    baseline_y: round(text.baseline.y),
    confidence: 0.96,
    ...(vertical
      ? { writing_mode: 'vertical_columns' }
      : {
          color_check: {
            version: 'roi-color-v1',
            status: 'pending',
            original_fill: fill,
            source_sha256: sourceSha256,
            separation_id: separationId,
          },
        }),
  }
}

function round(value: number, digits = 2): number {
  return Number(value.toFixed(digits))
}
