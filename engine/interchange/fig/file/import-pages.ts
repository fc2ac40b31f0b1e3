/*
 * Builds the page level of the graph from the node changes and hands everything below it to
 * `importFigNode`. The children of the document are taken in order: a canvas becomes a page,
 * anything else is placed on the first page. The root and the pages also keep some raw fields of
 * the file in their `source`.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { definedEntries, pickKeys } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { parentChangeOf } from '../import/change-maps'
import { type FigImport, importFigNode } from '../import/create-nodes'

const DOCUMENT_GUID = '0:0'
const ROOT_RAW_FIELDS = ['strokeJoin', 'strokeWeight'] as const
const PAGE_RAW_FIELDS = [
  'backgroundColor',
  'backgroundPaints',
  'guides',
  ...ROOT_RAW_FIELDS,
  'pageType',
] as const

export const DEFAULT_PAGE_NAME = 'Page 1'

/** Creates the pages and every node that can be reached from them. */
export function importFigPages(run: FigImport): void {
  const { graph, changeMap } = run
  // Takes the first change that either has the document type or carries the document's usual id,
  // so one of the two is enough.
  const [documentGuid, document] =
    [...changeMap].find(([guid, { type }]) => type === 'DOCUMENT' || guid === DOCUMENT_GUID) ?? []
  // Without a document, the changes that have no parent go onto a single default page.
  if (!documentGuid || !document) {
    const page = graph.addPage(DEFAULT_PAGE_NAME)
    for (const guid of changeMap.keys()) {
      if (!parentChangeOf(run, guid)) importFigNode(run, guid, page.id)
    }
    return
  }
  applyRootFigSource(graph, document)
  for (const guid of run.childrenMap.get(documentGuid) ?? []) {
    const change = changeMap.get(guid)
    // A stray child goes to the first page made so far. One listed before every canvas finds no
    // page and is placed under the root.
    if (change?.type === 'CANVAS') importPage(run, guid, change)
    else importFigNode(run, guid, graph.getPages()[0]?.id ?? graph.rootId)
  }
}

function importPage(run: FigImport, guid: GuidText, change: NodeChange): void {
  const page = run.graph.addPage(change.name ?? 'Page')
  // Keeps the file's own id, as `addPage` was not given it.
  page.source.id = guid
  applyPageFigSource(page, change)
  page.internalOnly = change.internalOnly ?? false
  // Pages do not pass through `importFigNode`, so they are marked as visited here.
  run.visited.add(guid)
  for (const child of run.childrenMap.get(guid) ?? []) importFigNode(run, child, page.id)
}

export function applyRootFigSource(graph: SceneGraph, document: NodeChange): void {
  const source = graph.getNode(graph.rootId)?.source
  if (!source) return
  source.format = 'fig'
  // No clone is needed, unlike for pages: a stroke join and a weight are plain values.
  source.fig.rawNodeFields = definedEntries(pickKeys(document, ROOT_RAW_FIELDS))
}

export function applyPageFigSource({ source }: SceneNode, canvas: NodeChange): void {
  source.format = 'fig'
  // The position string of the file gives the page's place among its siblings; null when there is
  // none.
  source.orderKey = canvas.parentIndex?.position ?? null
  // Cloned because paints and guides are objects: an edit of the page must not reach the node
  // changes, which a lazy import keeps for later.
  source.fig.rawNodeFields = structuredClone(definedEntries(pickKeys(canvas, PAGE_RAW_FIELDS)))
}
