/*
 * Turns clipboard HTML into nodes of the current document. The engine's format is tried first and
 * Figma's second, and each is wrapped in a `PasteContent` whose `create` builds the nodes.
 * `insertNodes` then does the shared work without waiting: it chooses the parent, creates and
 * positions the nodes, and records one undo step. Fonts, and images for Figma's format, are loaded
 * after that. `context.lastPaste` carries the ids of earlier copies from one paste to the next, so
 * that repeated pastes lie side by side instead of nesting.
 */
import { absoluteBoundsOfNodes, rectCenter } from '../../../document/geometry/bounds'
import { releaseFromInstance } from '../../../document/graph/release-copies'
import { existingNodes, outermostNodes } from '../../../document/graph/traversal'
import { remapOverrideKeys } from '../../../document/records/component-fields'
import type { NodeId } from '../../../document/records/node-id'
import type { PagePoint } from '../../../document/records/point'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import {
  type ClipboardPayload,
  decodeClipboardHtml,
} from '../../../interchange/clipboard/clipboard-html'
import type { ClipboardNode } from '../../../interchange/clipboard/clipboard-node'
import type { EditorCommandContext } from '../../command-context'
import { scheduleComponentSync } from '../../component-sync'
import { finishEdits } from '../history/finish-edits'
import { commitReplacement } from '../history/replacement-entry'
import { viewportCenter } from '../navigation/viewport'
import { recordDeletedEntries } from '../structure/delete'
import { loadFontsForNodes } from '../text/load-fonts'
import { addImages, fetchMissingImages } from './images'
import { bringIntoParent, centerNodesAt, pasteTargetId, pointInTarget } from './paste-target'

const PASTE_OFFSET = 20

/**
 * What `insertNodes` needs to know about a copy, whichever format it came from.
 */
interface PasteContent {
  /** The same for every paste of one copy. */
  copyKey: string
  /** The nodes that were copied, if they are in this document. */
  originalIds: readonly NodeId[]
  /** Where the nodes are centered if the caller names no point. */
  defaultCenter?: PagePoint
  /** Returns the new top-level nodes. */
  create(parentId: NodeId): NodeId[]
}

interface PasteOptions {
  /** Deletes the selected nodes that are not locked, and puts the new nodes in their place. */
  replaceSelection?: boolean
}

/**
 * Pastes the engine's clipboard format, else Figma's. Resolves when the new text's fonts are
 * loaded.
 */
export async function pasteFromHTML(
  context: EditorCommandContext,
  html: string,
  point?: PagePoint | null,
  options: PasteOptions = {},
): Promise<void> {
  const payload = decodeClipboardHtml(html)
  if (!payload) return pasteFigmaHtml(context, html, point, options)
  const { documentId, nodes } = payload
  const nodeIds = nodes.flatMap(({ id }) => id ?? [])
  // No default center is given, so without a point the nodes keep their copied coordinates plus
  // the offset.
  const content: PasteContent = {
    copyKey: [documentId, ...nodeIds].join(),
    originalIds: documentId === context.graph.documentId ? nodeIds : [],
    create: (parentId) => createPayloadNodes(context, parentId, payload),
  }
  const ids = insertNodes(context, content, point, options)
  if (ids.length > 0) await loadFontsForNodes(context, ids)
}

async function pasteFigmaHtml(
  context: EditorCommandContext,
  html: string,
  point: PagePoint | null | undefined,
  options: PasteOptions,
): Promise<void> {
  // The Figma code is loaded on demand, and the part that builds nodes only once the HTML has
  // proved to be in that format. Other HTML returns without touching the document.
  const { readFigmaClipboardHtml } = await import(
    '../../../interchange/fig/clipboard/clipboard-html'
  )
  const content = await readFigmaClipboardHtml(html)
  if (!content) return
  const { nodeChangesToScene } = await import('../../../interchange/fig/clipboard/paste-changes')
  const { nodes, blobs, meta } = content
  const source: PasteContent = {
    copyKey: `${meta.fileKey}:${meta.pasteID}`,
    originalIds: [],
    defaultCenter: viewportCenter(context),
    // The position given here is provisional: this format has a default center, so `insertNodes`
    // moves the nodes in any case.
    create: (parentId) => nodeChangesToScene(nodes, context.graph, parentId, 0, 0, blobs),
  }
  const ids = insertNodes(context, source, point, options)
  if (ids.length === 0) return
  // The nodes are already inserted and can be undone while images and fonts load side by side.
  await Promise.all([
    fetchMissingImages(context, meta.fileKey, ids),
    loadFontsForNodes(context, ids),
  ])
  context.requestRender()
}

function topLevelUnlockedSelection({ graph, state }: EditorCommandContext): SceneNode[] {
  // Locked nodes are removed before nesting is resolved, so an unlocked node still counts when its
  // locked ancestor is selected too.
  const unlocked = existingNodes(graph, state.selectedIds).filter(({ locked }) => !locked)
  return outermostNodes(graph, unlocked)
}

/** Creates, places and selects the nodes, as one undo step. */
function insertNodes(
  context: EditorCommandContext,
  { copyKey, originalIds, defaultCenter, create }: PasteContent,
  point: PagePoint | null | undefined,
  { replaceSelection }: PasteOptions,
): NodeId[] {
  finishEdits(context)
  const { graph } = context
  const oldNodes = replaceSelection ? topLevelUnlockedSelection(context) : []
  // This records the old nodes but leaves them in the graph, where their bounds and indexes are
  // still needed below.
  const replaced = recordDeletedEntries(graph, oldNodes)
  // There is no slot if nothing was selected or all of it was locked; the call then acts as a
  // plain paste.
  const [slot] = replaced
  // After a paste the new node is selected. Knowing it as a copy makes the next paste go beside
  // it, even if it is a container.
  const earlierIds = context.lastPaste?.copyKey === copyKey ? context.lastPaste.copyIds : []
  const copies = new Set([...originalIds, ...earlierIds])
  const parentId = slot?.parentId ?? pasteTargetId(context, point, copies)
  const addedIds = create(parentId)
  // If nothing was created, the nodes to be replaced stay and the last paste is not forgotten.
  if (addedIds.length === 0) return []
  context.lastPaste = { copyKey, copyIds: new Set([...copies, ...addedIds]) }

  // A slot takes precedence over the caller's point. All three centers are in page coordinates and
  // are converted to the parent's below.
  const center = slot
    ? rectCenter(absoluteBoundsOfNodes(oldNodes, (id) => graph.getBoxOrigin(id)))
    : (point ?? defaultCenter)
  if (center) centerNodesAt(graph, addedIds, pointInTarget(graph, parentId, center))
  if (slot) {
    // The index counts the old nodes, which are still present. Adding the offset keeps several new
    // nodes in their copied order.
    for (const [offset, id] of addedIds.entries())
      graph.reorderChild(id, parentId, slot.index + offset)
  } else if (!point) {
    // A point was chosen by the caller and is kept even outside the parent; any other position may
    // have to be corrected.
    bringIntoParent(graph, parentId, addedIds)
  }
  const label = slot ? 'Paste to replace' : 'Paste'
  commitReplacement(context, { label, addedIds, replaced, layoutId: context.state.currentPageId })
  return addedIds
}

function createPayloadNodes(
  context: EditorCommandContext,
  parentId: NodeId,
  { nodes, images, documentId }: ClipboardPayload,
): NodeId[] {
  const { graph } = context
  if (nodes.length > 0) addImages(graph, images)
  const isForeign = documentId !== graph.documentId
  const created: SceneNode[] = []
  const newIds = new Map<NodeId, NodeId>()

  function create(record: ClipboardNode, targetId: NodeId): NodeId {
    const { id, type, fields, shownPaints, children } = record
    // An instance from another document has no component here, so it becomes a plain frame with
    // the same children.
    const foreignType = type === 'INSTANCE' ? 'FRAME' : type
    // The shown paints replace the stored ones, so that colors from variables survive the removal
    // of the bindings.
    const node = isForeign
      ? graph.createNode(foreignType, targetId, withoutLinks({ ...fields, ...shownPaints }))
      : graph.createNode(type, targetId, fields)
    created.push(node)
    if (id !== undefined) newIds.set(id, node.id)
    for (const child of children) create(child, node.id)
    return node.id
  }

  const ids = nodes.map((node) => {
    // A missing coordinate counts as 0, so it becomes 20. Children are not offset, as they move
    // with their parent.
    const { x = 0, y = 0 } = node.fields
    const fields = { ...node.fields, x: x + PASTE_OFFSET, y: y + PASTE_OFFSET }
    return create({ ...node, fields }, parentId)
  })
  // Override keys can refer to nodes anywhere in the pasted trees, so this waits until every new
  // id is known.
  for (const node of created) node.overrides = remapOverrideKeys(node.overrides, newIds)
  // Only the top nodes can have left an enclosing instance behind; the others came with their
  // parents.
  for (const node of existingNodes(graph, ids)) releaseFromInstance(graph, node, {})
  // The components may have changed since the copy.
  for (const { id } of created) scheduleComponentSync(context, id)
  return ids
}

/**
 * The fields of a node from another document, whose component, variable and style ids may name
 * anything in this one.
 */
function withoutLinks(fields: NodeChanges): NodeChanges {
  // The spread comes first so that the empty values below win over the copied links.
  return {
    ...fields,
    componentId: null,
    overrides: {},
    componentPropertyAssignments: {},
    boundVariables: {},
    variableModes: {},
    fillStyleId: null,
    strokeStyleId: null,
    textStyleId: null,
    effectStyleId: null,
    gridStyleId: null,
  }
}
