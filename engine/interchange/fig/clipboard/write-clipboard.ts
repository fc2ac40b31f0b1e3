/*
 * Writes the selected nodes as clipboard HTML that holds an encoded message of node changes and
 * its compressed schema. The selection goes on a visible page; main components that its instances
 * need but that were not selected go on a hidden internal page. The changes are built and the text
 * nodes copied before the first wait, and afterwards the text changes are completed in place. That
 * last step pairs changes and text copies by index, so both must list components before roots and
 * keep the same order within each.
 */
import { deflateSync } from 'fflate'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { descendantsOf, existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { randomPasteId } from '../../../document/records/random-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { styleNameForWeight } from '../../../document/text/font-style-name'
import { glyphOutlineRuns } from '../../../fonts/parsed-face'
import { deriveGlyphLayout } from '../../../render/text/paragraph/glyph-layout'
import { writeFigKiwiContainer } from '../../kiwi/container'
import { getFigCodec } from '../../kiwi/fig-codec'
import { encodeFigSchemaBinary } from '../../kiwi/fig-schema'
import { type GUID, guidToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { canvasNodeChange, documentNodeChange } from '../export/document-changes'
import { createFigExportContext, type FigExportContext } from '../export/export-context'
import { exportedChildrenOf, sceneNodeToKiwi } from '../export/export-node'
import { fractionalPosition, siblingPositions } from '../export/positions'
import { buildDerivedTextData, buildExportDerivedTextData } from '../export/text/derived-text-data'
import { computeFontDigests } from '../export/text/font-names'
import { resolveMainComponent } from '../values/main-component'
import { nonEmpty } from '../values/non-empty'
import { formatClipboardHtml } from './clipboard-html'

const FILE_KEY = 'tessaline'
/**
 * The GUIDs of the document and its two pages are fixed. They are passed to the export context as
 * already assigned, to keep them apart from those of exported nodes.
 */
const DOCUMENT_GUID: GUID = { sessionID: 0, localID: 0 }
const PAGE_GUID: GUID = { sessionID: 0, localID: 1 }
const INTERNAL_PAGE_GUID: GUID = { sessionID: 0, localID: 2 }
/**
 * Imported glyph positions hold only for the box and alignment they were laid out in, so an edit
 * to one of these fields counts as a reflow.
 */
const REFLOWING_FIELDS = new Set(['width', 'height', 'textAlignHorizontal', 'textAlignVertical'])

/** `nodes` are the selected top-level nodes. */
export async function writeFigmaClipboardHtml(
  nodes: readonly SceneNode[],
  graph: SceneGraph,
): Promise<string> {
  const codec = getFigCodec()
  const context = createFigExportContext(graph, {
    assignedGuidValues: new Set([DOCUMENT_GUID, PAGE_GUID, INTERNAL_PAGE_GUID].map(guidToString)),
  })
  // The graph must be read before the first `await`: a cut deletes the nodes right after this call.
  const components = findMissingComponents(graph, nodes)
  // Components are exported first, so that their nodes get the GUIDs that overrides refer to.
  const componentChanges = exportRoots(context, components, INTERNAL_PAGE_GUID)
  const roots = inKeyOrder(graph, nodes)
  const nodeChanges = exportRoots(context, roots, PAGE_GUID)
  // Components come before roots here because the changes passed below are joined in that order.
  const textNodes = [...components, ...roots].flatMap((node) => exportedTexts(graph, node))
  await completeTexts(context, [...componentChanges, ...nodeChanges], textNodes)

  // The internalOnly flag is what findInternalFigCanvases looks for when pasting. The page is
  // added to the message only if there are components to put on it.
  const internalPage = canvasNodeChange(
    INTERNAL_PAGE_GUID,
    DOCUMENT_GUID,
    fractionalPosition(1),
    'Internal Only Canvas',
    { internalOnly: true, visible: false },
  )
  // The same id goes into the message and into the HTML metadata, as does the file key.
  const pasteID = randomPasteId()
  const message = codec.encodeMessage({
    type: 'NODE_CHANGES',
    sessionID: 0,
    ackID: 0,
    pasteID,
    pasteFileKey: FILE_KEY,
    nodeChanges: [
      documentNodeChange(DOCUMENT_GUID, graph.documentColorSpace),
      canvasNodeChange(PAGE_GUID, DOCUMENT_GUID, fractionalPosition(0), 'Page 1'),
      ...nodeChanges,
      ...(components.length > 0 ? [internalPage, ...componentChanges] : []),
    ],
    blobs: nonEmpty(context.blobs.map((bytes) => ({ bytes }))),
  })
  const container = writeFigKiwiContainer(deflateSync(encodeFigSchemaBinary()), message)
  return formatClipboardHtml({ fileKey: FILE_KEY, pasteID, dataType: 'scene' }, container)
}

function exportRoots(
  context: FigExportContext,
  roots: readonly SceneNode[],
  guid: GUID,
): NodeChange[] {
  // Positions are computed for all roots together, and each root takes the one at its own index.
  const positions = siblingPositions(roots)
  return roots.flatMap((node, index) =>
    sceneNodeToKiwi(context, node, { guid, position: positions[index]! }),
  )
}

/** Puts imported siblings in child order, to match their order keys. Others stay as selected. */
function inKeyOrder(graph: SceneGraph, nodes: readonly SceneNode[]): readonly SceneNode[] {
  const selected = new Set(nodes)
  // Only children of the first node's parent are found. If three nodes are selected and one has
  // another parent, this gives two, the lengths differ, and the selection order stays.
  const siblings = graph.getChildren(nodes[0]?.parentId ?? '').filter((node) => selected.has(node))
  const hasKeys = nodes.some(({ source }) => source.orderKey !== null)
  return hasKeys && siblings.length === nodes.length ? siblings : nodes
}

/** The main components that the nodes' instances need and that are not copied with them. */
function findMissingComponents(graph: SceneGraph, nodes: readonly SceneNode[]): SceneNode[] {
  // The nodes themselves count as well as their descendants, since a selected node may be an
  // instance or a needed component.
  const withDescendants = (node: SceneNode) => [node, ...descendantsOf(graph, node.id)]
  const copied = new Set(nodes.flatMap(withDescendants))
  const missingIds = new Set<NodeId>()
  const pending = [...copied]
  // The array grows while it is iterated, so instances inside a component that was just found are
  // examined too, and chains of components are followed to the end.
  for (const node of pending) {
    const component =
      node.type === 'INSTANCE' && graph.getNode(resolveMainComponent(graph, node.id))
    if (!component || component.type === 'INSTANCE') continue
    // Skipping known components avoids duplicates and ends the loop when components refer to each
    // other in a circle.
    if (copied.has(component) || missingIds.has(component.id)) continue
    missingIds.add(component.id)
    pending.push(...withDescendants(component))
  }
  // A component inside another missing one is already exported with it, so only the outermost are
  // returned.
  return outermostNodes(graph, existingNodes(graph, missingIds))
}

/** Copies of the subtree's text nodes, in export order. */
function exportedTexts(graph: SceneGraph, node: SceneNode): SceneNode[] {
  const below = exportedChildrenOf(graph, node).flatMap((child) => exportedTexts(graph, child))
  // The shallow copy keeps the node's fields readable after a cut. A node precedes its children,
  // which must match the order of the exported changes.
  return node.type === 'TEXT' ? [{ ...node }, ...below] : below
}

/** Whether to write the imported glyphs. After a reflow they are kept only for a missing font. */
function keepsGlyphs(node: SceneNode): boolean {
  if (!node.figmaDerivedTextGlyphs?.length) return false
  const isReflowed = node.source.editedFields.some((field) => REFLOWING_FIELDS.has(field))
  const style = styleNameForWeight(node.fontWeight, node.italic)
  // If the width was edited and the font yields outlines, this is false and the glyphs are laid
  // out anew. If it yields none, the imported glyphs stay, as nothing could replace them.
  return !isReflowed || !glyphOutlineRuns(node.fontFamily, style, node.text, node.fontSize)
}

/** Fixes each text's size and adds its glyphs, so that it pastes as it looks here. */
async function completeTexts(
  context: FigExportContext,
  changes: readonly NodeChange[],
  nodes: readonly SceneNode[],
): Promise<void> {
  // The nth TEXT change belongs to the nth node. An extra or missing entry in either list would
  // give texts the glyphs of others.
  const textChanges = changes.filter(({ type }) => type === 'TEXT')
  // Computed once and shared by all texts.
  const digests = await computeFontDigests(context.graph)
  for (const [index, node] of nodes.entries()) {
    const change = textChanges[index]!
    // Without a shaped layout the glyphs are placed by their advances.
    const derivedTextData = keepsGlyphs(node)
      ? (change.derivedTextData ?? buildExportDerivedTextData(context, node, digests))
      : buildDerivedTextData(
          node,
          digests,
          await deriveGlyphLayout(node).catch(() => null),
          context,
        )
    // The change objects are modified in place, so the lists that the caller puts in the message
    // hold the results. A line height of 24 becomes 24 PIXELS, while null or 0 becomes 100
    // PERCENT.
    Object.assign(change, {
      textAutoResize: 'NONE',
      textUserLayoutVersion: 5,
      lineHeight: node.lineHeight
        ? { value: node.lineHeight, units: 'PIXELS' }
        : { value: 100, units: 'PERCENT' },
      derivedTextData,
    } satisfies NodeChange)
  }
}
