import svgpath from 'svgpath'
import type { Point } from '../../document/records/point'
import type { VectorNetwork, WindingRule } from '../../document/records/vector-network'

const CLOSED_GAP_LIMIT = 0.001

interface Subpath {
  start: Point
  segments: number[]
}

/**
 * Reads SVG path data; a parse error yields the empty network. The subpaths become the loops of one
 * region, unless the winding rule is "NONE". The loop of an open subpath has a gap, which a fill
 * closes and a stroke leaves open.
 */
export function pathDataToVectorNetwork(
  data: string,
  windingRule: WindingRule | 'NONE' = 'NONZERO',
): VectorNetwork {
  const path = svgpath(data)
  // The parser keeps the commands before an error, and its typings omit `err`.
  if ('err' in path && path.err) return { vertices: [], segments: [], regions: [] }

  const builder = new NetworkBuilder()
  path
    .abs()
    .unshort()
    .unarc()
    .iterate((segment, _index, currentX, currentY) => {
      switch (segment[0]) {
        case 'M':
          return builder.moveTo({ x: segment[1], y: segment[2] })
        case 'L':
          return builder.segmentTo({ x: segment[1], y: segment[2] })
        case 'H':
          return builder.segmentTo({ x: segment[1], y: currentY })
        case 'V':
          return builder.segmentTo({ x: currentX, y: segment[1] })
        case 'C': {
          const [, x1, y1, x2, y2, x, y] = segment
          const tangentStart = { x: x1 - currentX, y: y1 - currentY }
          return builder.segmentTo({ x, y }, tangentStart, { x: x2 - x, y: y2 - y })
        }
        case 'Q': {
          const [, x1, y1, x, y] = segment
          const tangentStart = { x: (2 / 3) * (x1 - currentX), y: (2 / 3) * (y1 - currentY) }
          const tangentEnd = { x: (2 / 3) * (x1 - x), y: (2 / 3) * (y1 - y) }
          return builder.segmentTo({ x, y }, tangentStart, tangentEnd)
        }
        default:
          return builder.close()
      }
    })
  return builder.toNetwork(windingRule)
}

const vertexKey = ({ x, y }: Point) => `${x},${y}`

class NetworkBuilder {
  private readonly network: VectorNetwork = { vertices: [], segments: [], regions: [] }
  private readonly vertexIndices = new Map<string, number>()
  private readonly subpaths: Subpath[] = []
  private current: Point = { x: 0, y: 0 }
  private endsAtNewVertex = false

  moveTo(point: Point): void {
    this.vertexAt(point)
    this.subpaths.push({ start: point, segments: [] })
    this.current = point
  }

  segmentTo(point: Point, tangentStart = { x: 0, y: 0 }, tangentEnd = { x: 0, y: 0 }): void {
    const { segments } = this.network
    this.endsAtNewVertex = !this.vertexIndices.has(vertexKey(point))
    this.subpaths.at(-1)?.segments.push(segments.length)
    segments.push({
      start: this.vertexAt(this.current),
      end: this.vertexAt(point),
      tangentStart,
      tangentEnd,
    })
    this.current = point
  }

  close(): void {
    const subpath = this.subpaths.at(-1)
    if (!subpath) return
    const { start } = subpath
    const gap = Math.max(Math.abs(this.current.x - start.x), Math.abs(this.current.y - start.y))
    if (gap > CLOSED_GAP_LIMIT) this.segmentTo(start)
    else if (gap > 0) this.snapLastSegment(start)
    // Commands that follow without a move begin a new subpath.
    this.moveTo(start)
  }

  toNetwork(windingRule: WindingRule | 'NONE'): VectorNetwork {
    const loops = this.subpaths.map(({ segments }) => segments).filter((loop) => loop.length > 0)
    const { segments } = this.network
    // Open lines that touch nothing are filled the same without a region.
    const usedVertices = new Set(segments.flatMap(({ start, end }) => [start, end]))
    const arePlainLines =
      windingRule === 'NONZERO' && usedVertices.size === segments.length + loops.length
    if (windingRule === 'NONE' || loops.length === 0 || arePlainLines) return this.network
    return { ...this.network, regions: [{ windingRule, loops }] }
  }

  /** Relative coordinates seldom add up exactly, and a loop is closed only by a shared vertex. */
  private snapLastSegment(point: Point): void {
    const { segments, vertices } = this.network
    if (this.endsAtNewVertex) this.vertexIndices.delete(vertexKey(vertices.pop()!))
    segments.at(-1)!.end = this.vertexAt(point)
  }

  private vertexAt({ x, y }: Point): number {
    const key = vertexKey({ x, y })
    let index = this.vertexIndices.get(key)
    if (index === undefined) {
      index = this.network.vertices.push({ x, y }) - 1
      this.vertexIndices.set(key, index)
    }
    return index
  }
}
