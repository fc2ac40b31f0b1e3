import { resizeGeometry } from '../../document/geometry/resize-geometry'
import { limitedSize } from '../../document/geometry/size-limits'
import { takesSpace } from '../../document/graph/flow-children'
import type { SceneGraph } from '../../document/graph/scene-graph'
import { keysOf, omitKeys } from '../../document/records/plain-data'
import type { BoundsRect, Size } from '../../document/records/point'
import type { NodeChanges, SceneNode } from '../../document/records/scene-node'
import { isScalable } from '../../document/records/vector-network'
import { flexRootItem } from './flex-items'
import {
  crossDimension,
  DIMENSIONS,
  type Dimension,
  isSameLength,
  resolveLayoutDirection,
  sizingAlong,
} from './flow'
import { gridRootItem, hasRowTracks } from './grid-items'
import {
  derivedLength,
  hugsImportedStretchChild,
  isImported,
  isImportedInstance,
  keepsDerivedHugSize,
} from './imported-geometry'
import { type ComputedBox, computeBoxes } from './layout-library'

const MIN_ROTATION = 0.001
const MIN_OUTLINE_LENGTH = 0.01

/** Lays out one auto layout frame, together with the flex frames nested in its flow. */
export function runLayoutPass(graph: SceneGraph, frame: SceneNode): void {
  const rootItem = frame.layoutMode === 'GRID' ? gridRootItem : flexRootItem
  const computed = computeBoxes(rootItem(graph, frame, resolveLayoutDirection(graph, frame)))
  writeFrame(graph, frame, computed)
}

function writeFrame(graph: SceneGraph, frame: SceneNode, computed: ComputedBox): void {
  const children = graph.getChildren(frame.id)
  writeChangedValues(graph, frame, frameLengths(frame, children, computed))
  let flowIndex = 0
  for (const child of children) {
    const box = takesSpace(child) ? computed.children[flowIndex++] : undefined
    if (box) writeChangedValues(graph, child, childBox(child, frame, box))
    if (child.layoutMode === 'NONE' || !child.visible || isImportedInstance(child)) continue
    if (keepsDerivedHugSize(child)) runLayoutPass(graph, child)
    else if (box) writeNestedFrame(graph, child, frame, box)
  }
}

function writeNestedFrame(
  graph: SceneGraph,
  frame: SceneNode,
  parent: SceneNode,
  computed: ComputedBox,
): void {
  if (frame.layoutMode === 'GRID') runLayoutPass(graph, frame)
  // A frame in a grid keeps the size that the grid gave it, whatever its sizing mode.
  else if (parent.layoutMode === 'GRID')
    runLayoutPass(graph, { ...frame, primaryAxisSizing: 'FIXED', counterAxisSizing: 'FIXED' })
  else writeFrame(graph, frame, computed)
}

/** The lengths that follow the frame's content and, except in a grid, its size limits. */
function frameLengths(
  frame: SceneNode,
  children: readonly SceneNode[],
  computed: Size,
): Partial<Size> {
  if (frame.layoutMode === 'GRID') return hasRowTracks(frame) ? {} : { height: computed.height }
  const lengths = limitedSize(frame, frame)
  for (const dimension of DIMENSIONS) {
    if (sizingAlong(frame, dimension) !== 'HUG') continue
    if (dimension === crossDimension(frame) && hugsImportedStretchChild(frame, children)) continue
    lengths[dimension] = derivedLength(frame, dimension) ?? computed[dimension]
  }
  return lengths
}

function childBox(child: SceneNode, parent: SceneNode, computed: BoundsRect): Partial<BoundsRect> {
  const imported = isImported(child)
  if (imported && child.type === 'FRAME' && isImported(parent)) return {}
  const width = childLength(child, 'width', computed.width)
  const height = childLength(child, 'height', computed.height)
  if (imported && Math.abs(child.rotation) > MIN_ROTATION) return { width, height }
  const derived = child.type === 'INSTANCE' ? null : child.figmaDerivedLayout
  return { x: derived?.x ?? computed.x, y: derived?.y ?? computed.y, width, height }
}

function childLength(child: SceneNode, dimension: Dimension, computed: number): number {
  const derived = derivedLength(child, dimension)
  if (child.type !== 'TEXT' || !isImported(child)) return derived ?? computed
  // Once a filling text has followed its parent, it differs from the file without being resized.
  const followsParent = child.layoutGrow > 0 && child.source.editedFields.includes('width')
  const wasResized =
    !followsParent && derived !== undefined && !isSameLength(derived, child[dimension])
  return wasResized || computed <= 0 ? child[dimension] : computed
}

/** The library computes in 32 bits: writing 60.099998 over 60.1 would make fixed sizes drift. */
function writeChangedValues(graph: SceneGraph, node: SceneNode, box: Partial<BoundsRect>): void {
  let changes: Partial<BoundsRect> | undefined
  for (const field of keysOf(box)) {
    const value = box[field]!
    if (isSameLength(value, node[field]) || value === Math.fround(node[field])) continue
    changes ??= {}
    changes[field] = value
  }
  if (changes) graph.updateNode(node.id, { ...scaledOutlines(node, changes), ...changes })
}

/** The node's outlines, fitted to its new box. */
function scaledOutlines(node: SceneNode, changes: Partial<BoundsRect>): NodeChanges {
  const { vectorNetwork, fillGeometry, strokeGeometry } = node
  if (!vectorNetwork && fillGeometry.length === 0 && strokeGeometry.length === 0) return {}
  // An outline that was scaled to nothing couldn't grow again.
  const outlineBox = ({ x, y, width, height }: BoundsRect) => ({
    x,
    y,
    width: Math.max(width, MIN_OUTLINE_LENGTH),
    height: Math.max(height, MIN_OUTLINE_LENGTH),
  })
  const resized = resizeGeometry(
    node.type,
    { ...node, ...outlineBox(node) },
    outlineBox({ ...node, ...changes }),
  )
  const outlines = omitKeys(resized, ['x', 'y', 'width', 'height'])
  // The strokes of a straight path have a thickness where its box had no length to scale them by.
  const wasFlat = DIMENSIONS.some((dimension) => !isScalable(node[dimension]) && changes[dimension])
  return vectorNetwork && wasFlat ? { ...outlines, strokeGeometry: [] } : outlines
}
