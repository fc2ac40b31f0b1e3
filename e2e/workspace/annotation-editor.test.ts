/*
 * Checks the annotation editor by drawing arrows with the mouse, typing notes and reading what the
 * page submits. Each test opens its own page in the shared browser and closes it at the end, so
 * drafts and submissions do not mix. Submitted snapshots are decoded from their data URLs and
 * examined pixel by pixel, in one test against a screenshot of the canvas. Coordinates come in
 * three scales: window pixels for the mouse, snapshot pixels, and fractions of the snapshot or of
 * the image.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AnnotationSubmission } from '../../renderer/workspace/annotations/image-annotation'
import { type FixtureServer, serveFixture } from '../support/serve-fixture'

let fixture: FixtureServer

beforeAll(async () => {
  fixture = await serveFixture(join(import.meta.dirname, 'annotation-editor.fixture.tsx'))
})
afterAll(() => fixture?.close())

test.each([1, 3])(
  'the snapshot matches the screen at pixel ratio %i',
  async (ratio) => {
    const page = await openEditor(ratio)
    // The wheel takes the view away from the fitted one, so the snapshot has to reproduce the view
    // on screen.
    await page.mouse.move(500, 400)
    await page.mouse.wheel(0, 333)
    await drawArrow(page, [400, 300], [600, 400])
    await page.keyboard.type('把这里改成暖色 and make the letters much bigger')
    await page.getByLabel('意见').focus()
    // Hide the editor's own chrome, which is not part of the snapshot.
    await page.addStyleTag({
      content: `.annotation-toolbar, .annotation-hit-area { visibility: hidden }
      .annotation-world { box-shadow: none !important }`,
    })
    const canvas = page.getByLabel('图片批注画布')
    const screen = PNG.sync.read(await canvas.screenshot())
    const { top } = await canvas.evaluate((element) => element.getBoundingClientRect())

    const { draft, annotationSnapshot: snapshot } = await submit(page)
    const snapshotPng = PNG.sync.read(Buffer.from(snapshot!.data_url.split(',')[1]!, 'base64'))
    expect([snapshotPng.width, snapshotPng.height]).toEqual([snapshot!.width, snapshot!.height])
    // The window is 1000 wide, and the snapshot follows the pixel ratio up to 2: ratio 1 gives
    // 1000 pixels, ratio 3 gives 2000.
    expect(snapshotPng.width / 1000).toBe(Math.min(2, ratio))
    expect(mismatchedPixelShare(snapshotPng, screen)).toBeLessThan(0.001)

    // The tip is where the pointer was released, over the image square that the draft names.
    const [arrow] = snapshot!.annotations
    // In the snapshot's annotations the ends are fractions of the snapshot. In the draft, read
    // below, they are fractions of the image.
    const tip = { x: arrow!.endX! * snapshotPng.width, y: arrow!.endY! * snapshotPng.height }
    // A precision of -0.5 allows a difference of about 1.6 pixels.
    expect(tip.x).toBeCloseTo(600 * (snapshotPng.width / 1000), -0.5)
    expect(tip.y).toBeCloseTo((400 - top) * (snapshotPng.width / 1000), -0.5)
    // The arrow runs right and down, so just up and left of the tip lies its red, and just past
    // the tip lies the image.
    expect(colorAt(snapshotPng, tip.x - 2, tip.y - 2)).toEqual([229, 57, 53])
    const { endX, endY } = draft.annotations[0]!
    // Repeats the fixture's color rule. An end at 0.34 and 0.30 falls in column 5, row 3, which is
    // 0, 80, 60.
    const square = [0, Math.floor(endX! * 16) * 16, Math.floor(endY! * 12) * 20]
    expect(colorAt(snapshotPng, tip.x + 5, tip.y + 5)).toEqual(square)
    await page.close()
  },
  60_000,
)

test.each([
  { image: '1600x1000-noise', viewport: { width: 1600, height: 1000 }, ratio: 2 },
  { image: '4000x400', viewport: { width: 1000, height: 800 }, ratio: 1 },
])(
  'the snapshot of $image fits the size limit and has visible arrows',
  async ({ image, viewport, ratio }) => {
    const page = await openEditor(ratio, viewport, image)
    const { width, height } = viewport
    await drawArrow(page, [width / 2 - 100, height / 2], [width / 2 + 100, height / 2])
    await page.keyboard.type('亮')
    const { data_url: url } = (await submit(page)).annotationSnapshot!
    const bytes = Buffer.from(url.split(',')[1]!, 'base64')
    // The limit applies to the decoded bytes. The base64 text in the URL is about a third longer.
    expect(bytes.length).toBeLessThanOrEqual(10 * 1024 * 1024)

    const snapshot = PNG.sync.read(bytes)
    const middle = Math.round(snapshot.width / 2)
    // The arrow is level and centered, so the middle column crosses its shaft. Two rows of the
    // exact red show that scaling has not thinned or blended it away.
    const column = Array.from({ length: snapshot.height }, (_, y) => colorAt(snapshot, middle, y))
    const red = column.filter((color) => color.join() === '229,57,53')
    expect(red.length).toBeGreaterThanOrEqual(2)
    await page.close()
  },
  60_000,
)

test('a note moves into view, and deleting it focuses the canvas', async () => {
  const page = await openEditor(1)
  const canvasElement = page.getByLabel('图片批注画布')
  const canvas = (await canvasElement.boundingBox())!
  const note = page.getByLabel('批注 1 内容')
  const isVisible = async () => {
    const { x, y, width, height } = (await note.boundingBox())!
    const { x: left, y: top } = canvas
    return (
      x >= left && y >= top && x + width <= left + canvas.width && y + height <= top + canvas.height
    )
  }
  // Starts 20 pixels from the right edge and 6 above the canvas bottom, where a note has little
  // room. The three typed lines then make it grow.
  await drawArrow(page, [980, canvas.y + canvas.height - 6], [700, 500])
  expect(await isVisible()).toBe(true)
  await page.keyboard.type('一\n二\n三')
  expect(await isVisible()).toBe(true)

  await page.getByLabel('删除选中批注').click()
  expect(await canvasElement.evaluate((element) => element === document.activeElement)).toBe(true)
  await page.close()
})

test('the draft survives editing, deleting and a failed submission', async () => {
  const page = await openEditor(1)
  const notes = page.getByRole('textbox', { name: /^批注/ })
  // A press without a drag must not create an annotation.
  await page.mouse.click(400, 300)
  expect(await notes.count()).toBe(0)

  await drawArrow(page, [300, 300], [350, 300])
  await page.getByLabel('意见').fill('  整体调亮 ')
  // The feedback comes back trimmed. An arrow without text stays in the draft, but the submission
  // has no snapshot.
  expect(await submit(page)).toEqual({
    sourceId: 'v1',
    draft: { feedback: '整体调亮', annotations: [expect.objectContaining({ text: '' })] },
  })

  await drawArrow(page, [700, 500], [600, 600])
  await page.keyboard.type('留下')
  await page.getByLabel('选择批注').click()
  // Halfway along the first arrow and 6 pixels above its line, so the press must select it without
  // an exact hit. Undo after the deletion must then leave the remaining note's text alone.
  await page.mouse.click(325, 294)
  await page.keyboard.press('Delete')
  await page.keyboard.press('ControlOrMeta+z')
  expect(
    await notes.evaluateAll((fields: HTMLTextAreaElement[]) => fields.map(({ value }) => value)),
  ).toEqual(['留下'])

  // Zoom until the note is out of view: the snapshot must fall back to the fitted view.
  await page.mouse.wheel(0, -900)
  // Set before the click, because the fixture reads it while handling the submission and then
  // deletes it. The `submit` below can therefore succeed with the same draft.
  await page.evaluate(() => {
    window.submitError = '积分不足'
  })
  await page.getByText('发送').click()
  expect(await page.getByRole('alert').textContent()).toBe('积分不足')
  const { annotationSnapshot } = await submit(page)
  const { x, y, width, height } = annotationSnapshot!.image_rect
  // A gap on all four sides means that the whole image lies inside the snapshot.
  expect(Math.min(x, y)).toBeGreaterThan(0)
  expect(x + width).toBeLessThan(annotationSnapshot!.width)
  expect(y + height).toBeLessThan(annotationSnapshot!.height)
  expect(annotationSnapshot!.annotations.map(({ text }) => text)).toEqual(['留下'])
  await page.close()
}, 60_000)

async function openEditor(
  deviceScaleFactor: number,
  viewport = { width: 1000, height: 800 },
  image = '',
): Promise<Page> {
  // The pixel ratio is fixed when a page is created, hence a new page for each call. An empty
  // `image` leaves the fixture's default size.
  const page = await fixture.browser.newPage({ viewport, deviceScaleFactor })
  await page.goto(`${fixture.url}#${image}`)
  await page.waitForSelector('.annotation-marks')
  return page
}

async function drawArrow(page: Page, from: [number, number], to: [number, number]) {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 3 })
  await page.mouse.up()
}

/**
 * Counts the stored submissions before the click, then waits for the entry at that index. With one
 * already stored, it waits for `submissions[1]` and cannot return the old one. A rejected
 * submission is never stored, so it does not shift the index.
 */
async function submit(page: Page): Promise<AnnotationSubmission> {
  const sent = await page.evaluate(() => window.submissions.length)
  await page.getByText('发送').click()
  const submission = await page.waitForFunction((index) => window.submissions[index], sent)
  return (await submission.jsonValue())!
}

function colorAt(png: PNG, x: number, y: number): number[] {
  // Each pixel takes four bytes, and the alpha byte is left out of the result. In a PNG 1000 wide,
  // the point (3, 2) starts at byte 8012. Fractions are cut off first, since a tip rarely falls on
  // a whole pixel.
  const start = (Math.floor(y) * png.width + Math.floor(x)) * 4
  return [...png.data.subarray(start, start + 3)]
}

/** The share of snapshot pixels that have no matching screen pixel within a distance of one. */
function mismatchedPixelShare(snapshotPng: PNG, screen: PNG): number {
  // A snapshot of 2000 pixels against a screen of 3000 gives 1.5.
  const zoom = screen.width / snapshotPng.width
  const toScreen = (value: number, size: number) => Math.min(size - 1, Math.max(0, value * zoom))
  const hasMatch = (x: number, y: number) => {
    const start = (y * snapshotPng.width + x) * 4
    for (let near = 0; near < 9; near++) {
      // `near` walks a 3x3 grid around the pixel's center: 5 means 1.5 across and 0.5 down. At
      // zoom 1.5, x 10 then reads column 17. `toScreen` clamps the result, so border pixels do not
      // read outside the screen.
      const column = Math.floor(toScreen(x - 0.5 + (near % 3), screen.width))
      const row = Math.floor(toScreen(y - 0.5 + Math.floor(near / 3), screen.height))
      const offset = (row * screen.width + column) * 4
      // A channel may differ by up to 60, which absorbs differences in smoothing. One neighbor
      // that agrees in all three channels is enough for a match.
      const differs = [0, 1, 2].some(
        (channel) =>
          Math.abs(snapshotPng.data[start + channel]! - screen.data[offset + channel]!) > 60,
      )
      if (!differs) return true
    }
    return false
  }
  let mismatched = 0
  for (let y = 0; y < snapshotPng.height; y++) {
    for (let x = 0; x < snapshotPng.width; x++) if (!hasMatch(x, y)) mismatched++
  }
  return mismatched / (snapshotPng.width * snapshotPng.height)
}
