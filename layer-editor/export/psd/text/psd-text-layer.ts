import type { Justification } from 'ag-psd'
import type { LayerNode } from '../../../../contract/layer-document'
import { absoluteTransform } from '../../../../engine/document/geometry/node-transform'
import type { FillPaint } from '../../../../engine/document/records/paint'
import type { NodeLookup, SceneNode } from '../../../../engine/document/records/scene-node'
import type { TextAlignHorizontal } from '../../../../engine/document/records/text-style'
import { alignedSide, freeWidthShareOnLeft } from '../../../../engine/document/text/text-alignment'
import { resolveTextDirection } from '../../../../engine/document/text/text-direction'
import type { Editor } from '../../../../engine/editor/create-editor'
import { resolveCharacterStyle } from '../../../../engine/fonts/node-fonts'
import { deleteAfter } from '../../../../engine/render/library/deletion'
import {
  AS_DRAWN,
  verticalTextOffset,
} from '../../../../engine/render/text/paragraph/build-paragraph'
import { NOMINAL_LINE_HEIGHT } from '../../../../engine/render/text/paragraph/paragraph-style'
import { paragraphText, textPieces } from '../../../../engine/render/text/paragraph/text-pieces'
import type { PsdTextLayer } from '../worker-messages'
import { psdStyleRuns, psdTextStyle } from './psd-text-style'

const MIN_OPAQUE = 0.999
const JUSTIFICATIONS: Record<TextAlignHorizontal, Justification> = {
  LEFT: 'left',
  CENTER: 'center',
  RIGHT: 'right',
  JUSTIFIED: 'justify-left',
}
/** Another application's glyphs may be wider by this many font sizes without wrapping a line. */
const LINE_TOLERANCE_EM = 0.5

/** A type layer holds only horizontal text in opaque solid colors; other text becomes pixels. */
export function canExportAsPsdText(
  node: SceneNode,
  writingMode: LayerNode['writing_mode'],
): boolean {
  return (
    node.type === 'TEXT' &&
    writingMode !== 'vertical_columns' &&
    isOneOpaqueColor(node.fills) &&
    node.styleRuns.every(({ style }) => !style.fills || isOneOpaqueColor(style.fills))
  )
}

function isOneOpaqueColor(fills: readonly FillPaint[]): boolean {
  const [fill, other] = fills.filter(({ visible, opacity }) => visible && opacity > 0)
  return !other && fill?.type === 'SOLID' && fill.color.a * fill.opacity >= MIN_OPAQUE
}

export async function psdTextLayer(
  editor: Editor,
  node: SceneNode,
  graph: NodeLookup,
): Promise<PsdTextLayer> {
  const [a, b, tx, c, d, ty] = absoluteTransform(node, graph)
  const { height: textHeight, lineWidth } = measureParagraph(editor, node)
  // A PSD text box has no vertical alignment, so the box itself is moved.
  const offset = verticalTextOffset(node, textHeight)
  const boxHeight = Math.max(1, textHeight + tightLineAllowance(node))
  const neededWidth = Math.round(lineWidth + LINE_TOLERANCE_EM * node.fontSize)
  const extraWidth = Math.max(0, neededWidth - node.width)
  const left = -extraWidth * freeWidthShareOnLeft(node)
  return {
    // As drawn, with em spaces for tabs, but in its original case.
    text: paragraphText({ ...node, textCase: 'ORIGINAL' }),
    orientation: 'horizontal',
    antiAlias: 'smooth',
    transform: [a, c, b, d, tx + a * left + b * offset, ty + c * left + d * offset],
    left: 0,
    top: 0,
    right: 0,
    bottom: 0,
    shapeType: 'box',
    boxBounds: [0, 0, node.width + extraWidth, boxHeight],
    style: await psdTextStyle(node),
    styleRuns: await psdStyleRuns(node),
    paragraphStyle: { justification: justificationOf(node) },
  }
}

/** A type layer hides a line that its box can't hold, and sets its first line at full height. */
function tightLineAllowance(node: SceneNode): number {
  return textPieces(node).reduce((allowance, { style }) => {
    const { fontSize, lineHeight } = resolveCharacterStyle(node, style)
    return Math.max(allowance, lineHeight ? NOMINAL_LINE_HEIGHT * fontSize - lineHeight : 0)
  }, 0)
}

function justificationOf(node: SceneNode): Justification {
  const isRightToLeft = resolveTextDirection(node) === 'RTL'
  if (node.textAlignHorizontal === 'JUSTIFIED' && isRightToLeft) return 'justify-right'
  return JUSTIFICATIONS[alignedSide(node)]
}

/** The text's height, and the width of its longest line if none is wrapped. */
function measureParagraph(
  { renderer }: Editor,
  node: SceneNode,
): { height: number; lineWidth: number } {
  if (!renderer) return { height: node.height, lineWidth: 0 }
  const paragraph = renderer.buildParagraph(node, renderer.graphicsLibrary.BLACK, AS_DRAWN)
  return deleteAfter(paragraph, () => {
    const isWrapped = paragraph.getLineMetrics().length > node.text.split('\n').length
    return {
      height: paragraph.getHeight() || node.height,
      lineWidth: isWrapped ? 0 : paragraph.getLongestLine(),
    }
  })
}
