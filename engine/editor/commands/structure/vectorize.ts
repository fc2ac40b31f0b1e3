/*
 * Swaps a node for a frame that holds vector nodes made from an SVG import. The conditions are
 * checked first, then the old node is recorded, the frame is created in its place and filled, and
 * both halves are committed as one undo entry. The frame copies a fixed list of fields from the
 * node, while its box comes from the content bounds of the SVG.
 */
import { parentOf } from '../../../document/geometry/node-transform'
import type { NodeId } from '../../../document/records/node-id'
import { pickKeys } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import { cornerRadii } from '../../../render/paths/corners'
import type { SvgImportResult } from '../../../render/svg/import/parse-svg'
import { addSvgVectorNodes, vectorizeContentBox } from '../../../render/svg/import/svg-nodes'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { commitReplacement } from '../history/replacement-entry'
import { recordDeletedEntries } from './delete'

/**
 * The fills are left out because the paths replace what they showed. `satisfies` rejects a name
 * that is no field of `SceneNode`, yet keeps the literal names for `pickKeys`.
 */
const INHERITED_FIELDS = [
  'name',
  'rotation',
  'flipX',
  'flipY',
  'opacity',
  'visible',
  'locked',
  'blendMode',
  'effects',
  'strokes',
  'strokeStyleId',
  'strokeCap',
  'strokeJoin',
  'strokeMiterLimit',
  'dashPattern',
  'cornerRadius',
  'topLeftRadius',
  'topRightRadius',
  'bottomRightRadius',
  'bottomLeftRadius',
  'independentCorners',
  'cornerSmoothing',
  'horizontalConstraint',
  'verticalConstraint',
  'layoutPositioning',
  'layoutGrow',
  'layoutAlignSelf',
  'minWidth',
  'maxWidth',
  'minHeight',
  'maxHeight',
  'isMask',
  'maskType',
  'maskIsOutline',
] as const satisfies readonly (keyof SceneNode)[]

/**
 * Replaces an image node with a frame of its traced paths, given in the node's own units. Returns
 * the frame's id, or null when it changed nothing.
 */
export function replaceNodeWithVectorFrame(
  context: EditorCommandContext,
  nodeId: NodeId,
  svg: SvgImportResult,
): NodeId | null {
  finishEdits(context)
  const { graph } = context
  const node = graph.getNode(nodeId)
  const parent = node && parentOf(node, graph)
  // A list of paths may still hold no vertices at all, which would leave a frame with nothing to
  // draw.
  const hasVertices = svg.paths.some(({ vectorNetwork }) => vectorNetwork.vertices.length > 0)
  if (!node || !parent || !hasVertices) return null

  // The offsets are split off because they belong to the vectors and not to the frame: when the
  // frame is cropped, its paths have to shift by as much to stay in place.
  const { offsetX, offsetY, ...box } = vectorizeContentBox(node, svg.contentBounds)
  const replaced = recordDeletedEntries(graph, [node])
  const { id } = graph.createNode('FRAME', parent.id, {
    ...vectorFrameFields(node),
    ...box,
    fills: [],
  })
  graph.reorderChild(id, parent.id, parent.childIds.indexOf(nodeId))
  addSvgVectorNodes(graph, id, svg, { offsetX, offsetY })
  commitReplacement(context, {
    label: 'Vectorize image',
    addedIds: [id],
    replaced,
    layoutId: parent.id,
  })
  context.requestRender()
  return id
}

/**
 * The clone keeps the frame from sharing nested values, such as effects and strokes, with the node
 * that undo brings back.
 */
function vectorFrameFields(node: SceneNode): Partial<SceneNode> {
  return {
    ...structuredClone(pickKeys(node, INHERITED_FIELDS)),
    // Rounded corners cropped the image, so they must crop the paths too.
    clipsContent: node.clipsContent || cornerRadii(node).some((radius) => radius > 0),
  }
}
