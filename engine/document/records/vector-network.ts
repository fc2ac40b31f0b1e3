import type { StrokeCap, StrokeJoin } from './paint'
import { copyEntries } from './plain-data'
import type { Point } from './point'

export type WindingRule = 'NONZERO' | 'EVENODD'
export type HandleMirroring = 'NONE' | 'ANGLE' | 'ANGLE_AND_LENGTH'

export interface VectorVertex extends Point {
  handleMirroring?: HandleMirroring
  strokeCap?: StrokeCap
  strokeJoin?: StrokeJoin
}

/** A cubic between two vertex indices. Each tangent is relative to its vertex. */
export interface VectorSegment {
  start: number
  end: number
  tangentStart: Point
  tangentEnd: Point
}

export type TangentField = 'tangentStart' | 'tangentEnd'

export interface VectorRegion {
  windingRule: WindingRule
  /** Each loop lists segment indices. */
  loops: number[][]
}

export interface VectorNetwork {
  vertices: VectorVertex[]
  segments: VectorSegment[]
  regions: VectorRegion[]
}

/** A network whose straight tangents and empty region list may be left out. */
interface SparseVectorNetwork {
  vertices: VectorVertex[]
  segments: (Omit<VectorSegment, TangentField> & Partial<VectorSegment>)[]
  regions?: VectorRegion[]
}

function copySegment(segment: VectorSegment): VectorSegment {
  return {
    ...segment,
    tangentStart: { ...segment.tangentStart },
    tangentEnd: { ...segment.tangentEnd },
  }
}

function copyRegion({ windingRule, loops }: VectorRegion, segmentOffset = 0): VectorRegion {
  return { windingRule, loops: loops.map((loop) => loop.map((index) => index + segmentOffset)) }
}

export function copyVectorNetwork(network: VectorNetwork): VectorNetwork {
  return {
    vertices: copyEntries(network.vertices),
    segments: network.segments.map(copySegment),
    regions: network.regions.map((region) => copyRegion(region)),
  }
}

/**
 * Whether every segment's vertices exist. Node editing relies on it, so a pasted or imported
 * network that fails is rejected.
 */
export function hasAllVertices({ vertices, segments }: VectorNetwork): boolean {
  return segments.every(({ start, end }) => start in vertices && end in vertices)
}

export function normalizeVectorNetwork(network: SparseVectorNetwork): VectorNetwork {
  return {
    vertices: network.vertices,
    segments: network.segments.map(({ start, end, tangentStart, tangentEnd }) => ({
      start,
      end,
      tangentStart: tangentStart ?? { x: 0, y: 0 },
      tangentEnd: tangentEnd ?? { x: 0, y: 0 },
    })),
    regions: network.regions ?? [],
  }
}

export function mergeVectorNetworks(networks: readonly VectorNetwork[]): VectorNetwork {
  const merged: VectorNetwork = { vertices: [], segments: [], regions: [] }
  for (const { vertices, segments, regions } of networks) {
    const vertexOffset = merged.vertices.length
    const segmentOffset = merged.segments.length
    for (const vertex of vertices) merged.vertices.push({ ...vertex })
    for (const segment of segments) {
      merged.segments.push({
        ...copySegment(segment),
        start: segment.start + vertexOffset,
        end: segment.end + vertexOffset,
      })
    }
    for (const region of regions) merged.regions.push(copyRegion(region, segmentOffset))
  }
  return merged
}

/** Transforms a network by the top two rows of a row-major matrix, such as a `Matrix3`. */
export function transformVectorNetwork(
  [a, b, c, d, e, f]: readonly [number, number, number, number, number, number, ...number[]],
  network: VectorNetwork,
): VectorNetwork {
  const mapTangent = ({ x, y }: Point): Point => ({ x: a * x + b * y, y: d * x + e * y })
  return {
    vertices: network.vertices.map((vertex) => ({
      ...vertex,
      x: a * vertex.x + b * vertex.y + c,
      y: d * vertex.x + e * vertex.y + f,
    })),
    segments: network.segments.map((segment) => ({
      ...segment,
      tangentStart: mapTangent(segment.tangentStart),
      tangentEnd: mapTangent(segment.tangentEnd),
    })),
    regions: network.regions.map((region) => copyRegion(region)),
  }
}

/** The greatest length that rounding leaves across a straight path that was rotated. */
const MAX_ROUNDING_ERROR = 1e-3

/** Whether a box's length can be scaled. The one across a straight path can't. */
export function isScalable(length: number): boolean {
  return length > MAX_ROUNDING_ERROR
}

/** The factor that scales one length to another, or 1 if the old one can't be scaled. */
export function scaleFactor(oldLength: number, newLength: number): number {
  return isScalable(oldLength) ? newLength / oldLength : 1
}

/** The network scaled from one size to another, or null when there is nothing to scale. */
export function scaleVectorNetwork(
  network: VectorNetwork | null | undefined,
  oldWidth: number,
  oldHeight: number,
  newWidth: number,
  newHeight: number,
): VectorNetwork | null {
  const sx = scaleFactor(oldWidth, newWidth)
  const sy = scaleFactor(oldHeight, newHeight)
  if (!network || (sx === 1 && sy === 1)) return null
  return transformVectorNetwork([sx, 0, 0, 0, sy, 0], network)
}
