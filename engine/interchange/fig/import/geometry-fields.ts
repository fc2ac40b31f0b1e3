/*
 * Turns the geometry of a kiwi change into engine fields: the editable vector network, the fill
 * and stroke outlines, arc data and stroke settings. Large data lies in the message's blob list,
 * and the change refers to it by index. The network is decoded first because it also supplies
 * winding rules for the fill outlines and fallbacks for stroke cap and join. Missing or unusable
 * blobs cost only the part that needs them, and the rest of the node is still imported.
 */
import type { GeometryPath } from '../../../document/records/geometry-path'
import {
  copyPaints,
  DEFAULT_MITER_LIMIT,
  type FillPaint,
  type StrokeCap,
  type StrokeJoin,
} from '../../../document/records/paint'
import type { ArcData } from '../../../document/records/scene-node'
import {
  hasAllVertices,
  scaleVectorNetwork,
  type VectorNetwork,
} from '../../../document/records/vector-network'
import type { Blobs, NodeChange } from '../../kiwi/node-change'
import type { KiwiArcData, KiwiPath } from '../../kiwi/values'
import { keepEnum } from '../values/enums'
import { importPaints } from '../values/paints'
import { decodeVectorNetworkBlob } from '../values/vector-network-blob'

export function importGeometryFields(change: NodeChange, blobs: Blobs) {
  const vectorNetwork = importVectorNetwork(change, blobs)
  return {
    vectorNetwork,
    fillGeometry: importFillGeometry(change, blobs, vectorNetwork),
    strokeGeometry: importGeometryPaths(change.strokeGeometry, blobs),
    arcData: importArcData(change.arcData),
    strokeCap: importStrokeCap(change, vectorNetwork),
    strokeJoin: importStrokeJoin(change, vectorNetwork),
    dashPattern: change.dashPattern ?? [],
    borderTopWeight: change.borderTopWeight ?? 0,
    borderRightWeight: change.borderRightWeight ?? 0,
    borderBottomWeight: change.borderBottomWeight ?? 0,
    borderLeftWeight: change.borderLeftWeight ?? 0,
    independentStrokeWeights: change.borderStrokeWeightsIndependent ?? false,
    strokeMiterLimit: change.miterLimit ?? DEFAULT_MITER_LIMIT,
  }
}

export function importVectorNetwork(
  { vectorData, size }: NodeChange,
  blobs: Blobs,
): VectorNetwork | null {
  // Index -1 matches no blob, so a change without vector data and one with a dangling index both
  // end in null.
  const blob = blobs[vectorData?.vectorNetworkBlob ?? -1]
  if (!vectorData || !blob) return null
  let network: VectorNetwork
  try {
    network = decodeVectorNetworkBlob(blob, vectorData.styleOverrideTable)
  } catch {
    // A damaged blob loses only the network; the node still has its outlines.
    return null
  }
  // Segments refer to vertices by index. A network that names a missing vertex is dropped whole,
  // so later code can follow the indices.
  if (!hasAllVertices(network)) return null
  // Vertices are stored relative to `normalizedSize`. From 50 × 50 to a node of 100 × 200, the
  // point (10, 10) moves to (20, 40). Without both sizes, or with a node size that is not
  // positive, the network stays unscaled.
  const from = vectorData.normalizedSize
  if (!from || !size || size.x <= 0 || size.y <= 0) return network
  return scaleVectorNetwork(network, from.x, from.y, size.x, size.y) ?? network
}

export function importFillGeometry(
  change: NodeChange,
  blobs: Blobs,
  network: VectorNetwork | null,
): GeometryPath[] {
  const paths = importGeometryPaths(change.fillGeometry, blobs, importVectorStyleFills(change))
  return applyRegionWindingRules(paths, network)
}

export function importGeometryPaths(
  paths: readonly KiwiPath[] | undefined,
  blobs: Blobs,
  fillsByStyleId?: ReadonlyMap<number, FillPaint[]>,
): GeometryPath[] {
  return (paths ?? []).flatMap(({ windingRule, commandsBlob: index = -1, styleID }) => {
    const commandsBlob = blobs[index]
    // Skips a path whose blob is missing or empty, so the result can be shorter than the input.
    if (!commandsBlob?.length) return []
    const isEvenOdd = windingRule === 'ODD' || windingRule === 'EVENODD'
    const path: GeometryPath = { windingRule: isEvenOdd ? 'EVENODD' : 'NONZERO', commandsBlob }
    // Style id 0 means no override, just like an absent id; such a path gets no `fills` of its
    // own.
    const fills = styleID ? fillsByStyleId?.get(styleID) : undefined
    // Several paths can name the same style, so each gets its own copy of the paints.
    if (fills?.length) path.fills = copyPaints(fills)
    return [path]
  })
}

export function importVectorStyleFills({ vectorData, size }: NodeChange): Map<number, FillPaint[]> {
  const fills = new Map<number, FillPaint[]>()
  for (const { styleID, fillPaints } of vectorData?.styleOverrideTable ?? []) {
    // Entries without paints are ignored, so paths with their style id fall back to having no
    // `fills`. If an id is repeated, the later entry with paints wins.
    if (styleID !== undefined && fillPaints?.length)
      fills.set(styleID, importPaints(fillPaints, size))
  }
  return fills
}

/**
 * Region rules replace the paths' own rules where the match is unambiguous. Two paths and two
 * regions are paired by index. A single path takes the rule of three regions if all three agree;
 * if they differ, it keeps its own. Without a network the paths come back as they are.
 */
export function applyRegionWindingRules(
  paths: GeometryPath[],
  network: VectorNetwork | null,
): GeometryPath[] {
  const rules = network?.regions.map((region) => region.windingRule) ?? []
  const isOneToOne = paths.length === rules.length
  const isUnanimous = paths.length === 1 && new Set(rules).size === 1
  if (!isOneToOne && !isUnanimous) return paths
  // The index is in range in both cases: either the lengths are equal, or there is one path and at
  // least one rule.
  return paths.map((path, index) => ({ ...path, windingRule: rules[index]! }))
}

export function importArcData(arc: KiwiArcData | undefined): ArcData | null {
  if (!arc) return null
  // The defaults describe a full ellipse: one whole turn and no hole.
  const { startingAngle = 0, endingAngle = 2 * Math.PI, innerRadius = 0 } = arc
  return { startingAngle, endingAngle, innerRadius }
}

export function importStrokeCap(change: NodeChange, network: VectorNetwork | null): StrokeCap {
  // Takes the first vertex that has a cap, since the node has a single one. It serves as the
  // fallback for the change's own value, with "NONE" last.
  const vertex = network?.vertices.find(({ strokeCap }) => strokeCap)
  return keepEnum<StrokeCap>(change.strokeCap, vertex?.strokeCap ?? 'NONE')
}

export function importStrokeJoin(change: NodeChange, network: VectorNetwork | null): StrokeJoin {
  // Same order as for the cap, except that the last resort is "MITER".
  const vertex = network?.vertices.find(({ strokeJoin }) => strokeJoin)
  return keepEnum<StrokeJoin>(change.strokeJoin, vertex?.strokeJoin ?? 'MITER')
}
