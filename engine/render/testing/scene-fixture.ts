/*
 * Supplies what rendering tests share: short builders for paints and nodes, a renderer on a raster
 * surface, and helpers that read, compare and encode pixels. createScene turns nested specs into a
 * graph through addNode, and framePixels reads what a renderer last drew from such a graph. Pixels
 * are RGBA throughout, four bytes each, row by row.
 */
import { PNG } from 'pngjs'
import { SceneGraph } from '../../document/graph/scene-graph'
import type { Color } from '../../document/records/color'
import type { NodeId } from '../../document/records/node-id'
import {
  type FillPaint,
  type NodeEffect,
  type NodeStroke,
  solidFill,
} from '../../document/records/paint'
import type { SceneNode, SceneNodeType } from '../../document/records/scene-node'
import { loadTestFonts } from '../../fonts/testing/test-fonts'
import { loadGraphicsLibrary } from '../library/graphics-library'
import { readRgbaPixels } from '../library/raster-surface'
import { CanvasRenderer, type RendererDeps } from '../renderer/canvas-renderer'

export const RED: Color = { r: 1, g: 0, b: 0, a: 1 }
export const BLUE: Color = { r: 0, g: 0, b: 1, a: 1 }
export const BLACK: Color = { r: 0, g: 0, b: 0, a: 1 }
export const WHITE: Color = { r: 1, g: 1, b: 1, a: 1 }

export function fill(color: Color, fields: Partial<FillPaint> = {}): FillPaint {
  // The given fields come last, so they can even turn the solid fill into a gradient or an image.
  return { ...solidFill(color), ...fields }
}

export function stroke(weight: number, fields: Partial<NodeStroke> = {}): NodeStroke {
  return { color: BLUE, weight, opacity: 1, visible: true, align: 'CENTER', ...fields }
}

export function effect(type: NodeEffect['type'], fields: Partial<NodeEffect> = {}): NodeEffect {
  return {
    type,
    color: BLACK,
    offset: { x: 0, y: 0 },
    radius: 0,
    spread: 0,
    visible: true,
    ...fields,
  }
}

export interface NodeSpec extends Partial<SceneNode> {
  type: SceneNodeType
  children?: NodeSpec[]
}

export function addNode(
  graph: SceneGraph,
  parentId: NodeId,
  { children = [], ...fields }: NodeSpec,
): SceneNode {
  // `children` was split off above because it holds specs, not node fields. The parent must exist
  // first, since its id is what the children attach to.
  const node = graph.createNode(fields.type, parentId, fields)
  for (const child of children) addNode(graph, node.id, child)
  return node
}

/** An sRGB graph with the nodes on its page. */
export function createScene(...specs: NodeSpec[]) {
  const graph = new SceneGraph()
  graph.documentColorSpace = 'srgb'
  const pageId = graph.getPages()[0]!.id
  // Ids are in the order of the specs and leave out nested children.
  return { graph, pageId, ids: specs.map((spec) => addNode(graph, pageId, spec).id) }
}

/** A renderer with real fonts on a square raster surface that shows a white page. */
export async function createRasterRenderer(
  size: number,
  deps?: Partial<RendererDeps>,
): Promise<CanvasRenderer> {
  const library = await loadGraphicsLibrary()
  // The test fonts have to be loaded before the renderer loads its own fonts below.
  await loadTestFonts()
  const renderer = new CanvasRenderer(library, library.MakeSurface(size, size)!, deps)
  Object.assign(renderer, {
    viewportWidth: size,
    viewportHeight: size,
    pageColor: WHITE,
    showRulers: false,
  })
  await renderer.loadFonts()
  return renderer
}

/** The last frame as RGBA. */
export function framePixels(renderer: CanvasRenderer): Uint8Array {
  return readRgbaPixels(renderer.graphicsLibrary, renderer.surface)!
}

/** How many pixels of two RGBA images differ by more than `tolerance` in some channel. */
export function countDifferentPixels(a: Uint8Array, b: Uint8Array, tolerance = 0): number {
  // Pixels that only one image has count as different. If `b` is the shorter one, the loop
  // compares with undefined, which gives NaN and is never above the tolerance, so they aren't
  // counted twice.
  let count = Math.abs(a.length - b.length) / 4
  for (let offset = 0; offset < a.length; offset += 4) {
    const differs = (channel: number) =>
      Math.abs(a[offset + channel]! - b[offset + channel]!) > tolerance
    if ([0, 1, 2, 3].some(differs)) count++
  }
  return count
}

export function encodePng(
  width: number,
  height: number,
  rgbaAt: (x: number, y: number) => number[],
): Uint8Array {
  const png = new PNG({ width, height })
  for (let pixel = 0; pixel < width * height; pixel++) {
    // With a width of 64, pixel 130 is at x 2, y 2 and starts at byte 520.
    png.data.set(rgbaAt(pixel % width, Math.floor(pixel / width)), pixel * 4)
  }
  return PNG.sync.write(png)
}
