/*
 * Gives text tests their fonts, nodes and a way to look at drawn pixels. A test creates the
 * resources first, builds nodes, and draws them on a temporary surface that is reduced to one
 * alpha byte per pixel. The surface size is also the default node size and the row width by which
 * pixel indexes are turned back into coordinates.
 */
import type { Canvas, Paint } from 'canvaskit-wasm'
import { createSceneNode } from '../../../document/records/create-scene-node'
import { nextNodeId } from '../../../document/records/node-id'
import type { Bounds } from '../../../document/records/point'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { loadTestFonts } from '../../../fonts/testing/test-fonts'
import { deleteAfter } from '../../library/deletion'
import { loadGraphicsLibrary } from '../../library/graphics-library'
import { createPaint } from '../../paint/paints'
import { nodeFontReadiness } from '../font-readiness'
import { TextResources } from '../text-resources'

export const SURFACE_SIZE = { width: 400, height: 240 }

/** Text resources over Inter and the Chinese fallback font, with no network. */
export async function createTextResources(): Promise<TextResources> {
  // The test fonts must be in place before `loadFonts` asks the font manager for the default
  // family.
  await loadTestFonts()
  const resources = new TextResources(await loadGraphicsLibrary())
  await resources.loadFonts()
  return resources
}

/**
 * `fields` is spread last, so it can override each default, the size included.
 */
export function textNode(text: string, fields: NodeChanges = {}): SceneNode {
  return createSceneNode(nextNodeId, 'TEXT', {
    text,
    fontSize: 40,
    textAutoResize: 'HEIGHT',
    ...SURFACE_SIZE,
    ...fields,
  })
}

/** Resolves once the node's font demands have settled. */
export async function fontsSettled(resources: TextResources, node: SceneNode): Promise<void> {
  // The timer lets other tasks run between checks. There is no time limit: the loop lasts as long
  // as the node stays pending.
  while (nodeFontReadiness(resources, node) === 'pending') {
    await new Promise((resolve) => setTimeout(resolve))
  }
}

/** Draws with a black fill paint on a transparent surface and returns each pixel's alpha. */
export function drawInk(
  { graphicsLibrary: library }: TextResources,
  draw: (canvas: Canvas, paint: Paint) => void,
): Uint8Array {
  const surface = library.MakeSurface(SURFACE_SIZE.width, SURFACE_SIZE.height)!
  try {
    const canvas = surface.getCanvas()
    canvas.clear(library.TRANSPARENT)
    // The paint is deleted once `draw` returns, so `draw` must not keep it.
    deleteAfter(createPaint(library, 'Fill'), (paint) => draw(canvas, paint))
    const pixels = canvas.readPixels(0, 0, {
      ...SURFACE_SIZE,
      colorType: library.ColorType.RGBA_8888,
      alphaType: library.AlphaType.Unpremul,
      colorSpace: library.ColorSpace.SRGB,
    })!
    // Each pixel takes four bytes with alpha last, so pixel 5 is read from byte 23. The copy is
    // complete before the surface is disposed.
    return Uint8Array.from({ length: pixels.length / 4 }, (_, index) => pixels[4 * index + 3]!)
  } finally {
    surface.dispose()
  }
}

/** The bounds of the pixels that are at least half covered, or null if there are none. */
export function inkBounds(ink: Uint8Array): Bounds | null {
  // The infinities let the first counted pixel set all four sides. The maxima are exclusive: a
  // lone pixel at index 803 is at (3, 2) and gives 3 to 4 and 2 to 3.
  const bounds = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity }
  ink.forEach((alpha, index) => {
    if (alpha < 128) return
    const x = index % SURFACE_SIZE.width
    const y = Math.floor(index / SURFACE_SIZE.width)
    bounds.minX = Math.min(bounds.minX, x)
    bounds.minY = Math.min(bounds.minY, y)
    bounds.maxX = Math.max(bounds.maxX, x + 1)
    bounds.maxY = Math.max(bounds.maxY, y + 1)
  })
  return bounds.minX === Infinity ? null : bounds
}
