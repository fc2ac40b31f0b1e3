/*
 * Checks SVG in both directions in a real browser: files placed on the canvas, and text exported
 * as markup and measured by the browser's own layout.
 */
import { afterAll, expect, test } from 'vitest'
import { screenshot, serveEnginePage } from './engine-page'

const pages = await serveEnginePage()
afterAll(() => pages.close())

test("SVG files are read by the page's XML parser, and a malformed one is skipped", async () => {
  const page = await pages.open()
  const names = await page.evaluate(async () => {
    const { editor } = engine
    const opening = '<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100">'
    const circle = '<circle cx="50" cy="50" r="50" fill="red"/>'
    const files = [
      new File([`${opening}${circle}</svg>`], 'whole.svg'),
      new File([`${opening}${circle}<g`], 'truncated.svg'),
    ]
    await editor.placeFiles(files, 300, 300)
    return editor.graph.getChildren(editor.state.currentPageId).map(({ name }) => name)
  })
  expect(names).toEqual(['whole'])
  // The circle would miss this pixel if its bounding box started here, so red also shows that the
  // image is centered on the given point.
  expect((await screenshot(page)).colorAt(300, 300)).toEqual([255, 0, 0])
})

test('the browser aligns exported text to the same side as the canvas', async () => {
  const page = await pages.open()
  const sides = await page.evaluate(() =>
    ['Hello', 'שלום'].flatMap((text) =>
      (['LEFT', 'RIGHT'] as const).map((textAlignHorizontal) => {
        const id = engine.add('TEXT', { text, textAlignHorizontal, width: 200, height: 20 })
        const host = document.body.appendChild(document.createElement('div'))
        // The browser measures only text that is rendered, so the markup goes into the document
        // first.
        host.innerHTML = engine.editor.copySelectionAsSVG([id])!
        const { x, width } = host.querySelector('text')!.getBBox()
        // The box is 200 wide, so a text centered at x = 30 gives index 0, left, and one at 170
        // gives index 1, right.
        return ['left', 'right'][Math.floor((x + width / 2) / 100)]
      }),
    ),
  )
  // For the right-to-left Hebrew word the sides are swapped: LEFT puts it on the right.
  expect(sides).toEqual(['left', 'right', 'right', 'left'])
})
