import { omitKeys, valuesEqual } from '../../../document/records/plain-data'
import type { NodeFields, SceneNode } from '../../../document/records/scene-node'
import { guidPathToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { derivedSymbolUpdates } from '../instances/derived-symbol-data'
import { computeExportTransform, isSamePlacement, PLACEMENT_FIELDS } from '../values/transform'
import type { ContentCopy } from './content-copies'
import type { FigExportContext } from './export-context'
import { encodeRawList } from './raw-fields'

/**
 * The geometry of an instance's content. Imported entries are written back without what no longer
 * fits the content: an edit of the component also changes instances.
 */
export function serializeDerivedData(
  context: FigExportContext,
  instance: SceneNode,
  copies: readonly ContentCopy[],
): NodeChange[] {
  const imported = encodeRawList<NodeChange>(instance.source.fig.derivedSymbolData, context)
  const entries = new Map(
    imported.map((entry) => [guidPathToString(entry.guidPath?.guids ?? []), entry]),
  )
  for (const { copy, original, guids } of copies) {
    const path = guidPathToString(guids)
    const entry = entries.get(path)
    const read = entry && { ...original, ...derivedSymbolUpdates(entry, original, context.blobs) }
    if (entry && read) entries.set(path, omitKeys(entry, staleFields(copy, read)))
    if (isSamePlacement(copy, read ?? original) && !hasEditedPlacement(copy)) continue
    const size = { x: copy.width, y: copy.height }
    const box = { guidPath: { guids }, size, transform: computeExportTransform(copy) }
    entries.set(path, { ...entries.get(path), ...box })
  }
  return [...entries.values()]
}

/** The fields of an entry whose values, as `read` has them, the copy no longer shows. */
function staleFields(copy: SceneNode, read: NodeFields): (keyof NodeChange)[] {
  const stale: (keyof NodeChange)[] = copy.figmaDerivedTextGlyphs?.length ? [] : ['derivedTextData']
  for (const field of ['fillGeometry', 'strokeGeometry'] as const)
    if (!valuesEqual(copy[field], read[field])) stale.push(field)
  return stale
}

/** An override may store a size too, so a box is written even if it is now the component's. */
function hasEditedPlacement({ source }: SceneNode): boolean {
  return PLACEMENT_FIELDS.some((field) => source.editedFields.includes(field))
}
