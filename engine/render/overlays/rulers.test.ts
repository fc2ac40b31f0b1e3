/*
 * Checks the ruler step by its numbers, and the drawn rulers by pixels read back from a raster
 * surface and by the strings passed to `drawText`. All tests share one renderer with the rulers
 * switched on, so a test that changes its settings has to put them back.
 */
import type { Canvas } from 'canvaskit-wasm'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Viewport } from '../../document/records/state/editor-state'
import type { CanvasRenderer } from '../renderer/canvas-renderer'
import { overlayView } from '../testing/overlay-fixture'
import { createRasterRenderer, type NodeSpec, RED } from '../testing/scene-fixture'
import { rulerStep } from './rulers'

const BAND = [36, 36, 36, 255]
const BADGE = [59, 130, 245, 255]

let renderer: CanvasRenderer
beforeAll(async () => {
  renderer = await createRasterRenderer(420)
  renderer.showRulers = true
})
afterAll(() => renderer.destroy())

/** Draws with the node selected. `texts` are the top numbers, the left numbers, then the badges. */
function drawRulers(viewport: Partial<Viewport>, node?: Partial<NodeSpec>) {
  // The spy sits on the prototype, so it catches the calls of every canvas object that shares it.
  // The size label also goes through `drawText`; its "×" tells it apart from the ruler's texts.
  const canvasPrototype: Canvas = Object.getPrototypeOf(renderer.surface.getCanvas())
  const drawText = vi.spyOn(canvasPrototype, 'drawText')
  const specs: NodeSpec[] = node ? [{ type: 'RECTANGLE', id: 'node', ...node }] : []
  const frame = overlayView(renderer, specs, viewport).draw({}, ['node'])
  const texts = drawText.mock.calls.map(([text]) => text).filter((text) => !text.includes('×'))
  drawText.mockRestore()
  return { ...frame, texts: texts.join(' ') }
}

test('the ruler step is the smallest round distance of at least 100 pixels', () => {
  // At zoom 0.3, 100 pixels are 333 page units, and the next round step is 500.
  expect([1, 0.3, 2, 3, 0.01, 256].map(rulerStep)).toEqual([100, 500, 50, 50, 10_000, 0.5])
})

test('major ticks are labeled with page coordinates', () => {
  const { rgbaAt, texts } = drawRulers({ panX: 250 })
  expect(texts).toBe('-200 -100 0 100 100 200 300 400')
  // With `panX` 250, page -100 is at x = 150 and the minor ticks are 20 pixels apart, so 130 has
  // one and 120 has none. A line centered on 150 also touches pixel 149. At y = 11 only the longer
  // major tick is seen.
  const hasTick = (x: number, y: number) => rgbaAt(x, y)[0]! > BAND[0]!
  expect([hasTick(149, 11), hasTick(129, 11), hasTick(129, 17), hasTick(119, 17)]).toEqual([
    true,
    false,
    true,
    false,
  ])
  expect(rgbaAt(10, 10)).toEqual(BAND)
})

test('no major tick is lost where the minor step is a fraction', () => {
  expect(drawRulers({ zoom: 100, panX: -700, panY: 900 }).texts).toBe('8 9 10 11 -8 -7 -6 -5')
})

test('the selection is marked by its unrotated box, and numbers make way for the badges', () => {
  const { rgbaAt, texts } = drawRulers(
    {},
    { x: 100, y: -50, width: 200, height: 240, rotation: 90 },
  )
  // The numbers 100 and 300 on top and 200 on the left are missing, being 0, 0 and 10 pixels from
  // an edge of the box.
  expect(texts).toBe('200 400 100 300 400 100 300 -50 190')
  // The top edge at -50 is off the canvas, so its badge is held at the start of the left ruler's
  // scale.
  expect([rgbaAt(100, 4), rgbaAt(300, 4), rgbaAt(4, 20), rgbaAt(4, 190)]).toEqual(
    Array(4).fill(BADGE),
  )
  expect([rgbaAt(150, 2)[2]! > 90, rgbaAt(350, 2)]).toEqual([true, BAND])
})

test('a theme recolors the bands', () => {
  renderer.rulerTheme = { background: { ...RED, a: 0 }, tick: RED, text: RED, label: RED }
  // The half pixel puts the tick of page 100 at x = 100.5, where a line one pixel wide fills pixel
  // 100 completely and gives pure red.
  const { rgbaAt } = drawRulers({ panX: 0.5 })
  renderer.rulerTheme = undefined
  expect([rgbaAt(50, 2)[3], rgbaAt(100, 18)]).toEqual([0, [255, 0, 0, 255]])
})
