/*
 * Checks what a frame reports and paints when the renderer reuses earlier work, and what it frees
 * afterwards. Most tests bind a scene to an editor state, change that state or the graph directly,
 * and draw again, so the reported mode and reason show the effect of each change. Time comes from
 * a clock that the tests control, which makes the time-sliced redraw after a zoom repeatable. A
 * new raster renderer is made before each test and destroyed after it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createEditorState } from '../../document/records/state/editor-state'
import { exportRaster } from '../export/export-raster'
import { loadGraphicsLibrary } from '../library/graphics-library'
import { BUSY_SCENE_SIZE, createBusyScene } from '../testing/busy-scene'
import {
  countDifferentPixels,
  createRasterRenderer,
  createScene,
  effect,
  fill,
  framePixels,
  RED,
} from '../testing/scene-fixture'
import { trackLibraryObjects } from '../testing/track-library-objects'
import type { CanvasRenderer } from './canvas-renderer'
import type { RenderLayer } from './frame'

/**
 * Time stands still while msPerReading is 0; otherwise each reading first moves it on. From 1000
 * with a step of 6 the first reading is 1006.
 */
let clock = { now: 0, msPerReading: 0 }
let renderer: CanvasRenderer

beforeEach(async () => {
  clock = { now: 1000, msPerReading: 0 }
  // Reads the module variable at each call, so a test can install a whole new clock object after
  // the renderer was made.
  const now = () => {
    clock.now += clock.msPerReading
    return clock.now
  }
  renderer = await createRasterRenderer(BUSY_SCENE_SIZE, { now })
})
afterEach(() => renderer.destroy())

/**
 * The state is handed back for tests to change, and draw reads it anew at each call. The default
 * target is looked up at the call, so it is the current test's renderer.
 */
function viewOf(scene: ReturnType<typeof createScene>, target = renderer) {
  const state = createEditorState(scene.pageId)
  const draw = (layer?: RenderLayer) =>
    target.renderFromEditorState(
      state,
      scene.graph,
      null,
      BUSY_SCENE_SIZE,
      BUSY_SCENE_SIZE,
      false,
      layer,
    )
  return { ...scene, state, draw }
}

/**
 * Covers x to x + 10, so a square at -10 ends exactly on the viewport's left edge and one at -11
 * ends a pixel before it.
 */
const square = (x: number) => ({
  type: 'RECTANGLE' as const,
  x,
  width: 10,
  height: 10,
  fills: [fill(RED)],
})

test('a frame replays the scene picture unless something that it shows has changed', () => {
  const { graph, ids, state, draw } = viewOf(createScene(square(0)))
  // Joins mode and reason into one string, such as "record scene-version"; a plain replay has no
  // reason and gives "hit".
  const after = (change: () => unknown) => {
    change()
    return Object.values(draw().scene!).join(' ')
  }
  // The entries run in order and build on each other. The fifth bumps the scene version just as
  // the third does, but reports the position preview, because the volatile frame in between
  // recorded no picture with the new preview version.
  expect([
    after(() => {}),
    after(() => Object.assign(state, { panX: 30, zoom: 2 })),
    after(() => state.sceneVersion++),
    after(() => graph.updateNodePositionPreview(ids[0]!, 5, 5)),
    after(() => state.sceneVersion++),
    after(() => Object.assign(state, { dropTargetId: ids[0] })),
    after(() => Object.assign(state, { dropTargetId: null })),
    after(() => Object.assign(state, { currentPageId: 'missing' })),
  ]).toEqual([
    'record missing-picture',
    'hit',
    'record scene-version',
    'volatile position-preview',
    'record position-preview-version',
    'volatile volatile-overlay',
    'hit',
    'record page',
  ])
})

test('direct drawing culls what paints nothing in the viewport, but enters groups', () => {
  // The group lies at 1000, but its first child is at -1000 inside it and so lands at page x 0,
  // within the viewport.
  const farGroup = { type: 'GROUP' as const, x: 1000, children: [square(-1000), square(0)] }
  const shadowed = { ...square(-11), effects: [effect('DROP_SHADOW', { offset: { x: 1, y: 0 } })] }
  // Turned by 45 degrees about its centre at -6, the third square reaches -6 + 7.07 = 1.07 and so
  // shows in the viewport.
  const { state, draw } = viewOf(
    createScene(square(-10), square(-11), { ...square(-11), rotation: 45 }, shadowed, farGroup),
  )
  // No node has this id, but a drop target alone makes the frame volatile, so it is drawn
  // directly.
  state.dropTargetId = 'none'
  // Four squares, the group and its two children make 7, so culled nodes are part of the count.
  expect(draw()).toMatchObject({ nodeCount: 7, culledCount: 2 })
})

test('the overlays layer is transparent, and the others are opaque', () => {
  const { state, draw } = viewOf(createScene(square(0)))
  // A translucent page colour must not reach the canvas: the page layers are cleared with alpha 1.
  state.pageColor.a = 0.5
  const alphas = (layer: RenderLayer) => {
    draw(layer)
    // Every fourth byte, from index 3, is a pixel's alpha; the set reduces them to the distinct
    // values.
    return new Set(framePixels(renderer).filter((_, index) => index % 4 === 3))
  }
  expect([alphas('overlays'), alphas('scene'), alphas('full')]).toEqual([
    new Set([0]),
    new Set([255]),
    new Set([255]),
  ])
})

describe('retained backing', () => {
  test('a pan inside the margin moves the image, and one beyond it rebuilds at once', () => {
    const { state, draw } = viewOf(createScene(square(0)))
    const allocations = vi.spyOn(renderer.surface, 'makeSurface')
    const panTo = (panX: number) => {
      state.panX = panX
      draw('scene')
      // The number of allocations is a running total, not one per pan.
      return [allocations.mock.calls.length, renderer.sceneBackingNeedsCrispRender]
    }
    expect([0, 100, 400].map(panTo)).toEqual([
      [1, false],
      [1, false],
      [2, false],
    ])
  })

  test('a zoom shows the scaled image, then the new one once its slices are complete', () => {
    const { state, draw } = viewOf(createBusyScene())
    draw('scene')
    state.zoom = 1.5
    draw('scene')
    const scaled = framePixels(renderer)
    // The clock is frozen here, so the deadline lies ahead and the scaled image stays.
    expect(renderer.sceneBackingPreviewUntil).toBeGreaterThan(clock.now)

    // From here on each top-level node uses up a slice.
    clock = { now: renderer.sceneBackingPreviewUntil, msPerReading: 6 }
    let frames = 0
    // The limit of 20 turns a redraw that never completes into a failed count instead of an
    // endless loop.
    for (; renderer.sceneBackingNeedsCrispRender && frames < 20; frames++) {
      // Checked before each draw, so every frame up to the last slice must still show the scaled
      // image unchanged.
      expect(countDifferentPixels(framePixels(renderer), scaled)).toBe(0)
      draw('scene')
    }
    const crisp = framePixels(renderer)
    // A volatile overlay forces direct drawing. The "full" layer would too, but it adds labels.
    state.dropTargetId = 'missing'
    draw('scene')
    // Depends on the number of top-level nodes in the busy scene and on the length of a slice.
    expect(frames).toBe(9)
    expect(countDifferentPixels(crisp, framePixels(renderer), 40)).toBeLessThan(5)
  })

  test('after a failed allocation frames are drawn directly until the surface is replaced', () => {
    const { state, draw } = viewOf(createScene(square(0)))
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    // Replaces the method on this one surface, so the surface installed later can allocate again.
    vi.spyOn(renderer.surface, 'makeSurface').mockImplementation(() => {
      throw new Error('out of memory')
    })
    draw('scene')
    state.zoom = 2
    // Without a reason, this hit is the page picture recorded by the first draw, replayed at the
    // new zoom.
    expect(draw('scene').scene).toEqual({ mode: 'hit' })
    // One warning for two frames means that the allocation was not tried again, and no further
    // redraw is requested.
    expect([warn.mock.calls.length, renderer.sceneBackingNeedsCrispRender]).toEqual([1, false])
    renderer.replaceSurface(renderer.graphicsLibrary.MakeSurface(BUSY_SCENE_SIZE, BUSY_SCENE_SIZE)!)
    expect(draw('scene').scene).toEqual({ mode: 'hit', reason: 'backing' })
    warn.mockRestore()
  })
})

test('destroy deletes every library object that drawing and exporting made', async () => {
  const library = await loadGraphicsLibrary()
  // Tracking starts before the renderer is made, so the objects from its constructor count too.
  const liveObjects = trackLibraryObjects(library)
  const tracked = await createRasterRenderer(BUSY_SCENE_SIZE, { now: () => (clock.now += 1000) })
  const { graph, pageId, ids, state, draw } = viewOf(createBusyScene(), tracked)
  for (const zoom of [1, 2]) {
    state.zoom = zoom
    draw('full')
    draw('scene')
  }
  exportRaster(library, tracked, graph, pageId, ids, {
    scale: 1,
    format: 'PNG',
    trimTransparent: true,
  })
  // Guards the final check: an empty list proves something only if these objects were seen alive
  // before.
  expect(liveObjects()).toEqual(
    expect.arrayContaining(['Paint', 'Path', 'Picture', 'Image', 'Surface']),
  )
  tracked.destroy()
  // The second call must return early, since the library objects are already deleted.
  tracked.destroy()
  expect(liveObjects()).toEqual([])
})

test('replacing the graph frees the decoded images that the new one lacks', () => {
  const { graph, draw } = viewOf(createBusyScene())
  const { imageCache } = renderer.resources.images
  draw()
  const [image] = imageCache.values()
  // The same graph still has the image, so it must survive; the empty scene after it has none.
  renderer.invalidateGraph(graph)
  expect(image!.isDeleted()).toBe(false)
  renderer.invalidateGraph(createScene().graph)
  expect([image!.isDeleted(), imageCache.size]).toEqual([true, 0])
})
