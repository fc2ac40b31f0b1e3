/*
 * Checks fitting, zooming, cropping, panning and view switches on an island opened with a fake
 * screen, plus the preview tile arithmetic on its own. The fake screen returns fixed measurements
 * that don't follow the pan or zoom, so a test that needs the canvas elsewhere replaces
 * `measureStage` itself. Zoom input is previewed first, so tests either advance fake timers or
 * commit the preview before they read the settled state.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { beginPan, handlePanMove } from '../../../engine/editor/input/drags/pan'
import type { PointerSample } from '../../../engine/editor/input/pointer-sample'
import { layerDocument } from '../../testing/layer-documents'
import { fakeScreen, openIsland } from '../../testing/open-island'
import { previewScaleFor, previewTileFor, tileCovers } from '../preview/preview-tile'
import { uncoverFittedImage } from './fit-workspace'
import { beginWorkspacePan, endSpaceHand, moveWorkspacePan, startSpaceHand } from './pan-workspace'
import { switchView } from './switch-view'
import { workspaceSize } from './workspace-layout'
import { displayedZoom, setWorkspaceZoom, stepZoom, wheelZoom, zoomWorkspaceTo } from './zoom'
import { commitZoomPreview } from './zoom-preview'

const stage = { x: 200, y: 50, width: 900, height: 800 }
/** The toolbar takes 48 pixels more than the workspace's margin, and a tool's options 56. */
const layout = { stage, toolbarRight: 260, canvasHost: { x: -1000.2, y: -500 }, pixelRatio: 2 }

async function open(separated = true) {
  // Returned with the island, so that a test can replace its measurements later.
  const screen = fakeScreen(layout)
  const document = layerDocument({ separated, canvas: { width: 6000, height: 4000 } })
  return { ...(await openIsland(document, { screen })), screen }
}

test('the comparison is fitted beside the toolbar, and beside options that open over it', async () => {
  const { island, editor, state, screen } = await open()
  // The workspace fills the width that the reserve leaves, and half the reserve shifts it away
  // from the toolbar.
  const expectReserve = (reserve: number) => {
    expect(workspaceSize(island).width).toBeCloseTo(900 - reserve)
    expect(state().workspaceOffset).toEqual({ x: reserve / 2, y: 0 })
    expect(editor.state).toMatchObject({ zoom: state().workspaceZoom, panX: 0, panY: 0 })
  }
  expectReserve(48)
  // The image now starts at 276, exactly where the toolbar and its gap end (260 + 16). In the
  // clean view with two columns the options don't count, so nothing is covered and the fit stays.
  screen.measureStage = () => ({ ...layout, canvasHost: { x: 276, y: 100 } })
  island.store.setState({ viewMode: 'clean', repairMode: true })
  await uncoverFittedImage(island)
  expectReserve(48)
  // In the source view the options count, and they reach 260 + 16 + 56 = 332, past the image's
  // start at 276. The new reserve is 332 - 200 - 28 = 104.
  island.store.setState({ viewMode: 'source' })
  await uncoverFittedImage(island)
  expectReserve(104)

  // This zoom differs from the fitted one, so the view counts as the user's and is left alone.
  await setWorkspaceZoom(island, 0.08)
  await uncoverFittedImage(island)
  expect(state().workspaceZoom).toBe(0.08)
})

test('zoom input compounds and is previewed; the live canvas follows once it has settled', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { island, editor, screen } = await open()
  await setWorkspaceZoom(island, 1)
  stepZoom(island, 1)
  stepZoom(island, 1)
  wheelZoom(island, { ctrlKey: true, deltaY: -100, deltaMode: 0 })
  wheelZoom(island, { ctrlKey: false, deltaY: -100, deltaMode: 0 })
  // One millisecond before the preview settles, the displayed zoom has changed but the editor
  // still has zoom 1.
  await vi.advanceTimersByTimeAsync(999)
  expect([displayedZoom(island), editor.state.zoom]).toEqual([expect.closeTo(1.728), 1])
  await vi.advanceTimersByTimeAsync(1)
  expect(editor.state.zoom).toBeCloseTo(1.728)
  expect(screen.releaseZoomHandoff).toHaveBeenCalledOnce()

  // The displayed zoom stops at 4, however many steps are asked for.
  stepZoom(island, 10)
  await vi.advanceTimersByTimeAsync(0)
  expect(displayedZoom(island)).toBe(4)
})

test('the live canvas of a large image covers the stage and a margin, from a whole pixel', async () => {
  const { island, editor, state } = await open()
  // At this zoom the image takes 1500 × 1000 × 2², or 6 million device pixels, which is under the
  // limit of 8 million, so it isn't cropped.
  await setWorkspaceZoom(island, 0.25)
  expect(state().viewportCrop).toEqual({ x: 0, y: 0, width: 1500, height: 1000, cropped: false })
  // Now it would take 96 million. The corner is 200 + 1000.2 - 64 = 1136.2, which rounds to 1136
  // on the half-pixel grid of ratio 2. The size is the stage plus 64 on each side.
  await setWorkspaceZoom(island, 1)
  expect(state().viewportCrop).toEqual({ x: 1136, y: 486, width: 1028, height: 928, cropped: true })
  expect(editor.state).toMatchObject({ panX: -1136, panY: -486 })
})

test('a switch to a view whose image is off the stage pans to the same place in it', async () => {
  const { island, state, screen } = await open()
  await setWorkspaceZoom(island, 1)
  const { x } = state().workspaceOffset
  // The image spans the whole stage here, from -1000.2 to 4999.8, so the switch needs no pan.
  await switchView(island, 'source')
  expect(state().workspaceOffset.x).toBe(x)
  // At 4000 the image lies wholly right of the stage, which ends at 1100. The switch moves it left
  // by one column and the gap of 20.
  screen.measureStage = () => ({ ...layout, canvasHost: { x: 4000, y: -500 } })
  await switchView(island, 'reconstructed')
  expect(state().workspaceOffset.x).toBe(x - workspaceSize(island).columnWidth - 20)
})

test('zooming after a pan keeps the same point at the stage center', async () => {
  const { island, state } = await open()
  await setWorkspaceZoom(island, 1)
  island.store.setState({ workspaceOffset: { x: -2000, y: 400 } })
  // The offset scales with the zoom: a quarter of (-2000, 400) is (-500, 100).
  zoomWorkspaceTo(island, 0.25)
  commitZoomPreview(island)
  expect(state().workspaceOffset).toEqual({ x: -500, y: 100 })
})

test.each([true, false])('Space pans until it is released, separated: %s', async (separated) => {
  const { island, editor, state } = await open(separated)
  const offsetX = () => (separated ? state().workspaceOffset.x : editor.state.panX)
  const pointer = (clientX: number, pointerId = 1) => ({
    pointerId,
    clientX,
    clientY: 0,
    button: 0,
  })
  const start = offsetX()
  // Without Space, a left press doesn't pan here.
  expect(beginWorkspacePan(island, pointer(100))).toBe(false)
  startSpaceHand(island)
  beginWorkspacePan(island, pointer(100))
  moveWorkspacePan(island, pointer(130))
  // A second pointer can't move a pan that the first one started.
  moveWorkspacePan(island, pointer(500, 2))
  // Releasing Space ends the pan though the pointer is still down, so the next move is ignored and
  // 130 - 100 = 30 remains.
  endSpaceHand(island)
  moveWorkspacePan(island, pointer(500))
  expect(offsetX()).toBeCloseTo(start + 30)
})

test('a single image lies on whole device pixels after a fit, a zoom and a pan', async () => {
  const { island, editor, state } = await open(false)
  // At a pixel ratio of 2, whole device pixels are multiples of 0.5 in the editor's pan.
  const offGrid = () =>
    [editor.state.panX, editor.state.panY].filter(
      (pan) => !Number.isInteger(pan * layout.pixelRatio),
    )
  expect(offGrid()).toEqual([])
  zoomWorkspaceTo(island, 1)
  expect(offGrid()).toEqual([])
  startSpaceHand(island)
  beginWorkspacePan(island, { pointerId: 1, clientX: 0, clientY: 0, button: 0 })
  // Neither distance is a multiple of 0.5, so the pan has to be rounded: 10.3 becomes 10.5 and 7.1
  // becomes 7.
  moveWorkspacePan(island, { pointerId: 1, clientX: 10.3, clientY: 7.1 })
  expect(offGrid()).toEqual([])

  // The hand tool pans in the engine. The image's shadow and toolbar follow `viewTick`.
  const { viewTick } = state()
  const at = (x: number) => ({ client: { x, y: 0 } }) as PointerSample
  const drag = beginPan(editor, at(0))
  handlePanMove(editor, drag, at(10))
  expect(state().viewTick).toBeGreaterThan(viewTick)
  handlePanMove(editor, drag, at(10.3))
  expect(offGrid()).toEqual([])
})

test('the middle button pans the whole comparison, not the image inside its panel', async () => {
  const { island, state } = await open()
  const { x } = state().workspaceOffset
  const pointer = { pointerId: 1, clientX: 0, clientY: 0 }
  // Button 1 is the middle one. It pans without Space being held.
  expect(beginWorkspacePan(island, { ...pointer, button: 1 })).toBe(true)
  moveWorkspacePan(island, { ...pointer, clientX: 30 })
  expect(state().workspaceOffset.x).toBe(x + 30)
})

test('preview tiles are reused for small changes and limited in size', () => {
  // 0.3 × 2 is 0.6, and the expected scale is the next power of √2 above it, about 0.707.
  expect(previewScaleFor(0.3, 2)).toBeCloseTo(Math.SQRT1_2)
  const visible = { x: 1000, y: 0, width: 500, height: 400 }
  expect(previewTileFor(6000, 4000, 0.5, visible)).toEqual({
    x: 0,
    y: 0,
    width: 6000,
    height: 4000,
    scale: 0.5,
  })
  // The tile reaches 48 beyond the visible part, except at the top, where the image ends: 1000 -
  // 48 = 952, 500 + 96 = 596 and 400 + 48 = 448.
  const tile = previewTileFor(6000, 4000, 2, visible)
  expect(tile).toEqual({ x: 952, y: 0, width: 596, height: 448, scale: 2 })
  // A tile drawn at scale 2 also serves 1.5. Moved to 1100, the visible part ends at 1600, past
  // the tile's end at 1548.
  expect(tileCovers(tile, { ...visible, scale: 1.5 })).toBe(true)
  expect(tileCovers(tile, { ...visible, x: 1100, scale: 2 })).toBe(false)
  expect(previewTileFor(4000, 2000, 8, { x: 0, y: 0, width: 4000, height: 2000 }).scale).toBe(1)
})
