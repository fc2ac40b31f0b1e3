/*
 * Converts OpenType features between the file's separate fields and one list of upper-case tags
 * with an enabled state. Import reads the flags, then the enum fields, then the two toggle lists,
 * and the first source to name a tag decides its state. Export sends each tag to its flag, its
 * enum value or a toggle list, and drops a tag that fits none of them.
 */
import type { FontFeature } from '../../../document/records/text-style'
import { FigSchema } from '../../kiwi/fig-schema'
import type { OpenTypeFields } from '../../kiwi/node-change'

const OT_FLAG_FEATURES = [
  ['fontVariantCommonLigatures', 'LIGA'],
  ['fontVariantContextualLigatures', 'CALT'],
  ['fontVariantDiscretionaryLigatures', 'DLIG'],
  ['fontVariantHistoricalLigatures', 'HLIG'],
  ['fontVariantOrdinal', 'ORDN'],
  ['fontVariantSlashedZero', 'ZERO'],
] as const

/** Each row is a field, a value and the tags it enables. Export finds a row by its last tag. */
const OT_ENUM_FEATURES = [
  ['fontVariantNumericFigure', 'LINING', ['LNUM']],
  ['fontVariantNumericFigure', 'OLDSTYLE', ['ONUM']],
  ['fontVariantNumericSpacing', 'PROPORTIONAL', ['PNUM']],
  ['fontVariantNumericSpacing', 'TABULAR', ['TNUM']],
  ['fontVariantNumericFraction', 'DIAGONAL', ['FRAC']],
  ['fontVariantNumericFraction', 'STACKED', ['AFRC']],
  ['fontVariantCaps', 'SMALL', ['SMCP']],
  ['fontVariantCaps', 'PETITE', ['PCAP']],
  ['fontVariantCaps', 'ALL_SMALL', ['SMCP', 'C2SC']],
  ['fontVariantCaps', 'ALL_PETITE', ['PCAP', 'C2PC']],
  ['fontVariantCaps', 'UNICASE', ['UNIC']],
  ['fontVariantCaps', 'TITLING', ['TITL']],
] as const

/** The tags that the schema defines. Any other in a toggle list would fail to encode. */
const TOGGLEABLE_TAGS: ReadonlySet<string> = new Set(
  FigSchema.definitions
    .find(({ name }) => name === 'OpenTypeFeature')
    ?.fields.map(({ name }) => name),
)

export function importFontFeatures(change: OpenTypeFields): FontFeature[] {
  const features = new Map<string, FontFeature>()
  // Upper-casing makes "liga" and "LIGA" the same key. An existing entry is not overwritten, so
  // the order of the loops below sets the precedence.
  function add(name: string, enabled: boolean): void {
    const tag = name.toUpperCase()
    if (!features.has(tag)) features.set(tag, { tag, enabled })
  }
  // A flag that is present but false is recorded as disabled, unlike an absent one.
  for (const [field, tag] of OT_FLAG_FEATURES) {
    if (change[field] !== undefined) add(tag, change[field])
  }
  for (const [field, value, tags] of OT_ENUM_FEATURES) {
    if (change[field] === value) for (const tag of tags) add(tag, true)
  }
  // A tag in both toggle lists ends up enabled, since this loop runs first.
  for (const tag of change.toggledOnOTFeatures ?? []) add(tag, true)
  for (const tag of change.toggledOffOTFeatures ?? []) add(tag, false)
  return [...features.values()]
}

export function exportFontFeatures(target: OpenTypeFields, features: readonly FontFeature[]): void {
  const toggledOn: string[] = []
  const toggledOff: string[] = []
  for (const { tag: name, enabled } of features) {
    const tag = name.toUpperCase()
    const flag = OT_FLAG_FEATURES.find(([, flagTag]) => flagTag === tag)
    // SMCP finds SMALL and C2SC finds ALL_SMALL, both for `fontVariantCaps`. With SMCP before
    // C2SC, as import lists them, the later assignment leaves ALL_SMALL. A disabled tag has no
    // enum value and goes on to the toggle lists.
    const variant = enabled && OT_ENUM_FEATURES.find(([, , tags]) => tags.at(-1) === tag)
    if (flag) target[flag[0]] = enabled
    else if (variant) target[variant[0]] = variant[1]
    else if (TOGGLEABLE_TAGS.has(tag)) (enabled ? toggledOn : toggledOff).push(tag)
  }
  if (toggledOn.length > 0) target.toggledOnOTFeatures = toggledOn
  if (toggledOff.length > 0) target.toggledOffOTFeatures = toggledOff
}
