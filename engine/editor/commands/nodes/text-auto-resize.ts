import { isUpright } from '../../../document/geometry/node-transform'
import { type FieldSet, touchesAny } from '../../../document/graph/field-sets'
import { definedEntries } from '../../../document/records/plain-data'
import type { BoundsRect, Size } from '../../../document/records/point'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { estimateTextSize } from '../../../layout/estimate-text-size'
import { getTextMeasurer } from '../../../layout/text-measurer'
import { verticalTextOffset } from '../../../render/text/paragraph/build-paragraph'
import { freeWidthShareOnLeft, placeBox } from '../../../render/text/text-box'

export const TEXT_WIDTH_KEYS: FieldSet = new Set([
  'text',
  'fontSize',
  'fontFamily',
  'fontWeight',
  'italic',
  'letterSpacing',
  'styleRuns',
  'fontVariations',
  'fontFeatures',
  'textAutoResize',
])
const TEXT_MEASURE_KEYS: FieldSet = new Set([...TEXT_WIDTH_KEYS, 'lineHeight', 'width', 'maxLines'])

/** Extends the changes to refit an auto-sizing text's box, without moving its first line. */
export function withTextAutoResize(node: SceneNode, requested: NodeChanges): NodeChanges {
  const changes = definedEntries(requested)
  if (node.type !== 'TEXT' || !touchesAny(changes, TEXT_MEASURE_KEYS)) return changes
  const changed = { ...node, ...changes }
  const fitsWidth = changed.textAutoResize === 'WIDTH_AND_HEIGHT'
  if (!fitsWidth && changed.textAutoResize !== 'HEIGHT') return changes

  const setsWidth = fitsWidth && touchesAny(changes, TEXT_WIDTH_KEYS)
  // A resize has already shown the text in its new box.
  const shown = 'height' in changes ? changed : node
  const { x, y, width, height } = fittedBox(changed, shown, setsWidth)
  // Unchanged values are included: undo must restore the whole box, which a late font may change.
  const mayMove = !isUpright(changed) || isBoxDependent(changed)
  return {
    ...changes,
    figmaDerivedLayout: null,
    figmaDerivedTextGlyphs: null,
    ...(mayMove && { x, y }),
    ...(setsWidth && { width }),
    height,
  }
}

/** The box that fits the changed text and starts where the first line of `shown` is. */
function fittedBox(changed: SceneNode, shown: SceneNode, setsWidth: boolean): BoundsRect {
  const content = contentSize(changed)
  if (!content?.height) return changed
  const size = { width: (setsWidth && content.width) || changed.width, height: content.height }
  const top = verticalTextOffset(shown, contentSize(shown)?.height ?? shown.height)
  return placeBox(changed, size, { x: 0, y: top })
}

/** Null when the box has to wait for the text's fonts. */
function contentSize(node: SceneNode): Size | null {
  const maxWidth = node.textAutoResize === 'WIDTH_AND_HEIGHT' ? undefined : node.width
  const measurer = getTextMeasurer()
  const measured = measurer?.(node, maxWidth)
  if (measured) return measured
  // If the glyphs' position depends on the box, an estimate that is too large would displace them.
  return measurer && node.text && isBoxDependent(node) ? null : estimateTextSize(node, maxWidth)
}

/** Whether spare room on an auto-sized side moves the glyphs. */
function isBoxDependent(node: SceneNode): boolean {
  if (node.textAlignVertical !== 'TOP') return true
  return node.textAutoResize === 'WIDTH_AND_HEIGHT' && freeWidthShareOnLeft(node) > 0
}
