import { type FieldSet, touchesAny } from '../../../document/graph/field-sets'
import { definedEntries } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { estimateTextSize } from '../../../layout/estimate-text-size'
import { getTextMeasurer } from '../../../layout/text-measurer'

const TEXT_WIDTH_KEYS: FieldSet = new Set([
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

/** The changes, plus the size that an auto-sizing text will have after them. */
export function withTextAutoResize(node: SceneNode, requested: NodeChanges): NodeChanges {
  const changes = definedEntries(requested)
  if (node.type !== 'TEXT' || !touchesAny(changes, TEXT_MEASURE_KEYS)) return changes
  const changed = { ...node, ...changes }
  const fitsWidth = changed.textAutoResize === 'WIDTH_AND_HEIGHT'
  if (!fitsWidth && changed.textAutoResize !== 'HEIGHT') return changes

  const maxWidth = fitsWidth ? undefined : changed.width
  const { width, height } =
    getTextMeasurer()?.(changed, maxWidth) ?? estimateTextSize(changed, maxWidth)
  return {
    ...changes,
    figmaDerivedLayout: null,
    figmaDerivedTextGlyphs: null,
    ...(fitsWidth && width > 0 && touchesAny(changes, TEXT_WIDTH_KEYS) && { width }),
    ...(height > 0 && { height }),
  }
}
