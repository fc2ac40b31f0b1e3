/*
 * Checks the pure geometry behind the editor: arrow bending, note layout, camera fitting, zooming
 * and the mapping to snapshot coordinates. The expected numbers follow from the constants in those
 * modules, so changing a margin or a clamp means recalculating them.
 */
import { expect, test } from 'vitest'
import { zoomAbout } from './annotation-camera'
import { arrowControlPoint } from './arrow-shape'
import {
  annotationBounds,
  fitAnnotationCamera,
  fitCameraBesideOverlays,
} from './fit-annotation-camera'
import type { ImageAnnotation } from './image-annotation'
import { noteBoxLayout } from './note-box-layout'
import { mapAnnotationsToSnapshot } from './render-annotation-snapshot'

const large = { width: 2000, height: 1500 }
const small = { width: 400, height: 300 }
const viewport = { width: 1000, height: 800 }

/**
 * The id comes from the start point, so two arrows in one test need different starts.
 */
function arrow(x: number, y: number, endX: number, endY: number, text = ''): ImageAnnotation {
  return { id: `${x}-${y}`, tool: 'arrow', x, y, endX, endY, text }
}

// The bow is 0.16 of the length, clamped to 0.035–0.09. A length of 0.4 gives 0.064, so y is 0.5 −
// 0.064 = 0.436; a length of 0.1 is raised to 0.035 and a length of 1 is cut to 0.09.
test.each([
  ['to the right', arrow(0.2, 0.5, 0.6, 0.5), { x: 0.4, y: 0.436 }],
  ['to the left', arrow(0.6, 0.5, 0.2, 0.5), { x: 0.4, y: 0.436 }],
  ['by the minimum when it is short', arrow(0.5, 0.5, 0.6, 0.5), { x: 0.55, y: 0.465 }],
  ['by the maximum when it is long', arrow(0, 0.5, 1, 0.5), { x: 0.5, y: 0.41 }],
  ['of no length', arrow(0.5, 0.5, 0.5, 0.5), { x: 0.5, y: 0.5 }],
])('bends an arrow %s', (_, annotation, { x, y }) => {
  const control = arrowControlPoint(annotation)
  expect(control.x).toBeCloseTo(x)
  expect(control.y).toBeCloseTo(y)
})

// A blank line counts in full: three lines on the small image are 79 high against 37 for one, 21
// for each extra line.
test.each([
  ['four characters', '改成暖色', large, 177.5, 72.25, ['改成暖色']],
  ['40 letters', 'a'.repeat(40), large, 675, 128.5, ['a'.repeat(28), 'a'.repeat(12)]],
  ['no text', '', small, 78.8, 37, ['']],
  ['a blank line', '上\n\n下', small, 78.8, 79, ['上', '', '下']],
  [
    'a narrow image',
    '一二三四五六七八',
    { width: 200, height: 900 },
    120,
    58,
    ['一二三四五六七', '八'],
  ],
])('lays out a note with %s', (_, text, image, width, height, lines) => {
  const box = noteBoxLayout(text, image)
  expect(box.width).toBeCloseTo(width)
  expect(box.height).toBeCloseTo(height)
  expect(box.lines).toEqual(lines)
})

test('fits an image with and without a toolbar', () => {
  const camera = fitAnnotationCamera(viewport, large, [])
  // The width decides: (1000 − 48) / 2000 = 0.476. The image is then 714 high, which leaves (800 −
  // 714) / 2 = 43 above it.
  expect(camera.scale).toBeCloseTo(0.476)
  expect([camera.x, camera.y]).toEqual([expect.closeTo(24), expect.closeTo(43)])
  // The inset of 60 leaves the same 1000×800 free, so the camera just moves right by 60.
  const beside = fitCameraBesideOverlays(
    { width: 1060, height: 800 },
    { left: 60, top: 0 },
    large,
    [],
  )
  expect(beside).toEqual({ ...camera, x: camera.x + 60 })
})

test('fits notes that overhang the image and do not scale with it', () => {
  // The first note is centered on the left edge; the second hangs below the bottom edge, and its
  // tip lies outside too.
  const notes = [arrow(0, 0.5, 0.5, 0.5, '靠左的批注'), arrow(0.9, 1, 0.9, 1.2, '靠下的批注')]
  const camera = fitAnnotationCamera(viewport, large, notes)
  const bounds = annotationBounds(large, notes, camera.scale)
  expect(camera.x + bounds.left).toBeGreaterThan(23.9)
  expect(camera.y + bounds.top + bounds.height).toBeLessThan(776.1)
  // One axis must fill its space, 952 or 752, or a larger scale would have fit.
  expect(bounds.width > 951.9 || bounds.height > 751.9).toBe(true)
  // A viewport too small for the notes still shows the image.
  expect(fitAnnotationCamera({ width: 150, height: 300 }, large, notes).scale).toBeGreaterThan(0.02)
})

test('zooming keeps the given point in place', () => {
  // The point lies 100 pixels right of the camera's x. Doubling the scale makes that 200, so x
  // becomes 110 − 200 = −90.
  const camera = zoomAbout({ x: 10, y: 20, scale: 0.5 }, 1, { x: 110, y: 20 })
  expect(camera).toEqual({ x: -90, y: 20, scale: 1 })
  expect(zoomAbout(camera, 100, { x: 0, y: 0 }).scale).toBe(8)
})

test('maps arrows to snapshot coordinates and clamps them', () => {
  const rect = { x: 100, y: 50, width: 800, height: 600 }
  const [mapped] = mapAnnotationsToSnapshot([arrow(-0.5, 0.5, 0.5, 1)], rect, {
    width: 1000,
    height: 700,
  })
  // The start maps to (100 − 400) / 1000 = −0.3 and is clamped to 0; the tip's y maps to (50 +
  // 600) / 700.
  expect(mapped).toMatchObject({ x: 0, y: 0.5, endX: 0.5, endY: 650 / 700 })
})
