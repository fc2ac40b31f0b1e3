/*
 * Rewrites older style references in place into the form the importer reads, so later steps need
 * to know only one set of fields.
 */
import type { NodeChange } from '../../kiwi/node-change'

const CURRENT_FIELDS = [
  ['inheritFillStyleID', 'styleIdForFill'],
  ['inheritFillStyleIDForStroke', 'styleIdForStrokeFill'],
  ['inheritTextStyleID', 'styleIdForText'],
  ['inheritEffectStyleID', 'styleIdForEffect'],
  ['inheritGridStyleID', 'styleIdForGrid'],
] as const

/** Files from 2023 and before name their shared styles in other fields. */
export function adoptOlderStyleReferences(changes: readonly NodeChange[]): void {
  for (const change of changes) {
    for (const [olderField, field] of CURRENT_FIELDS) {
      const guid = change[olderField]
      // A reference already present in the current field wins over the older one.
      if (guid) change[field] ??= { guid }
    }
    // Overrides inside an instance are changes with style fields of their own. The recursion ends
    // at a change without overrides.
    adoptOlderStyleReferences(change.symbolData?.symbolOverrides ?? [])
  }
}
