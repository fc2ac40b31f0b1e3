/*
 * Turns decoded node changes into a scene graph. The lookup maps and shared styles are prepared
 * first, then pages, variables and bindings are imported, and instances are filled last from the
 * finished components. The steps share one `FigImport` record, whose `guidToNodeId` links file ids
 * to graph nodes. When only some pages are filled, the maps stay attached to the graph as a lazy
 * context, from which `populateLazyFigPages` can fill the rest.
 */
import { recordCopyEdits } from '../../../document/graph/own-edits'
import { SceneGraph } from '../../../document/graph/scene-graph'
import { pageOf } from '../../../document/graph/traversal'
import type { DocumentColorSpace } from '../../../document/records/color'
import type { NodeId } from '../../../document/records/node-id'
import type { Blobs, NodeChange } from '../../kiwi/node-change'
import { buildAssetKeyMap, buildChangeMaps } from '../import/change-maps'
import { nameVariantValues } from '../import/component-fields'
import { type FigImport, remapInstanceComponentIds } from '../import/create-nodes'
import { applySharedStyles } from '../import/shared-styles'
import { resolveFigInstances } from '../instances/resolve-fig-instances'
import { withColorVariables } from './color-variables'
import { DEFAULT_PAGE_NAME, importFigPages } from './import-pages'
import {
  bindFigVariables,
  importFigVariableCollections,
  importFigVariables,
} from './import-variables'
import { setLazyFigImportContext } from './lazy-context'
import { populateLazyFigPages } from './populate-lazy-pages'

export interface FigParseOptions {
  /** The pages whose instances are filled: "first-page", "none", or all for any other value. */
  populate?: string
}

export function importFigDocument(
  nodeChanges: readonly NodeChange[],
  blobs: Blobs = [],
  images: ReadonlyMap<string, Uint8Array> = new Map(),
  options: FigParseOptions = {},
): SceneGraph {
  const graph = new SceneGraph()
  graph.documentColorSpace = figDocumentColorSpace(nodeChanges)
  graph.images = new Map(images)
  // Drops the pages a new graph starts with, so that only imported ones remain.
  for (const page of graph.getPages(true)) graph.deleteNode(page.id)

  const run: FigImport = {
    ...buildChangeMaps(nodeChanges),
    graph,
    blobs,
    guidToNodeId: new Map(),
    visited: new Set(),
    // Variable sets do not become nodes; `importFigVariableCollections` reads them from the change
    // map.
    isSkipped: ({ type }) => type === 'VARIABLE_SET',
    adjust(fields) {
      if (fields.sharedStyleType) fields.internalOnly = true
    },
  }
  const assetKeyMap = buildAssetKeyMap(run.changeMap)
  // Has to precede the page import, which builds the nodes from these changes.
  for (const change of run.changeMap.values()) applySharedStyles(run.changeMap, change, assetKeyMap)

  // The order matters: pages give the node ids that bindings look up, collections come before the
  // variables placed in them, and variables before the bindings that name them. The color resolver
  // stays installed throughout, as filling instances can import paints too.
  withColorVariables(run.changeMap, assetKeyMap, () => {
    importFigPages(run)
    importFigVariableCollections(run)
    importFigVariables(run, assetKeyMap)
    bindFigVariables(run)
    remapInstanceComponentIds(run)
    applyVariantPropertyValues(graph)
    graph.preserveSourceMetadataDuring(() => populateInstances(run, options))
    recordOwnFields(graph)
  })
  // Covers a document without any canvas: the graph still gets one page.
  if (graph.getPages(true).length === 0) graph.addPage(DEFAULT_PAGE_NAME)
  return graph
}

function populateInstances(run: FigImport, { populate }: FigParseOptions): void {
  const { graph, changeMap, guidToNodeId, blobs } = run
  // No lazy context is stored in this case, so a later `populateLazyFigPages` returns false and
  // leaves the instances unfilled.
  if (populate === 'none') return
  if (populate !== 'first-page') {
    resolveFigInstances(graph, changeMap, guidToNodeId, blobs)
    return
  }
  const firstPageIds = graph
    .getPages()
    .slice(0, 1)
    .map(({ id }) => id)
  // Pages with components are filled at once as well. If the first page holds only frames and the
  // third holds components, the first and third are filled and the second waits.
  const populatedRootIds = new Set([...firstPageIds, ...pagesHoldingComponents(graph)])
  resolveFigInstances(graph, changeMap, guidToNodeId, blobs, [...populatedRootIds])
  // Passing every page is fine, because `populateLazyFigPages` skips those already populated.
  const populateAll = () => {
    const pageIds = graph.getPages().map(({ id }) => id)
    populateLazyFigPages(graph, pageIds)
  }
  // The context holds this very set, and `populateLazyFigPages` adds each page to it once filled.
  setLazyFigImportContext(graph, { changeMap, guidToNodeId, blobs, populatedRootIds, populateAll })
}

/**
 * Records how unfilled instances differ from their components: an edit of a component also reaches
 * those on pages that are not populated yet.
 */
function recordOwnFields(graph: SceneGraph): void {
  for (const node of graph.getAllNodes()) {
    if (node.type === 'INSTANCE' && node.childIds.length === 0) recordCopyEdits(graph, node, [])
  }
}

/**
 * Any profile other than Display P3, or none at all, counts as sRGB.
 */
export function figDocumentColorSpace(changes: readonly NodeChange[]): DocumentColorSpace {
  const document = changes.find(({ type }) => type === 'DOCUMENT')
  return document?.documentColorProfile === 'DISPLAY_P3' ? 'display-p3' : 'srgb'
}

/** A variant names its properties by id; only its set knows their names. */
export function applyVariantPropertyValues(graph: SceneGraph): void {
  for (const { id, type, parentId, variantPropSpecs } of graph.getAllNodes()) {
    if (type !== 'COMPONENT' || variantPropSpecs.length === 0) continue
    const set = graph.getNode(parentId ?? '')
    // A component with variant specs outside a set is left as it is, for lack of property names.
    if (set?.type !== 'COMPONENT_SET') continue
    graph.updateNode(id, {
      componentPropertyValues: nameVariantValues(
        variantPropSpecs,
        set.componentPropertyDefinitions,
      ),
    })
  }
}

/**
 * Walks all nodes, so a component nested deep in frames still marks its page. Components that
 * belong to no page are ignored.
 */
export function pagesHoldingComponents(graph: SceneGraph): Set<NodeId> {
  const pageIds = new Set<NodeId>()
  for (const { id, type } of graph.getAllNodes()) {
    if (type !== 'COMPONENT' && type !== 'COMPONENT_SET') continue
    const pageId = pageOf(graph, id)
    if (pageId) pageIds.add(pageId)
  }
  return pageIds
}
