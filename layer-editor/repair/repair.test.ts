/*
 * Drives the bitmap repair workflow through a real island and a fake document service: entering
 * and leaving repair mode, selecting regions, and applying a painted bitmap. Most of the code
 * covers what happens when the service has taken a bitmap but the client does not learn of it.
 * Those tests run for both surfaces and share the helpers returned by `open`, which hold the
 * service's state and the island together. Document revisions tie them together: a fresh document
 * is at 5, each accepted write adds one, and a new image is named after the revision that its
 * write creates.
 */
import { setTimeout } from 'node:timers/promises'
import { describe, expect, test, vi } from 'vitest'
import { LAYER_ASSET_MAX_BYTES } from '../../contract/layer-document'
import { DesktopApiError } from '../../renderer/api/client/desktop-api-error'
import { separationBusy } from '../document/document-status'
import { assetContentUrl } from '../document/layer-asset-url'
import { runExport } from '../export/run-export'
import { disposeIsland } from '../island/dispose-island'
import { alertText } from '../island/notice'
import { type RepairSurface, surfaceOf } from '../island/state'
import { ensureSaved } from '../island/sync/ensure-saved'
import { saveIfDirty } from '../island/sync/save-if-dirty'
import { chooseTool } from '../island/tools/choose-tool'
import { switchView } from '../island/workspace/switch-view'
import { toggleSurfaceVisibility } from '../island/workspace/toggle-panel'
import { SAVE } from '../testing/fake-service'
import { gradientPng } from '../testing/gradient-png'
import { BACKGROUND, layerDocument, layerNode, TEXT_GROUP } from '../testing/layer-documents'
import { openIsland } from '../testing/open-island'
import { applyBitmapEdit } from './apply-bitmap-edit'
import { copyableSelection } from './copy-region'
import { beginRegionDrag, finishRegionDrag, toggleRegionSelection } from './select-region'
import { selectRepairTool } from './select-repair-tool'

// Node has no FileReader.
vi.mock('../../renderer/api/client/read-file-base64', () => ({ readFileBase64: async () => '' }))

const shape = layerNode('shape', 'rectangle', { fill: '#FF0000' })

test('repair mode on the source needs a save and no other choice of tool; an unapplied edit blocks exiting', async () => {
  const document = layerDocument({
    separated: false,
    nodes: [shape],
    canvas: { width: 2400, height: 100 },
  })
  const { island, editor, service, state, node } = await openIsland(document, { renderer: true })
  // The edit leaves something unsaved, so entering repair mode has to go through a save, and that
  // save fails here.
  editor.updateNodeWithUndo('shape', { x: 50 })
  service.failNext(SAVE)
  await selectRepairTool(island, 'pencil')
  expect(state().repairMode).toBe(false)
  // The entry is left pending on its save while another tool is chosen, which has to cancel it.
  const entering = selectRepairTool(island, 'pencil')
  chooseTool(island, 'TEXT')
  await entering
  expect(state().repairMode).toBe(false)

  // The second call finds an entry already under way and only replaces the chosen tool, so one
  // entry finishes with the eraser active.
  await Promise.all([selectRepairTool(island, 'pencil'), selectRepairTool(island, 'eraser')])
  expect(state()).toMatchObject({ repairMode: true, repairTool: 'eraser', saveState: 'saved' })
  expect(node(BACKGROUND).visible).toBe(true)
  // The overlay is a data URL of a PNG, whose header holds the width at byte 16 and the height at
  // byte 20, both big-endian. The 2400 × 100 canvas comes out at half size, 1200 × 50.
  const overlay = Buffer.from(state().overlayRaster.split(',')[1]!, 'base64')
  expect([overlay.readUInt32BE(16), overlay.readUInt32BE(20)]).toEqual([1200, 50])

  // Nothing is painted in this test, so the flag is set by hand. Choosing the active eraser again
  // would normally exit the mode, but must now only show the notice.
  island.store.setState({ hasUnappliedBitmapEdit: true })
  await selectRepairTool(island, 'eraser')
  expect(state()).toMatchObject({ repairMode: true, noticeText: '请先应用或重置当前位图编辑。' })
  island.store.setState({ hasUnappliedBitmapEdit: false })
  await selectRepairTool(island, 'eraser')
  expect(state()).toMatchObject({ repairMode: false, overlayRaster: '', pinnedSourceUrl: '' })
})

test('painting on the source and selecting a region show the panel they need', async () => {
  const { island, state } = await openIsland(layerDocument())
  await toggleSurfaceVisibility(island, 'source')
  await switchView(island, 'source')
  await toggleSurfaceVisibility(island, 'reconstructed')
  await selectRepairTool(island, 'pencil')
  expect(state()).toMatchObject({ repairMode: true, sourcePanelVisible: true })
  const selecting = { regionSelectionMode: true, viewMode: 'clean', resultPanelVisible: true }
  await toggleRegionSelection(island)
  expect(state()).toMatchObject(selecting)

  // Leaving the clean view must also have ended the selection mode, or the toggle below would
  // switch it off instead of on.
  await switchView(island, 'source')
  await toggleSurfaceVisibility(island, 'reconstructed')
  await toggleSurfaceVisibility(island, 'source')
  await toggleRegionSelection(island)
  expect(state()).toMatchObject(selecting)
})

test('a bitmap that the host could not read back is not sent', async () => {
  const { island, service, state } = await openIsland(layerDocument({ separated: false }))
  // Overriding `size` puts the blob one byte over the limit without allocating that much memory.
  const png = Object.defineProperty(new Blob(), 'size', { value: LAYER_ASSET_MAX_BYTES + 1 })
  vi.spyOn(island.repairCanvases.source, 'applyRepair').mockResolvedValue(png)
  island.store.setState({ hasUnappliedBitmapEdit: true })
  await applyBitmapEdit(island)
  // The size has to be checked before any request goes out, and the edit stays marked as unapplied
  // so that the painting is not given up.
  expect(service.requests).toEqual([])
  expect(state()).toMatchObject({
    noticeText: expect.stringContaining('128 MiB'),
    hasUnappliedBitmapEdit: true,
    applyingSourceBitmap: false,
  })
})

describe.each<RepairSurface>(['clean', 'source'])(
  'after the service accepted a %s bitmap',
  (surface) => {
    const path = surface === 'clean' ? 'background-repairs' : 'source-applications'
    const APPLY = `POST /api/v2/layer-documents/document/${path}`
    const png = gradientPng({ width: 2, height: 2 }, 0)

    /** The service names its new images "painted-6", "painted-7" and so on, by revision. */
    async function open() {
      // The clean surface has an image only in a separated document.
      const document = layerDocument({ separated: surface === 'clean', nodes: [shape] })
      const opened = await openIsland(document)
      const { island, service } = opened
      // Stands for the service accepting a bitmap, from this window or another one. The background
      // layer and the document's own image fields change in a single write, so one revision covers
      // both.
      const takeBitmap = () => {
        const asset_id = `painted-${service.document.revision + 1}`
        const url = assetContentUrl(asset_id)
        service.write(
          service.nodes.map((node) => (node.id === BACKGROUND ? { ...node, asset_id } : node)),
          surface === 'clean'
            ? { clean_background_asset_id: asset_id, clean_background_url: url }
            : { source_asset_id: asset_id, source_url: url },
        )
      }
      // Refuses a bitmap based on an outdated revision or sent during a separation. Otherwise the
      // write happens before the response is returned, so dropping the response still leaves the
      // new image on the service.
      service.routes.set(APPLY, ({ base_revision }: { base_revision: number }) => {
        if (base_revision !== service.document.revision || separationBusy(service.document))
          throw new DesktopApiError('CONFLICT', '冲突', 409)
        takeBitmap()
        return { document: service.document }
      })
      vi.spyOn(island.repairCanvases[surface], 'applyRepair').mockResolvedValue(new Blob())
      // The canvas is mocked and has no strokes, so the unapplied flag is raised and cleared by
      // hand. Waiting for the running save lets the tests look at a settled state.
      const apply = async () => {
        island.store.setState({ hasUnappliedBitmapEdit: true })
        await applyBitmapEdit(island)
        await island.runningSave
        island.store.setState({ hasUnappliedBitmapEdit: false })
      }
      // `dropNext` loses the response to a request that was carried out, while `failNext` keeps
      // the request from being carried out. Together they leave the bitmap on the service and the
      // client unaware of it.
      const applyOffline = () => {
        service.dropNext(APPLY)
        service.failNext(SAVE)
        return apply()
      }
      const move = (x: number) => opened.editor.updateNodeWithUndo('shape', { x })
      // Reads the service's copy, not the editor's, so it shows what was really stored.
      const saved = () => [service.node('shape')?.x, service.node(BACKGROUND)?.asset_id]
      // Decodes the bytes behind the background's fill. Unless a test sets an asset, those bytes
      // spell the asset's URL, which makes the shown image easy to recognize.
      const shownImage = () => {
        const bytes = opened.editor.graph.images.get(opened.node(BACKGROUND).fills[0]!.imageHash!)
        return new TextDecoder().decode(bytes)
      }
      const exported: string[] = []
      // The callback records the image shown at the moment of export and reports success, since
      // `push` returns the new length.
      const exportImage = () =>
        runExport(island, 'png', surfaceOf(surface), async () => exported.push(shownImage()) > 0)
      return {
        ...opened,
        takeBitmap,
        apply,
        applyOffline,
        move,
        saved,
        shownImage,
        exported,
        exportImage,
      }
    }

    test('if the response is lost, the new image is shown and edits are saved', async () => {
      const { island, service, state, apply, move, saved, shownImage } = await open()
      // Cleared first, so that the check below shows whether applying set it, which it should do
      // only for the clean surface.
      island.store.setState({ isResultEdited: false })
      service.dropNext(APPLY)
      await apply()
      // The image is loaded apart from the apply, so it may arrive a little later.
      await expect.poll(shownImage).toContain('painted-6')
      expect(state().isResultEdited).toBe(surface === 'clean')
      move(1)
      expect(await saveIfDirty(island)).toBe(true)
      expect(saved()).toEqual([1, 'painted-6'])
    })

    test('if the response to the next save is lost too, later edits are still saved', async () => {
      const { island, service, apply, move, saved } = await open()
      service.dropNext(APPLY)
      // The first save is rejected, as it is based on the revision before the bitmap.
      for (const _ of ['rejected', 'lost']) service.dropNext(SAVE)
      await apply()
      // The bitmap made revision 6 and the save whose response was lost made 7, yet the client
      // still reports an error.
      expect([island.store.getState().saveState, service.document.revision]).toEqual(['error', 7])
      move(1)
      expect(await saveIfDirty(island)).toBe(true)
      expect(saved()).toEqual([1, 'painted-6'])
    })

    test('if the connection broke, an export has the new image', async () => {
      const { service, applyOffline, exported, exportImage } = await open()
      service.assets.set(assetContentUrl('painted-6'), png)
      await applyOffline()
      await exportImage()
      expect(exported).toEqual([new TextDecoder().decode(png)])
    })

    test('if the image fails to load, edits are saved, and exports wait for the image', async () => {
      const { service, state, apply, move, saved, exported, exportImage } = await open()
      service.assets.set(assetContentUrl('painted-6'), new Error('图片图层加载失败（500）。'))
      await apply()
      move(1)
      // This export must not run, because the new image cannot be loaded. The edit is stored all
      // the same.
      await exportImage()
      expect([...saved(), state().noticeText]).toEqual([
        1,
        'painted-6',
        '图片图层加载失败（500）。',
      ])
      service.assets.set(assetContentUrl('painted-6'), png)
      await exportImage()
      // A single entry proves that the first attempt exported nothing.
      expect(exported).toEqual([new TextDecoder().decode(png)])
    })

    test('if the connection broke, the final save keeps the new image', async () => {
      const { island, applyOffline, move, saved } = await open()
      await applyOffline()
      move(1)
      // The save of 1 is still running when the layer moves to 2, so closing the island has to
      // send the later position as well.
      void saveIfDirty(island)
      move(2)
      expect(await disposeIsland(island)).toBeNull()
      expect(saved()).toEqual([2, 'painted-6'])
    })

    test('if the connection broke, applying again causes no conflict', async () => {
      const { state, apply, applyOffline, shownImage } = await open()
      await applyOffline()
      await apply()
      // The lost bitmap was `painted-6`. One more write made revision 7, so the second bitmap
      // becomes `painted-8`.
      expect([state().saveState, shownImage()]).toEqual(['saved', assetContentUrl('painted-8')])
    })

    // Only the source surface has cases here; for the clean one the list is empty.
    test.each(surface === 'source' ? ['saved', 'unsaved'] : [])(
      'a separation that ran unnoticed is no conflict, and the painting is applied to its result (layers: %s)',
      async (layers) => {
        const { island, service, node, apply, move, saved } = await open()
        // The status is assigned without a write, so the revision stays the same and the client
        // has no sign of the separation until it sends something.
        service.document = { ...service.document, status: 'separating' }
        if (layers === 'unsaved') move(1)
        await apply()
        expect(alertText(island)).toBe('正在分离图层，结束后才能保存修改。')
        const found = layerNode('found', 'ellipse', { parent_id: TEXT_GROUP })
        // The finished separation makes revision 6 and adds a layer the client has not seen, so
        // the bitmap applied next is `painted-7`.
        service.write([...service.nodes, found], {
          status: 'ready',
          stable_separation_id: 'new',
          clean_background_url: assetContentUrl('clean'),
        })
        await apply()
        expect([await ensureSaved(island), node('found')?.id, saved()]).toEqual([
          true,
          'found',
          [layers === 'unsaved' ? 1 : shape.x, 'painted-7'],
        ])
      },
    )

    test('a save that overtakes the bitmap delays it until the response to the save', async () => {
      const { island, service, state, apply, move, saved } = await open()
      const releaseSave = service.holdNext(SAVE)
      const applyRoute = service.routes.get(APPLY)!
      // The replacement route works once. It restores the real one, then starts a save before
      // handling the bitmap, so the save reaches the service first.
      service.routes.set(APPLY, (body) => {
        service.routes.set(APPLY, applyRoute)
        move(1)
        void saveIfDirty(island)
        return applyRoute(body)
      })
      const applied = apply()
      // Gives the client time to run into the withheld response before it is released.
      await setTimeout(10)
      releaseSave()
      await applied
      // The save took revision 6, so the bitmap got 7.
      expect([state().saveState, saved()]).toEqual(['saved', [1, 'painted-7']])
    })

    test("another window's bitmap is not taken for ours, which never arrived", async () => {
      const { service, state, takeBitmap, apply } = await open()
      takeBitmap()
      service.failNext(APPLY)
      await apply()
      // Still revision 6, so nothing was written over the other window's bitmap.
      expect([state().saveState, service.document.revision]).toEqual(['conflict', 6])
    })

    test("another window's source image is a conflict, though no layer has changed", async () => {
      const { service, state, apply } = await open()
      // The layers are written back as they were; only the document's source image differs.
      service.write(service.nodes, { source_asset_id: 'theirs' })
      await apply()
      expect([state().saveState, service.document.revision]).toEqual(['conflict', 6])
    })

    test.each(['layers', 'bitmap'])(
      'a change of the %s in another window is still a conflict',
      async (change) => {
        const { island, service, state, takeBitmap, apply, applyOffline, move } = await open()
        await applyOffline()
        if (change === 'bitmap') {
          takeBitmap()
          await apply()
        } else {
          service.write([...service.nodes, layerNode('theirs', 'ellipse')])
          move(1)
          await ensureSaved(island)
        }
        // Our bitmap made revision 6 and the other window's change 7. Staying at 7 shows that
        // nothing of ours followed.
        expect([state().saveState, service.document.revision]).toEqual(['conflict', 7])
      },
    )
  },
)

// The drag starts at (10.5, 20.5). Ending at (3.5, 30.2) spans x 3.5–10.5 and y 20.5–30.2, which
// rounds out to 3–11 and 20–31, so 8 × 11. Ending at x 10.9 leaves a width of one pixel, below the
// minimum of two. A null end counts as the start point.
test.each([
  { end: { x: 3.5, y: 30.2 }, rect: { x: 3, y: 20, width: 8, height: 11 } },
  { end: { x: 10.9, y: 90 }, rect: undefined },
  { end: null, rect: undefined },
])('a region dragged to $end', async ({ end, rect }) => {
  const { island, state } = await openIsland(layerDocument())
  await toggleRegionSelection(island)
  expect(state()).toMatchObject({ viewMode: 'clean', activeTool: 'HAND' })
  beginRegionDrag(island, 'source', 1, { x: 10.5, y: 20.5 })
  // Pointer 2 did not start the drag, so its release is ignored, and there is nothing to copy
  // while the drag goes on.
  finishRegionDrag(island, 2, { x: 500, y: 500 })
  expect(copyableSelection(island)).toBeNull()
  finishRegionDrag(island, 1, end)
  expect(copyableSelection(island)?.rect).toEqual(rect)
})
