/*
 * Renders separated posters with the real renderer and compares them with their sources. The first
 * test looks for ink where the source has none, at several sizes and proportions; the second gives
 * the recognized texts a wrong font size and checks what fitting makes of it.
 */
import { PNG } from 'pngjs'
import { expect, it } from 'vitest'
import type { Editor } from '../../engine/editor/create-editor'
import { deleteAfter } from '../../engine/render/library/deletion'
import { readRgbaPixels } from '../../engine/render/library/raster-surface'
import type { PosterName } from '../../local-service/images/image-recipe'
import type { SeparationFlaws } from '../../local-service/layers/separation-flaws'
import { openIsland } from '../testing/open-island'
import { separatedPoster } from '../testing/separated-poster'
import { countStrayInk } from '../testing/stray-ink'

it.each<[PosterName, number, number]>([
  ['persimmon-cover', 864, 1152],
  ['persimmon-cover', 1000, 563],
  ['persimmon-drying', 700, 700],
  ['persimmon-gift-box', 600, 800],
  ['mid-autumn-night', 1024, 576],
])('rebuilds %s at %i × %i with its ink where the source has it', async (poster, width, height) => {
  const { document, assets, source, background } = await separatedPoster({
    poster,
    size: { width, height },
  })
  const { editor, state } = await openIsland(document, { renderer: true, assets })
  const records = [...state().adapter.metadataByNodeId.values()]
  // A text still 'pending' here would be drawn at its unfitted size, and the pixel comparison
  // would blame the wrong thing.
  expect(records.filter(({ text_fit }) => text_fit === 'pending')).toEqual([])

  const rebuilt = drawPage(editor, width, height)
  expect(countStrayInk(PNG.sync.read(source).data, rebuilt, PNG.sync.read(background))).toBe(0)
})

// A size that is too large shrinks to the true one. One that is too small grows if the text came
// from 'ocr', and otherwise stays as it is, at 0.6.
it.each<[SeparationFlaws, number]>([
  [{ sizeFactor: 1.4 }, 1],
  [{ sizeFactor: 0.6, recognitionSource: 'ocr' }, 1],
  [{ sizeFactor: 0.6 }, 0.6],
])('fits text with the flaws %j to %d times its true size', async (flaws, share) => {
  const size = { width: 432, height: 576 }
  const { document, assets } = await separatedPoster({ poster: 'persimmon-cover', size }, flaws)
  const { node } = await openIsland(document, { renderer: true, assets })
  const texts = document.document.nodes.filter(({ text_fit }) => text_fit === 'pending')
  expect(texts).toHaveLength(2)
  for (const { id, font } of texts) {
    // The stored size contains the flaw, so dividing by the factor gives the true one: 70 stored
    // at 1.4 means 50.
    const trueSize = font!.size! / flaws.sizeFactor!
    expect(Math.abs(node(id).fontSize - trueSize * share)).toBeLessThan(1)
  }
})

function drawPage({ renderer, graph, state }: Editor, width: number, height: number): Uint8Array {
  const library = renderer!.graphicsLibrary
  // The pixels are read inside the callback, while the surface still exists.
  return deleteAfter(library.MakeSurface(width, height)!, (surface) => {
    renderer!.renderSceneToCanvas(surface.getCanvas(), graph, state.currentPageId)
    return readRgbaPixels(library, surface)!
  })
}
