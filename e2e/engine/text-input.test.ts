/*
 * Checks text editing through the hidden textarea that has the focus during an edit: typing, input
 * method composition, undo and the clipboard. Each test starts by double-clicking the first word,
 * which selects it, so the next input replaces it. The last test opens the same page inside the
 * desktop application, where clipboard reads are denied.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { launchWithService } from '../support/launch-with-service'
import { type EnginePages, serveEnginePage } from './engine-page'

let pages: EnginePages
beforeAll(async () => {
  pages = await serveEnginePage()
})
afterAll(() => pages?.close())

const textOf = (page: Page) => page.evaluate(() => engine.editor.getNode('text')?.text)
const focusedTag = (page: Page) => page.evaluate(() => document.activeElement?.tagName)

/** Adds "alpha beta" and double-clicks its first word. */
async function editFirstWord(page: Page, rotation = 0): Promise<void> {
  const { w, e } = await page.evaluate(async (rotation) => {
    const size = { x: 200, y: 200, width: 300, height: 50, fontSize: 40 }
    engine.add('TEXT', { id: 'text', text: 'alpha beta', rotation, ...size })
    await engine.drawn()
    return engine.handlesOf('text')
  }, rotation)
  // A point 15 % of the way from one handle to the other falls into the first word at both
  // rotations used here, because the handles turn with the node.
  await page.mouse.dblclick(w.x + (e.x - w.x) * 0.15, w.y + (e.y - w.y) * 0.15)
  // Keys typed before the textarea has the focus would not reach the edit.
  await expect.poll(() => focusedTag(page)).toBe('TEXTAREA')
}

test('a click into a rotated text moves the caret; Escape commits one undo step', async () => {
  const page = await pages.open()
  await editFirstWord(page, 90)
  expect(
    await page
      .locator('textarea')
      .evaluate((area) => [getComputedStyle(area).opacity, area.getBoundingClientRect().width]),
  ).toEqual(['0', 1])
  // Replaces the selected "alpha".
  await page.keyboard.type('one')
  // This click is past the end of the line, which runs down the page.
  await page.mouse.click(350, 350)
  await expect.poll(() => focusedTag(page)).toBe('TEXTAREA')
  // The click put the caret behind "beta", so the mark lands at the end.
  await page.keyboard.type('!')
  await page.keyboard.press('Escape')
  expect([
    await textOf(page),
    await focusedTag(page),
    await page.locator('textarea').count(),
  ]).toEqual(['one beta!', 'CANVAS', 0])
  // Both pieces of typing go back at once, since the whole edit is a single step.
  await page.evaluate(() => engine.editor.undoAction())
  expect(await textOf(page)).toBe('alpha beta')
})

test("Chinese through the browser's input method is committed once, or canceled", async () => {
  const page = await pages.open()
  await page.evaluate(() => engine.loadChineseFont())
  await editFirstWord(page)
  const session = await page.context().newCDPSession(page)
  const compose = (text: string) =>
    session.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })

  await compose('ni')
  // Each composition replaces the one before it, so the text holds "nihao" and not "ninihao".
  await compose('nihao')
  // During a composition this key must leave both the text and the composition alone.
  await page.keyboard.press('Home')
  expect(await textOf(page)).toBe('nihao beta')
  // Commits the composition: the characters take the place of "nihao".
  await session.send('Input.insertText', { text: '你好' })
  expect(await textOf(page)).toBe('你好 beta')

  await compose('shi')
  expect(await textOf(page)).toBe('你好shi beta')
  // An empty composition cancels, so "shi" disappears and the caret stays where it was.
  await compose('')
  await page.keyboard.type('x')
  expect(await textOf(page)).toBe('你好x beta')

  // An undo ends the edit first, and so reverts what was typed.
  await page.evaluate(() => engine.editor.undoAction())
  expect([await textOf(page), await page.locator('textarea').count()]).toEqual(['alpha beta', 0])
})

test('copy, cut and paste work by keys inside the application, which denies clipboard reads', async () => {
  const running = await launchWithService({
    environment: {
      NODE_ENV: 'development',
      ORVANTA_DESKTOP_RENDERER_URL: new URL(pages.url).origin,
    },
  })
  onTestFinished(() => running.close())
  const { page } = running.application
  // The page sets `engine` only after its asynchronous start.
  await page.waitForFunction(() => 'engine' in window)
  await editFirstWord(page)
  // Confirms that reads are denied, so the pastes below cannot depend on them.
  await expect(page.evaluate(() => navigator.clipboard.readText())).rejects.toThrow()

  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
    return textOf(page)
  }
  expect(await press('ControlOrMeta+c', 'End', 'ControlOrMeta+v')).toBe('alpha betaalpha')
  // Nothing is selected after the paste, so the cut changes nothing.
  expect(await press('ControlOrMeta+x')).toBe('alpha betaalpha')
  // Cuts the last "a" and pastes it at the start, which leaves the caret behind it.
  expect(await press('Shift+ArrowLeft', 'ControlOrMeta+x', 'Home', 'ControlOrMeta+v')).toBe(
    'aalpha betaalph',
  )

  // A paste event made by hand supplies a Windows line break, which must arrive as a single "\n".
  await page.locator('textarea').evaluate((area) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', '1\r\n2')
    area.dispatchEvent(new ClipboardEvent('paste', { clipboardData }))
  })
  expect(await textOf(page)).toBe('a1\n2alpha betaalph')
})
