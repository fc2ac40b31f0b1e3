/*
 * Translates the stack fields of a change into auto layout fields, for the frame itself and for
 * its place in a parent's layout. Modes and sizings are imported first, because the decision to
 * keep the stored box depends on them. The result is meant to be spread over other fields, so the
 * derived box is left out entirely when there is none. Size limits pass through one shared check
 * that turns unusable numbers into null.
 */
import type { LayoutMode, LayoutSizing } from '../../../document/records/layout-fields'
import type { BoundsRect } from '../../../document/records/point'
import type { NodeChanges } from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'
import {
  importAlignSelf,
  importCounterAlign,
  importPositioning,
  importPrimaryAlign,
  importStackMode,
  importStackSizing,
  importStackWrap,
  oneOf,
} from '../values/enums'
import { getOwnPluginData } from '../values/plugin-data'
import { DEFAULT_NODE_SIZE } from '../values/transform'

type SizeLimit = NodeChange['minSize']

export function importLayoutFields(change: NodeChange): NodeChanges {
  const layoutMode = importStackMode(change.stackMode)
  const primary = importStackSizing(change.stackPrimarySizing)
  const counter = importStackSizing(change.stackCounterSizing)
  // Takes the imported mode and sizings, not the raw ones, so absent fields have already been
  // resolved. When it returns undefined, the key is omitted below and a text keeps the box that
  // `importTextFields` gave it.
  const derivedLayout = importDerivedFrameLayout(change, layoutMode, primary, counter)
  // The defaults replace undefined but let NaN through to the check below. With a gap of 10, a
  // counter spacing of NaN becomes 10, while an absent one becomes 0.
  const { stackSpacing = 0, stackCounterSpacing = 0 } = change
  return {
    layoutMode,
    itemSpacing: stackSpacing,
    ...importPadding(change),
    primaryAxisSizing: primary,
    counterAxisSizing: counter,
    primaryAxisAlign: importPrimaryAlign(change.stackPrimaryAlignItems ?? change.stackJustify),
    counterAxisAlign: importCounterAlign(change.stackCounterAlignItems ?? change.stackCounterAlign),
    layoutWrap: importStackWrap(change.stackWrap),
    // Files write NaN for "the same as the gap".
    counterAxisSpacing: Number.isNaN(stackCounterSpacing) ? stackSpacing : stackCounterSpacing,
    layoutPositioning: importPositioning(change.stackPositioning),
    layoutGrow: change.stackChildPrimaryGrow ?? 0,
    layoutAlignSelf: importAlignSelf(change.stackChildAlignSelf),
    counterAxisAlignContent: oneOf(change.stackCounterAlignContent, ['SPACE_BETWEEN']) ?? 'AUTO',
    itemReverseZIndex: change.stackReverseZIndex ?? false,
    strokesIncludedInLayout: change.bordersTakeSpace ?? false,
    layoutDirection: oneOf(getOwnPluginData(change, 'layoutDirection'), ['LTR', 'RTL']) ?? 'AUTO',
    minWidth: positiveSizeLimit(change.minSize, 'x'),
    minHeight: positiveSizeLimit(change.minSize, 'y'),
    maxWidth: nonNegativeSizeLimit(change.maxSize, 'x'),
    maxHeight: nonNegativeSizeLimit(change.maxSize, 'y'),
    ...(derivedLayout && { figmaDerivedLayout: derivedLayout }),
  }
}

/**
 * Each side falls back to the common padding, not to the opposite side. With `stackPadding` 16 and
 * `stackPaddingRight` 0, the right side is 0 and the other three are 16.
 */
export function importPadding(change: NodeChange): NodeChanges {
  const all = change.stackPadding ?? 0
  return {
    paddingTop: change.stackVerticalPadding ?? all,
    paddingBottom: change.stackPaddingBottom ?? all,
    paddingLeft: change.stackHorizontalPadding ?? all,
    paddingRight: change.stackPaddingRight ?? all,
  }
}

/** The stored box of a hugging auto layout frame that paints something. */
export function importDerivedFrameLayout(
  { fillPaints = [], strokePaints = [], transform, size }: NodeChange,
  layoutMode: LayoutMode,
  primarySizing: LayoutSizing,
  counterSizing: LayoutSizing,
): BoundsRect | undefined {
  // One hugging axis is enough to keep the box.
  if (layoutMode === 'NONE' || (primarySizing !== 'HUG' && counterSizing !== 'HUG')) return
  // `every` is true for an empty list, so a frame without paints stops here too. A paint without a
  // `visible` field counts as visible.
  if ([...fillPaints, ...strokePaints].every((paint) => paint.visible === false)) return
  return {
    x: transform?.m02 ?? 0,
    y: transform?.m12 ?? 0,
    width: size?.x ?? DEFAULT_NODE_SIZE,
    height: size?.y ?? DEFAULT_NODE_SIZE,
  }
}

/**
 * Zero becomes null as well, because a minimum of 0 limits nothing. A maximum of 0 does limit, so
 * `maxWidth` and `maxHeight` use the other function.
 */
export function positiveSizeLimit(limit: SizeLimit, axis: 'x' | 'y'): number | null {
  return nonNegativeSizeLimit(limit, axis) || null
}

/**
 * Missing, negative, infinite and NaN limits all become null, which stands for no limit.
 */
export function nonNegativeSizeLimit(limit: SizeLimit, axis: 'x' | 'y'): number | null {
  const value = limit?.value?.[axis]
  return value !== undefined && Number.isFinite(value) && value >= 0 ? value : null
}
