/*
 * Translates enum strings between the file format and the engine. Most importers look the value up
 * in a list with oneOf and name a default, so a missing value and an unknown one give the same
 * result. Where that difference matters, as for overrides, the caller has to test for undefined
 * first. Blend mode and text case go through keepEnum instead, which lets unknown values pass.
 */
import type {
  Constraint,
  CounterAxisAlign,
  LayoutAlignSelf,
  LayoutMode,
  LayoutSizing,
  PrimaryAxisAlign,
} from '../../../document/records/layout-fields'
import type { BlendMode } from '../../../document/records/paint'
import type {
  BooleanOperation,
  MaskType,
  SceneNode,
  SharedStyleType,
} from '../../../document/records/scene-node'
import type {
  TextAlignVertical,
  TextCase,
  TextDecoration,
} from '../../../document/records/text-style'
import type { NodeChange } from '../../kiwi/node-change'

/**
 * Returns the member of the list rather than the value, which gives the narrow type without a
 * cast. The match is exact, including case.
 */
export function oneOf<const T extends string>(
  value: string | undefined,
  allowed: readonly T[],
): T | undefined {
  return allowed.find((member) => member === value)
}

/**
 * Keeps an enum value even if the engine's type lacks it, such as the blend mode "LINEAR_BURN":
 * the renderer falls back on such values, and an export writes them back.
 */
export function keepEnum<T extends string>(value: string | undefined, fallback: NoInfer<T>): T {
  // NoInfer leaves the choice of T to the caller's return type, so that the fallback's literal
  // doesn't narrow it. The cast checks nothing: code that switches on the result needs a default
  // case.
  return (value ?? fallback) as T
}

/**
 * Undefined means that the node is no boolean operation. One with a missing or unknown operation
 * counts as 'UNION'.
 */
export function importBooleanOperation(change: NodeChange): BooleanOperation | undefined {
  if (change.type !== 'BOOLEAN_OPERATION') return undefined
  if (change.booleanOperation === 'XOR') return 'EXCLUDE'
  return oneOf(change.booleanOperation, ['SUBTRACT', 'INTERSECT', 'EXCLUDE']) ?? 'UNION'
}

/**
 * Accepts the engine's own name 'VECTOR' besides the format's 'OUTLINE'.
 */
export function importMaskType(value: string | undefined): MaskType {
  return value === 'OUTLINE' ? 'VECTOR' : (oneOf(value, ['VECTOR', 'LUMINANCE']) ?? 'ALPHA')
}

export function importStackMode(value: string | undefined): LayoutMode {
  return oneOf(value, ['HORIZONTAL', 'VERTICAL']) ?? 'NONE'
}

export function importStackSizing(value: string | undefined): LayoutSizing {
  // Both variants hug the content; the engine has one value for them.
  if (value === 'RESIZE_TO_FIT' || value === 'RESIZE_TO_FIT_WITH_IMPLICIT_SIZE') return 'HUG'
  return value === 'FILL' ? 'FILL' : 'FIXED'
}

export function importStackWrap(value: string | undefined): SceneNode['layoutWrap'] {
  return oneOf(value, ['WRAP']) ?? 'NO_WRAP'
}

export function importPrimaryAlign(value: string | undefined): PrimaryAxisAlign {
  // Has to come before the lookup, which would turn it into 'MIN' and lose the spacing between the
  // items.
  if (value === 'SPACE_EVENLY') return 'SPACE_BETWEEN'
  return oneOf(value, ['CENTER', 'MAX', 'SPACE_BETWEEN']) ?? 'MIN'
}

export function importCounterAlign(value: string | undefined): CounterAxisAlign {
  return oneOf(value, ['CENTER', 'MAX', 'STRETCH', 'BASELINE']) ?? 'MIN'
}

/**
 * 'MIN' is in the list, unlike for the container alignments, because the default here is 'AUTO':
 * without it, a child aligned to the start would become 'AUTO'.
 */
export function importAlignSelf(value: string | undefined): LayoutAlignSelf {
  return oneOf(value, ['MIN', 'CENTER', 'MAX', 'STRETCH', 'BASELINE']) ?? 'AUTO'
}

export function importPositioning(value: string | undefined): SceneNode['layoutPositioning'] {
  return oneOf(value, ['ABSOLUTE']) ?? 'AUTO'
}

export function importConstraint(value: string | undefined): Constraint {
  return oneOf(value, ['CENTER', 'MAX', 'STRETCH', 'SCALE']) ?? 'MIN'
}

export function importBlendMode(value: string | undefined): BlendMode {
  return keepEnum(value, 'PASS_THROUGH')
}

export function importTextAlignVertical(value: string | undefined): TextAlignVertical {
  return oneOf(value, ['CENTER', 'BOTTOM']) ?? 'TOP'
}

export function importTextCase(value: string | undefined): TextCase {
  return keepEnum(value, 'ORIGINAL')
}

export function importLeadingTrim(value: string | undefined): SceneNode['leadingTrim'] {
  return oneOf(value, ['CAP_HEIGHT']) ?? 'NONE'
}

export function importTextTruncation(value: string | undefined): SceneNode['textTruncation'] {
  return oneOf(value, ['ENDING']) ?? 'DISABLED'
}

export function importTextDecoration(value: string | undefined): TextDecoration {
  return oneOf(value, ['UNDERLINE', 'STRIKETHROUGH']) ?? 'NONE'
}

/**
 * Has no default, so the caller can tell a style type that the engine doesn't know.
 */
export function importStyleType(value: string | undefined): SharedStyleType | undefined {
  return oneOf(value, ['FILL', 'TEXT', 'EFFECT', 'GRID'])
}

/** Writes STRETCH as MIN: the format has no STRETCH alignment on a container. */
export function exportCounterAlignItems(value: string | undefined): string | undefined {
  return value === 'STRETCH' ? 'MIN' : exportJustify(value)
}

/**
 * Other values pass unchanged, and undefined stays undefined, so a missing alignment isn't written
 * as a default.
 */
export function exportJustify(value: string | undefined): string | undefined {
  return value === 'SPACE_EVENLY' ? 'SPACE_BETWEEN' : value
}
