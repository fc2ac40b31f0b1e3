import { expect, test, vi } from 'vitest'
import { LAYER_ASSET_MAX_BYTES } from '../../contract/layer-document'
import { SAVE } from '../testing/fake-service'
import { BACKGROUND, layerDocument, layerNode } from '../testing/layer-documents'
import { openIsland } from '../testing/open-island'
import { applyBitmapEdit } from './apply-bitmap-edit'
import { copyableSelection } from './copy-region'
import { beginRegionDrag, finishRegionDrag, toggleRegionSelection } from './select-region'
import { selectRepairTool } from './select-repair-tool'

const shape = layerNode('shape', 'rectangle', { fill: '#FF0000' })

test('repair mode on the source needs a save, and is left only without an unapplied edit', async () => {
  const document = layerDocument({
    separated: false,
    nodes: [shape],
    canvas: { width: 2400, height: 100 },
  })
  const { island, editor, service, state, node } = await openIsland(document, { renderer: true })
  editor.updateNodeWithUndo('shape', { x: 50 })
  service.failNext(SAVE)
  await selectRepairTool(island, 'pencil')
  expect(state().repairMode).toBe(false)

  await Promise.all([selectRepairTool(island, 'pencil'), selectRepairTool(island, 'eraser')])
  expect(state()).toMatchObject({ repairMode: true, repairTool: 'eraser', saveState: 'saved' })
  expect(node(BACKGROUND).visible).toBe(true)
  const overlay = Buffer.from(state().overlayRaster.split(',')[1]!, 'base64')
  expect([overlay.readUInt32BE(16), overlay.readUInt32BE(20)]).toEqual([1200, 50])

  island.store.setState({ hasUnappliedBitmapEdit: true })
  await selectRepairTool(island, 'eraser')
  expect(state()).toMatchObject({ repairMode: true, noticeText: '请先应用或重置当前位图编辑。' })
  island.store.setState({ hasUnappliedBitmapEdit: false })
  await selectRepairTool(island, 'eraser')
  expect(state()).toMatchObject({ repairMode: false, overlayRaster: '', pinnedSourceUrl: '' })
})

test('a bitmap that the host could not read back is not sent', async () => {
  const { island, service, state } = await openIsland(layerDocument({ separated: false }))
  const png = Object.defineProperty(new Blob(), 'size', { value: LAYER_ASSET_MAX_BYTES + 1 })
  vi.spyOn(island.repairCanvases.source, 'applyRepair').mockResolvedValue(png)
  island.store.setState({ hasUnappliedBitmapEdit: true })
  await applyBitmapEdit(island)
  expect(service.requests).toEqual([])
  expect(state()).toMatchObject({
    noticeText: expect.stringContaining('128 MiB'),
    hasUnappliedBitmapEdit: true,
    applyingSourceBitmap: false,
  })
})

test.each([
  { end: { x: 3.5, y: 30.2 }, rect: { x: 3, y: 20, width: 8, height: 11 } },
  { end: { x: 10.9, y: 90 }, rect: undefined },
  { end: null, rect: undefined },
])('a region dragged to $end', async ({ end, rect }) => {
  const { island, state } = await openIsland(layerDocument())
  await toggleRegionSelection(island)
  expect(state()).toMatchObject({ viewMode: 'clean', activeTool: 'HAND' })
  beginRegionDrag(island, 'source', 1, { x: 10.5, y: 20.5 })
  finishRegionDrag(island, 2, { x: 500, y: 500 })
  expect(copyableSelection(island)).toBeNull()
  finishRegionDrag(island, 1, end)
  expect(copyableSelection(island)?.rect).toEqual(rect)
})
