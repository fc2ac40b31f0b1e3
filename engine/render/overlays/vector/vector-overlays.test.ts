/*
 * Draws the pen and node edit overlays into a raster image and probes single pixels where a curve,
 * handle or vertex must or must not be. The tests share one renderer, created before the first and
 * destroyed after the last. The last test also renders the scene before and after an overlay, to
 * show that an edit leaves nothing behind.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { NodeEditState } from '../../../document/records/state/vector-editing'
import { pathDataToVectorNetwork } from '../../paths/parse-path-data'
import type { CanvasRenderer } from '../../renderer/canvas-renderer'
import type { PenOverlayState } from '../../scene/overlay-state'
import { overlayView } from '../../testing/overlay-fixture'
import {
  countDifferentPixels,
  createRasterRenderer,
  framePixels,
  stroke,
} from '../../testing/scene-fixture'

const WHITE = [255, 255, 255, 255]
const SELECTED = [59, 130, 245, 255]
/**
 * The hover color of the node edit overlay in bytes, for example 0.376 * 255 = 96 for red.
 */
const HOVERED = [96, 165, 250, 255]

let renderer: CanvasRenderer
beforeAll(async () => {
  renderer = await createRasterRenderer(300)
})
afterAll(() => renderer.destroy())

function penOf(pathData: string, fields: Partial<PenOverlayState>): PenOverlayState {
  const idle = {
    dragTangent: null,
    oppositeDragTangent: null,
    pendingClose: false,
    closingToFirst: false,
  }
  return { ...pathDataToVectorNetwork(pathData), ...idle, ...fields }
}

function editOf(pathData: string, fields: Partial<NodeEditState> = {}): NodeEditState {
  return {
    ...pathDataToVectorNetwork(pathData),
    nodeId: 'path',
    selectedVertexIndices: new Set(),
    selectedHandles: new Set(),
    hoveredHandleInfo: null,
    ...fields,
  }
}

test('the rubber band bends with the dragged handle, and both handles are shown', () => {
  const { draw } = overlayView(renderer, [], { zoom: 2 })
  const penState = penOf('M10 50L50 50', {
    dragTangent: { x: 0, y: 40 },
    cursorX: 130,
    cursorY: 50,
  })
  const { isInked, rgbaAt } = draw({ penState })
  // At zoom 2 the band runs from (100, 100) to (260, 100) with its first control point at (100,
  // 180). Its middle is at x 180 and y (100 + 3 * 180 + 3 * 100 + 100) / 8 = 130, whereas a
  // straight band would pass through y 100.
  expect([isInked(180, 130), isInked(180, 100)]).toEqual([true, false])
  expect([rgbaAt(100, 180), rgbaAt(100, 20)]).toEqual([WHITE, WHITE])
})

test('while closing, the band is the curve that will be committed', () => {
  const penState = penOf('M50 100L150 20L250 100', {
    pendingClose: true,
    closingToFirst: true,
    closingTangentStart: { x: 0, y: 80 },
    dragTangent: { x: 0, y: 40 },
  })
  const { isInked } = overlayView(renderer, []).draw({ penState })
  // The control points (250, 180) and (50, 140) put the middle of the curve at y 145. With the
  // drag tangent mirrored it would be at 115. The pixel at x 44 is reached by the larger closing
  // vertex of radius 5, not by one of radius 3.
  expect([isInked(150, 145), isInked(150, 115), isInked(44, 100)]).toEqual([true, false, true])
})

test('handles show at the selection and its neighbors, in the color of their state', () => {
  const { draw } = overlayView(renderer, [])
  // Each of the three curves leaves its start with a tangent of 50 upward and arrives without one,
  // so tips can appear only at y 50, above x 20, 80 and 140.
  const waves = 'M20 100C20 50 80 100 80 100C80 50 140 100 140 100C140 50 200 100 200 100'
  const tips = (fields: Partial<NodeEditState>) => {
    const { rgbaAt } = draw({ nodeEditState: editOf(waves, fields) })
    return [20, 80, 140].map((x) => rgbaAt(x, 50))
  }
  const none = [0, 0, 0, 0]
  expect(tips({})).toEqual([none, none, none])
  expect(tips({ selectedVertexIndices: new Set([0]) })).toEqual([WHITE, WHITE, none])
  const hoveredHandleInfo = { segmentIndex: 1, tangentField: 'tangentStart' } as const
  const selectedHandles = new Set(['2:tangentStart'])
  expect(tips({ selectedHandles, hoveredHandleInfo })).toEqual([none, HOVERED, SELECTED])
})

test('the live stroke follows the edit, and an abandoned edit leaves no trace', () => {
  const vectorNetwork = pathDataToVectorNetwork('M0 0L100 0')
  const { graph, draw } = overlayView(renderer, [
    { type: 'VECTOR', id: 'path', x: 50, y: 50, height: 0, vectorNetwork, strokes: [stroke(12)] },
  ])
  const drawScene = (sceneVersion: number) => {
    renderer.render(graph, new Set(), {}, sceneVersion)
    return framePixels(renderer)
  }
  // A deep copy, so that a change made to the node in place would show in the comparison at the
  // end.
  const record = structuredClone(graph.getNode('path'))
  const before = drawScene(1)
  const { rgbaAt } = draw({ nodeEditState: editOf('M50 50L50 150') })
  // The edit turns the horizontal line into a vertical one at x 50. Its stroke covers (54, 100),
  // while (100, 54), which the stored line would cover, stays empty.
  expect([rgbaAt(54, 100), rgbaAt(100, 54)[3]]).toEqual([[0, 0, 255, 255], 0])
  expect(countDifferentPixels(drawScene(2), before)).toBe(0)
  expect(graph.getNode('path')).toEqual(record)
})
