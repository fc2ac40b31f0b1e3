import { transparentBlack } from '../../document/records/color'
import { type FillPaint, hasVisible, solidFill } from '../../document/records/paint'
import { valuesEqual } from '../../document/records/plain-data'
import type { SceneNode } from '../../document/records/scene-node'
import type { RunStyle } from '../../document/records/text-style'
import { isNormalBlendMode } from '../paint/blend-mode'
import { textPieces } from './paragraph/text-pieces'

/** The characters of a text that are drawn with the same fills. */
export interface TextFillPart {
  /** The text, with its other characters hidden. */
  text: SceneNode
  fills: readonly FillPaint[]
}

const HIDDEN: RunStyle = { fills: [solidFill(transparentBlack)], textDecoration: 'NONE' }

/**
 * The parts in which a text has to be drawn. One paragraph can show runs in different colors, but
 * in no other fills.
 */
export function textFillParts(node: SceneNode): TextFillPart[] {
  const runFills = node.styleRuns.flatMap(({ style }) => (style.fills ? [style.fills] : []))
  if ([node.fills, ...runFills].every(isOneColor)) return [{ text: node, fills: node.fills }]

  const parts = [{ text: withRunStyles(node, (own) => own && HIDDEN), fills: node.fills }]
  const oneColor = runFills.find(isOneColor)
  if (oneColor) {
    const text = withRunStyles(node, (own) => (own && isOneColor(own) ? { fills: own } : HIDDEN))
    parts.push({ text, fills: oneColor })
  }
  for (const fills of runFills) {
    if (isOneColor(fills) || parts.slice(1).some((part) => valuesEqual(part.fills, fills))) continue
    const text = withRunStyles(node, (own) =>
      own && valuesEqual(own, fills) ? { fills: undefined } : HIDDEN,
    )
    parts.push({ text, fills })
  }
  return parts
}

export function hasRunFills({ styleRuns }: SceneNode): boolean {
  return styleRuns.some(({ style }) => style.fills)
}

/** The text without its run colors, and without the words that it doesn't show. */
export function textMask(node: SceneNode): SceneNode {
  if (!hasRunFills(node)) return node
  const isStroked = hasVisible(node.strokes)
  return withRunStyles(node, (own = node.fills) =>
    isStroked || hasVisible(own) ? { fills: undefined } : HIDDEN,
  )
}

function isOneColor(fills: readonly FillPaint[]): boolean {
  const [fill, other] = fills.filter(({ visible }) => visible)
  return !other && fill?.type === 'SOLID' && isNormalBlendMode(fill.blendMode)
}

/** Changes the style of each piece of the text by the fills of its run. */
function withRunStyles(
  node: SceneNode,
  changesFor: (runFills?: FillPaint[]) => RunStyle | undefined,
): SceneNode {
  let start = 0
  // A text case could change the lengths of the pieces.
  const styleRuns = textPieces({ ...node, textCase: 'ORIGINAL' }).map(({ text, style }) => {
    const run = { start, length: text.length, style: { ...style, ...changesFor(style?.fills) } }
    start += text.length
    return run
  })
  return { ...node, styleRuns }
}
