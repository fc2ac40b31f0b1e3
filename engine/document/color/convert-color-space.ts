/*
 * Converts the colors of a node's fills, strokes, effects and text runs for a new document color
 * space. It copies the lists, collects the objects in them that hold a color, and overwrites those
 * colors in place, so the returned lists carry the result.
 */
import type { Color, DocumentColorSpace } from '../records/color'
import { copyEffects, copyPaints, copyStrokes } from '../records/paint'
import type { SceneNode } from '../records/scene-node'
import { copyStyleRuns } from '../records/text-style'
import { resolveOklchColor, srgbToOkhcl } from './resolve-color'

/** "assign" keeps the stored colors; "convert" maps them into the new space's gamut. */
export type ColorSpaceChangeMode = 'assign' | 'convert'

export function convertColorToSpace(color: Color, space: DocumentColorSpace): Color {
  // The result is in sRGB components for either space, so a display-p3 color can keep components
  // outside 0 to 1.
  return resolveOklchColor(srgbToOkhcl(color), { documentColorSpace: space }).color
}

/** Copies of the node's paint lists with their colors converted; null for "assign". */
export function convertNodePaintColorSpace(
  node: SceneNode,
  space: DocumentColorSpace,
  mode: ColorSpaceChangeMode,
): Pick<SceneNode, 'fills' | 'strokes' | 'effects' | 'styleRuns'> | null {
  if (mode === 'assign') return null
  const fills = copyPaints(node.fills)
  const strokes = copyStrokes(node.strokes)
  const effects = copyEffects(node.effects)
  const styleRuns = copyStyleRuns(node.styleRuns)
  const runFills = styleRuns.flatMap(({ style }) => style.fills ?? [])
  // A fill that isn't solid contributes its gradient stops instead of itself, or nothing if it has
  // none.
  const colored: { color: Color }[] = [
    ...[...fills, ...runFills].flatMap<{ color: Color }>((fill) =>
      fill.type === 'SOLID' ? [fill] : (fill.gradientStops ?? []),
    ),
    ...strokes,
    ...effects,
  ]
  for (const copy of colored) copy.color = convertColorToSpace(copy.color, space)
  return { fills, strokes, effects, styleRuns }
}
