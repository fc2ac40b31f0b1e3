import { hasArea } from '../../../document/geometry/bounds'
import { Matrix3 } from '../../../document/geometry/matrix3'
import { vectorNetworkBounds } from '../../../document/geometry/path-bounds'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import { copyPaints, copyStrokes, type FillPaint } from '../../../document/records/paint'
import type { BoundsRect } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import {
  mergeVectorNetworks,
  transformVectorNetwork,
  type VectorNetwork,
} from '../../../document/records/vector-network'
import { fillGeometryFromNetwork } from '../../paths/network-paths'
import type { SvgImportResult, SvgPath } from './parse-svg'

/** Content that is smaller than its image by no more than this counts as filling it. */
const CROP_TOLERANCE = 0.5

/** The frame's box in its parent, and the point of the SVG that lies at the frame's origin. */
interface SvgPlacement extends BoundsRect {
  offsetX: number
  offsetY: number
}

type Offsets = Pick<SvgPlacement, 'offsetX' | 'offsetY'>
type VectorFields = BoundsRect & Partial<SceneNode> & { vectorNetwork: VectorNetwork }

/** Creates a frame of the paths, merging neighbors that have only a fill; null when none has a point. */
export function createSvgFrame(
  graph: SceneGraph,
  parentId: NodeId,
  { width, height, paths }: SvgImportResult,
  { name = 'SVG', x = 0, y = 0 } = {},
): SceneNode | null {
  const frame = graph.createNode('FRAME', parentId, { name, x, y, width, height, fills: [] })
  try {
    for (const run of mergeableRuns(paths)) {
      const fields = run.paths.length > 1 ? mergedFields(run.paths) : pathFields(run.paths[0]!)
      addVector(graph, frame.id, run.firstIndex, fields)
    }
  } catch (error) {
    graph.deleteNode(frame.id)
    throw error
  }
  if (frame.childIds.length > 0) return frame
  graph.deleteNode(frame.id)
  return null
}

/** Adds one vector per path to the frame. */
export function addSvgVectorNodes(
  graph: SceneGraph,
  frameId: NodeId,
  { paths }: SvgImportResult,
  { offsetX, offsetY }: Offsets,
): void {
  paths.forEach((path, index) => {
    const fields = pathFields(path)
    addVector(graph, frameId, index, { ...fields, x: fields.x - offsetX, y: fields.y - offsetY })
  })
}

/** The box for a vectorized image node: cropped to `content`, unless the node is rotated. */
export function vectorizeContentBox(node: SceneNode, content: BoundsRect): SvgPlacement {
  const { x, y, width, height } = node
  const isSmaller =
    content.x > 0 ||
    content.y > 0 ||
    content.width < width - CROP_TOLERANCE ||
    content.height < height - CROP_TOLERANCE
  if (node.rotation !== 0 || !hasArea(content) || !isSmaller)
    return { x, y, width, height, offsetX: 0, offsetY: 0 }
  // A flipped node shows its content on the opposite side.
  const left = node.flipX ? width - content.x - content.width : content.x
  const top = node.flipY ? height - content.y - content.height : content.y
  return { ...content, x: x + left, y: y + top, offsetX: content.x, offsetY: content.y }
}

function addVector(graph: SceneGraph, frameId: NodeId, index: number, fields: VectorFields): void {
  if (fields.vectorNetwork.vertices.length === 0) return
  graph.createNode('VECTOR', frameId, { name: `path ${index + 1}`, ...fields })
}

function isFillOnly({ fills, strokes, vectorNetwork }: SvgPath): boolean {
  return fills.length > 0 && strokes.length === 0 && vectorNetwork.regions.length > 0
}

/** Consecutive fill-only paths share a run; every other path is alone in its run. */
function mergeableRuns(paths: readonly SvgPath[]) {
  const runs: { firstIndex: number; paths: SvgPath[] }[] = []
  paths.forEach((path, index) => {
    const previous = paths[index - 1]
    if (previous && isFillOnly(previous) && isFillOnly(path)) runs.at(-1)?.paths.push(path)
    else runs.push({ firstIndex: index, paths: [path] })
  })
  return runs
}

/** The network's bounds as the node's box, and the network relative to that box. */
function boxedNetwork(network: VectorNetwork): VectorFields {
  const bounds = vectorNetworkBounds(network)
  const vectorNetwork = transformVectorNetwork(Matrix3.translated(-bounds.x, -bounds.y), network)
  return { ...bounds, vectorNetwork }
}

function pathFields({ vectorNetwork, fills, strokes }: SvgPath): VectorFields {
  return { ...boxedNetwork(vectorNetwork), fills: copyPaints(fills), strokes: copyStrokes(strokes) }
}

/** Each region keeps the fills of its path. */
function mergedFields(paths: readonly SvgPath[]): VectorFields {
  const merged = boxedNetwork(mergeVectorNetworks(paths.map((path) => path.vectorNetwork)))
  const fillsOf = (path: SvgPath) =>
    remapGradients(path.fills, vectorNetworkBounds(path.vectorNetwork), merged)
  const regionSeeds = paths.flatMap((path) =>
    path.vectorNetwork.regions.map(({ windingRule }) => ({
      windingRule,
      commandsBlob: new Uint8Array(),
      fills: fillsOf(path),
    })),
  )
  return {
    ...merged,
    fillGeometry: fillGeometryFromNetwork(merged.vectorNetwork, regionSeeds),
    fills: fillsOf(paths[0]!),
    strokes: [],
  }
}

/** Copies of the fills whose gradients stay in place when the box changes. */
function remapGradients(
  fills: readonly FillPaint[],
  from: BoundsRect,
  to: BoundsRect,
): FillPaint[] {
  const copies = copyPaints(fills)
  if (!hasArea(from) || !hasArea(to)) return copies
  const sx = from.width / to.width
  const sy = from.height / to.height
  for (const copy of copies) {
    if (!copy.gradientTransform) continue
    const { m00, m01, m02, m10, m11, m12 } = copy.gradientTransform
    copy.gradientTransform = {
      m00: m00 * sx,
      m01: m01 * sx,
      m02: (from.x - to.x) / to.width + m02 * sx,
      m10: m10 * sy,
      m11: m11 * sy,
      m12: (from.y - to.y) / to.height + m12 * sy,
    }
  }
  return copies
}
