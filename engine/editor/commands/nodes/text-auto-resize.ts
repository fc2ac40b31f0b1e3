import { isUpright } from '../../../document/geometry/node-transform'
import {
  type FieldSet,
  TEXT_MEASURE_KEYS,
  TEXT_WIDTH_KEYS,
  touchesAny,
} from '../../../document/graph/field-sets'
import { definedEntries } from '../../../document/records/plain-data'
import type { BoundsRect, Size } from '../../../document/records/point'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { freeWidthShareOnLeft } from '../../../document/text/text-alignment'
import { estimateTextSize } from '../../../layout/estimate-text-size'
import { getTextMeasurer } from '../../../layout/text-measurer'
import { verticalTextOffset } from '../../../render/text/paragraph/build-paragraph'
import { grownBox, neededSize, placeBox } from '../../../render/text/text-box'

const TEXT_CONTENT_KEYS: FieldSet = new Set([
  ...TEXT_WIDTH_KEYS,
  'lineHeight',
  'textDecoration',
  'fills',
  'strokes',
])
/** A box this many times as high as its text without wrapping was made for wrapped lines. */
const MIN_WRAPPED_HEIGHT = 1.5

/** Extends an edit of recognized text, so that from then on its box grows with it. */
export function withReleasedTextBox(node: SceneNode, changes: NodeChanges): NodeChanges {
  if (!node.growthWhenEdited || !touchesAny(changes, TEXT_CONTENT_KEYS)) return changes
  return {
    ...(node.textAutoResize === 'NONE' && { textAutoResize: releasedAutoResize(node) }),
    ...(node.growthWhenEdited === 'DOWNWARD' && columnBox(node, changes.fontSize)),
    ...changes,
  }
}

/** Extends a resize of a text on one line, so that from then on it wraps at its new width. */
export function withWrappedText(node: SceneNode, changes: NodeChanges): NodeChanges {
  const { width = node.width } = changes
  if (node.type !== 'TEXT' || node.textAutoResize !== 'WIDTH_AND_HEIGHT' || !node.text)
    return changes
  if (width === node.width || touchesAny(changes, TEXT_WIDTH_KEYS)) return changes
  // Recognized text may have more room than it needs.
  const hasRoom = node.growthWhenEdited && width >= (contentSize(node)?.width ?? 0)
  return hasRoom ? changes : { ...changes, textAutoResize: 'HEIGHT' }
}

/** How recognized text resizes once it has been edited. */
export function releasedAutoResize(node: SceneNode): 'HEIGHT' | 'WIDTH_AND_HEIGHT' {
  if (node.growthWhenEdited === 'DOWNWARD') return 'HEIGHT'
  // The user may have made the box narrower and higher to wrap the text.
  const line = contentSize({ ...node, textAutoResize: 'WIDTH_AND_HEIGHT' })
  const isWrapped =
    line !== null && line.width > node.width && node.height > MIN_WRAPPED_HEIGHT * line.height
  return isWrapped ? 'HEIGHT' : 'WIDTH_AND_HEIGHT'
}

/** A column is one character wide, so its width follows the font size. */
function columnBox(node: SceneNode, fontSize = node.fontSize): NodeChanges {
  if (fontSize === node.fontSize || !(node.fontSize > 0)) return {}
  const width = (node.width * fontSize) / node.fontSize
  const left = (node.width - width) * freeWidthShareOnLeft(node)
  const { x, y } = placeBox(node, { width, height: node.height }, { x: left, y: 0 })
  return { x, y, width }
}

/** Extends the changes to refit an auto-sizing text's box, without moving its first line. */
export function withTextAutoResize(node: SceneNode, requested: NodeChanges): NodeChanges {
  const changes = definedEntries(requested)
  if (node.type !== 'TEXT' || !touchesAny(changes, TEXT_MEASURE_KEYS)) return changes
  const changed = { ...node, ...changes }
  const fitsWidth = changed.textAutoResize === 'WIDTH_AND_HEIGHT'
  if (!fitsWidth && changed.textAutoResize !== 'HEIGHT') return changes

  const growsWidth = fitsWidth || changed.growthWhenEdited === 'DOWNWARD'
  const setsWidth = growsWidth && touchesAny(changes, TEXT_WIDTH_KEYS)
  // A resize has already shown the text in its new box.
  const shown = 'height' in changes ? changed : node
  const { x, y, width, height } = fittedBox(changed, shown, setsWidth)
  // Unchanged values are included: undo must restore the whole box, which a late font may change.
  const mayMove = !isUpright(changed) || isBoxDependent(changed) || changed.growthWhenEdited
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
  const content = changed.growthWhenEdited ? neededSize(changed, contentSize) : contentSize(changed)
  if (!content?.height) return changed
  const size = { width: (setsWidth && content.width) || changed.width, height: content.height }
  if (changed.growthWhenEdited) {
    const { textAutoResize } = changed
    return grownBox(changed, size, contentSize({ ...shown, textAutoResize })?.height)
  }
  return placeBox(changed, size, {
    x: (changed.width - size.width) * freeWidthShareOnLeft(changed),
    y: verticalTextOffset(shown, contentSize(shown)?.height ?? shown.height),
  })
}

/** Null when the box has to wait for the text's fonts. */
export function contentSize(node: SceneNode): Size | null {
  const maxWidth = node.textAutoResize === 'WIDTH_AND_HEIGHT' ? undefined : node.width
  const measurer = getTextMeasurer()
  const measured = measurer?.(node, maxWidth)
  if (measured) return measured
  // An estimate may be too large: it would displace glyphs whose position depends on the box, and a
  // box that never shrinks would keep it.
  const mustBeExact = isBoxDependent(node) || node.growthWhenEdited !== null
  return measurer && node.text && mustBeExact ? null : estimateTextSize(node, maxWidth)
}

/** Whether spare room on an auto-sized side moves the glyphs. */
function isBoxDependent(node: SceneNode): boolean {
  if (node.textAlignVertical !== 'TOP') return true
  return node.textAutoResize === 'WIDTH_AND_HEIGHT' && freeWidthShareOnLeft(node) > 0
}
