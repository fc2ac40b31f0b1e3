/*
 * Translates a node's stroke into SVG attributes; values that match SVG's defaults may be left
 * undefined, which omits them.
 */
import type { SceneNode } from '../../../document/records/scene-node'
import { roundTo } from '../../paths/write-path-data'
import { colorText, opacityValue } from './color-attributes'
import type { ExportContext } from './export-context'
import type { Attributes } from './svg-element'

/** The first visible stroke, centered whatever its alignment; empty without one. */
export function strokeAttributes(context: ExportContext, node: SceneNode): Attributes {
  const stroke = node.strokes.find(({ visible }) => visible)
  if (!stroke) return {}
  // The stroke's own cap and join win over the node's, which fill in only for undefined values.
  const { cap = node.strokeCap, join = node.strokeJoin, dashPattern = [] } = stroke
  // Caps that SVG doesn't know end as "butt".
  const lineCap = cap === 'ROUND' || cap === 'SQUARE' ? cap.toLowerCase() : 'butt'
  // A dash pattern of 4 and 2 becomes "4 2"; an empty one is omitted.
  return {
    stroke: colorText(context, stroke.color),
    'stroke-width': roundTo(stroke.weight),
    'stroke-opacity': opacityValue(stroke.opacity),
    'stroke-linecap': cap === 'NONE' ? undefined : lineCap,
    'stroke-linejoin': join === 'MITER' ? undefined : join.toLowerCase(),
    'stroke-dasharray': dashPattern.map((length) => roundTo(length)).join(' ') || undefined,
  }
}
