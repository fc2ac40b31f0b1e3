/*
 * Copies the selected region as a PNG, both into the store for pasting in the editor and to the
 * system clipboard. `copyableSelection` decides whether copying is offered; `copySelectedRegion`
 * starts one encoding whose promise feeds both targets. The pixels come from the clean repair
 * canvas or are cropped from the source image, depending on the selection's surface.
 */
import type { BoundsRect } from '../../engine/document/records/point'
import { isSeparated, isSeparating } from '../island/gates'
import type { Island } from '../island/island'
import { showError } from '../island/notice'
import type { RegionSelection } from '../island/state'
import { decodeImage } from '../painting/decode-image'
import { cropToPng } from '../painting/encode-png'
import { readDocumentImage } from './read-document-image'

/** The selection that the copy button stands beside, if it is shown. */
export function copyableSelection(island: Island): RegionSelection | null {
  const { regionSelectionMode, regionDrag, regionSelection, viewMode, pendingPaste } =
    island.store.getState()
  if (!isSeparated(island) || isSeparating(island) || !regionSelectionMode || regionDrag)
    return null
  // A source selection can be copied in any view, a clean one only in the clean view and while no
  // paste is pending.
  const isCopyable =
    regionSelection?.surface === 'source' || (viewMode === 'clean' && !pendingPaste)
  return isCopyable ? regionSelection : null
}

/** Call straight from the click or key press, or the clipboard denies access. Never rejects. */
export async function copySelectedRegion(island: Island): Promise<void> {
  const { store } = island
  const { regionSelection, regionDrag, copyingRegion } = store.getState()
  // `copyingRegion` is set before the first await, so a second key press during the encoding
  // returns here.
  if (!regionSelection || regionDrag || copyingRegion) return
  store.setState({ copyingRegion: true, noticeText: '' })
  // Not awaited yet: the clipboard write has to begin within the user's gesture, and a
  // `ClipboardItem` accepts a promise. If the encoding fails, `offerToClipboard` swallows the
  // rejection and the await below reports it.
  const encoding = encodeSelection(island, regionSelection)
  void offerToClipboard(encoding)
  try {
    store.setState({ copiedRegion: { ...regionSelection, png: await encoding } })
    if (!island.disposed) island.onNotify('已复制框选区域，可粘贴到背景图。', 'success')
  } catch (error) {
    showError(island, error)
  } finally {
    store.setState({ copyingRegion: false })
  }
}

async function encodeSelection(island: Island, { surface, rect }: RegionSelection): Promise<Blob> {
  const png = await (surface === 'clean'
    ? island.repairCanvases.clean.copyRegion(rect)
    : cropSourceRegion(island, rect))
  if (!png) throw new Error('无法读取当前框选区域。')
  return png
}

/** The source image may have another resolution than the canvas. */
async function cropSourceRegion(island: Island, rect: BoundsRect): Promise<Blob | null> {
  const { source_url, canvas } = island.store.getState().currentDocument
  const bitmap = await decodeImage(await readDocumentImage(island, source_url))
  // The selection is in canvas units. With a canvas 1000 wide and a bitmap 2000 wide, x 100 and
  // width 50 become 200 and 100.
  const scaleX = bitmap.width / canvas.width
  const scaleY = bitmap.height / canvas.height
  const sourceRect = {
    x: rect.x * scaleX,
    y: rect.y * scaleY,
    width: rect.width * scaleX,
    height: rect.height * scaleY,
  }
  // The bitmap is released once the crop settles, even if it fails; closing it earlier would take
  // away the pixels being encoded.
  return cropToPng(bitmap, sourceRect, rect).finally(() => bitmap.close())
}

async function offerToClipboard(png: Promise<Blob>): Promise<void> {
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })])
  } catch {
    // A failure affects only other applications: the editor pastes from `copiedRegion`.
  }
}
