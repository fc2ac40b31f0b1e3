/*
 * Applies a partial set of changes to a node in place and announces the result. Both updates look
 * the node up, return quietly when it is unknown, extend the requested changes with fields that
 * these make stale, clear the affected caches, assign, and emit the extended changes. The full
 * update also detaches shared styles, records which fields were edited, moves the node in the
 * instance index and prunes paint bindings. The preview does none of that and stays silent when
 * nothing differs.
 */
import { dropStaleOkhcl } from '../color/okhcl-data'
import { dropStaleOutlines } from '../geometry/stale-outlines'
import type { NodeId } from '../records/node-id'
import { definedEntries, keysOf, omitKeys } from '../records/plain-data'
import type { NodeChanges, NodeFields, SceneNode } from '../records/scene-node'
import { normalizeVectorNetwork } from '../records/vector-network'
import {
  type FieldSet,
  GLYPH_AFFECTING_KEYS,
  LAYOUT_AFFECTING_KEYS,
  PREVIEW_LAYOUT_KEYS,
  TEXT_PICTURE_KEYS,
  TEXT_STYLE_KEYS,
  touchesAny,
} from './field-sets'
import type { GraphCore } from './graph-core'
import { indexInstance, unindexInstance } from './instance-index'

/**
 * Pairs each style link with the fields that its style governs. Editing one of those fields by
 * hand is what breaks the link.
 */
const STYLE_LINKS = [
  { link: 'fillStyleId', fields: new Set(['fills'] as const) },
  { link: 'strokeStyleId', fields: new Set(['strokes'] as const) },
  { link: 'effectStyleId', fields: new Set(['effects'] as const) },
  { link: 'gridStyleId', fields: new Set(['layoutGrids'] as const) },
  { link: 'textStyleId', fields: TEXT_STYLE_KEYS },
] as const

/** A whole record may be passed as the changes, but only the tree edits change the structure. */
function assignableChanges(changes: Partial<SceneNode>): NodeChanges {
  const { id: _id, parentId: _parentId, childIds: _childIds, ...fields } = changes
  return definedEntries(fields)
}

/** The node's shared style ids. Including them in an update keeps those styles attached. */
export function styleLinksOf(node: SceneNode): NodeChanges {
  return Object.fromEntries(
    STYLE_LINKS.flatMap(({ link }) => (node[link] ? [[link, node[link]]] : [])),
  )
}

/** Extends the changes to detach the node from each shared style whose fields they edit. */
function dropSharedStyleIds(node: NodeFields, changes: NodeChanges): NodeChanges {
  let result = changes
  for (const { link, fields } of STYLE_LINKS) {
    // A link named in the changes wins, even when it is null. On a node with a `fillStyleId`,
    // changes of `{ fills }` gain `fillStyleId: null`, while `{ fills, fillStyleId }` pass through
    // as they are.
    if (node[link] && !(link in changes) && touchesAny(changes, fields))
      result = { ...result, [link]: null }
  }
  return result
}

/** Extends the changes with the style links, stored outlines and colors that they invalidate. */
export function withInvalidatedFields(node: NodeFields, changes: NodeChanges): NodeChanges {
  // The steps run from the inside out, so the outline and color steps also see the links that were
  // just set to null.
  return dropStaleOkhcl(node, dropStaleOutlines(node, dropSharedStyleIds(node, changes)))
}

/** Invalidates the cached data that the changes make stale. Call it before assigning them. */
export function invalidateNodeCaches(
  graph: GraphCore,
  node: SceneNode,
  changes: NodeChanges,
  layoutKeys: FieldSet = LAYOUT_AFFECTING_KEYS,
): void {
  if (touchesAny(changes, layoutKeys)) graph.clearAbsPosCache()
  if (node.type !== 'TEXT') return
  // Clearing before the assignment lets a picture or glyphs supplied in the same changes survive,
  // as they are written over the null.
  if (touchesAny(changes, TEXT_PICTURE_KEYS)) node.textPicture = null
  if (touchesAny(changes, GLYPH_AFFECTING_KEYS)) node.figmaDerivedTextGlyphs = null
}

function recordEditedFields({ source }: SceneNode, changes: NodeChanges): void {
  for (const field of keysOf(changes)) {
    if (!source.editedFields.includes(field)) source.editedFields.push(field)
  }
}

function assignChanges(node: SceneNode, changes: NodeChanges): void {
  // The normalized network goes back into `changes`, so the node and the event emitted afterwards
  // carry the same one.
  if (changes.vectorNetwork) changes.vectorNetwork = normalizeVectorNetwork(changes.vectorNetwork)
  Object.assign(node, changes)
}

/** Removes the bindings of the list as a whole and of entries that it no longer has. */
function pruneListBindings(node: SceneNode, list: 'fills' | 'strokes', changes: NodeChanges): void {
  // Must run after the assignment, since it looks at the new list. With two fills left,
  // "fills/2/color" points at nothing and goes, while "fills/0/color" stays. A bare "fills" has no
  // index, parses to NaN and so goes as well.
  const staleKeys = Object.keys(node.boundVariables).filter((key) => {
    const [name, segment = ''] = key.split('/')
    return name === list && node[list][Number.parseInt(segment, 10)] === undefined
  })
  if (staleKeys.length === 0) return
  node.boundVariables = omitKeys(node.boundVariables, staleKeys)
  changes.boundVariables = { ...node.boundVariables }
}

export function updateNode(graph: GraphCore, id: NodeId, requested: NodeChanges): void {
  const node = graph.getNode(id)
  if (!node) return
  const changes = withInvalidatedFields(node, assignableChanges(requested))
  // Emitted before anything is assigned, so listeners can still read the old values from the node.
  if (graph.isApplyingLayout) graph.emitter.emit('node:derivedWillUpdate', node, keysOf(changes))
  invalidateNodeCaches(graph, node, changes)
  const { type = node.type, componentId = node.componentId } = changes
  const isIndexStale = type !== node.type || componentId !== node.componentId
  // The index entry has to be removed while the node still has its old type and `componentId`, and
  // added again once it has the new ones.
  if (isIndexStale) unindexInstance(graph, node)
  if (graph.sourceMetadataPreservationDepth === 0) recordEditedFields(node, changes)
  assignChanges(node, changes)
  if (isIndexStale) indexInstance(graph, node)
  if (changes.fills) pruneListBindings(node, 'fills', changes)
  if (changes.strokes) pruneListBindings(node, 'strokes', changes)
  graph.emitter.emit('node:updated', id, changes)
}

export function updateNodePreview(graph: GraphCore, id: NodeId, requested: NodeChanges): void {
  const node = graph.getNode(id)
  if (!node) return
  const changes = dropStaleOutlines(node, assignableChanges(requested))
  // Compares by identity, so a new array with equal contents still counts as a change. Empty
  // changes also end here, without an event.
  if (keysOf(changes).every((field) => changes[field] === node[field])) return
  invalidateNodeCaches(graph, node, changes, PREVIEW_LAYOUT_KEYS)
  graph.positionPreviewVersion++
  assignChanges(node, changes)
  graph.emitter.emit('node:previewUpdated', id, changes)
}
