import { PNG } from 'pngjs'
import { expect, it } from 'vitest'
import type { Editor } from '../../engine/editor/create-editor'
import { deleteAfter } from '../../engine/render/library/deletion'
import { readRgbaPixels } from '../../engine/render/library/raster-surface'
import type { PosterName } from '../../local-service/images/image-recipe'
import type { SeparationFlaws } from '../../local-service/layers/separation-flaws'
import { openIsland } from '../testing/open-island'
import { separatedPoster } from '../testing/separated-poster'

const TOLERANCE_PX = 2
const MIN_INK_DIFFERENCE = 24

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
  expect(records.filter(({ text_fit }) => text_fit === 'pending')).toEqual([])

  const bare = PNG.sync.read(background).data
  const sourceInk = inkOf(PNG.sync.read(source).data, bare)
  const rebuiltInk = inkOf(drawPage(editor, width, height), bare)
  expect(sourceInk.size).toBeGreaterThan(1000)
  expect(countStrays(sourceInk, rebuiltInk, width)).toBe(0)
  expect(countStrays(rebuiltInk, sourceInk, width)).toBe(0)
})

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
    const trueSize = font!.size! / flaws.sizeFactor!
    expect(Math.abs(node(id).fontSize - trueSize * share)).toBeLessThan(1)
  }
})

function drawPage({ renderer, graph, state }: Editor, width: number, height: number): Uint8Array {
  const library = renderer!.graphicsLibrary
  return deleteAfter(library.MakeSurface(width, height)!, (surface) => {
    renderer!.renderSceneToCanvas(surface.getCanvas(), graph, state.currentPageId)
    return readRgbaPixels(library, surface)!
  })
}

/** The pixels that differ from the clean background. */
function inkOf(image: Uint8Array, background: Uint8Array): Set<number> {
  const ink = new Set<number>()
  for (let offset = 0; offset < image.length; offset++) {
    const difference = Math.abs(image[offset]! - background[offset]!)
    if (difference >= MIN_INK_DIFFERENCE) ink.add(Math.floor(offset / 4))
  }
  return ink
}

/** The pixels of `ink` that have none of `other` within the tolerance. */
function countStrays(ink: Set<number>, other: Set<number>, width: number): number {
  const steps = Array.from({ length: 2 * TOLERANCE_PX + 1 }, (_, index) => index - TOLERANCE_PX)
  const offsets = steps.flatMap((dy) => steps.map((dx) => dy * width + dx))
  return [...ink].filter((pixel) => !offsets.some((offset) => other.has(pixel + offset))).length
}
