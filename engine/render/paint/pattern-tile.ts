/*
 * Finds the node that a pattern fill repeats and computes the tile to repeat it with. The lookup
 * yields a source with a positive size, which the layout then scales, spaces and aligns. The
 * layout works on numbers alone and draws nothing.
 */
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { FillPaint } from '../../document/records/paint'
import type { Point, Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'

interface PatternTile extends Size {
  /**
   * Already included in the tile's size and offsets; it is still needed to draw the source itself.
   */
  scale: number
  /** Where the source is drawn inside the tile. */
  copies: Point[]
}

/** The node whose fills a PATTERN fill repeats, named by its id here or in its source file. */
export function findPatternSource(
  graph: SceneGraph,
  { sourceNodeId }: FillPaint,
  node: SceneNode,
): SceneNode | null {
  // A node that is its own pattern source would have to be drawn in order to paint itself.
  if (!sourceNodeId || sourceNodeId === node.id || sourceNodeId === node.source.id) return null
  // The scan over all nodes runs only when the direct lookup finds nothing; the first match wins.
  const source =
    graph.getNode(sourceNodeId) ??
    [...graph.nodes.values()].find((candidate) => candidate.source.id === sourceNodeId)
  return source && source.width > 0 && source.height > 0 ? source : null
}

export function layOutPatternTile(fill: FillPaint, source: Size): PatternTile {
  const scale = fill.scale && fill.scale > 0 ? fill.scale : 1
  const [sourceWidth, sourceHeight] = [source.width * scale, source.height * scale]
  // Spacing is a fraction of the scaled source, not a length: a source 40 wide at scale 2 with
  // spacing 0.5 gets a gap of 40 and a tile width of 120.
  const gapX = sourceWidth * (fill.patternSpacing?.x ?? 0)
  const gapY = sourceHeight * (fill.patternSpacing?.y ?? 0)
  const [width, height] = [sourceWidth + gapX, sourceHeight + gapY]
  const x = alignedOffset(fill.horizontalAlignment, -gapX / 2, -gapX)
  const y = alignedOffset(fill.verticalAlignment, -sourceHeight / 2, -gapY)
  const copies = [{ x, y }]
  if (fill.patternTileType === 'HORIZONTAL_HEXAGONAL') {
    copies.push({ x: x + width / 2, y: y + height / 2 })
  } else if (fill.patternTileType === 'VERTICAL_HEXAGONAL') {
    copies.push({ x: x + width / 2, y: y - height / 2 })
  }
  return { width, height, scale, copies }
}

function alignedOffset(alignment: string | undefined, center: number, end: number): number {
  if (alignment === 'CENTER') return center
  return alignment === 'END' ? end : 0
}
