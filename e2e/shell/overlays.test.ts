/*
 * Drives a page of popovers, a modal dialog, toasts and coachmarks with mouse and keyboard, and
 * checks how they stack, close and hand focus back. One browser page serves the whole run and is
 * loaded again before each test, so an overlay left open by one test cannot reach the next. The
 * small helpers read the live page on each call, which lets `expect.poll` repeat them until an
 * overlay has gone or focus has settled.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type FixtureServer, serveFixture } from '../support/serve-fixture'

let fixture: FixtureServer
let page: Page

beforeAll(async () => {
  fixture = await serveFixture(join(import.meta.dirname, 'overlays.fixture.tsx'))
  page = await fixture.browser.newPage({ viewport: { width: 1024, height: 700 } })
})
beforeEach(async () => void (await page.goto(fixture.url)))
// If `serveFixture` throws, `fixture` is still undefined, and the optional call keeps this hook
// from adding an error of its own.
afterAll(() => fixture?.close())

// The last match is the one in the topmost overlay.
const button = (name: string) => page.getByRole('button', { name, exact: true }).last()
const openPopovers = () => page.locator('.ov-popover').count()
const focusedText = () => page.evaluate(() => document.activeElement?.textContent)

test('a nested popover keeps its parent open, and Escape closes one level at a time', async () => {
  await button('outer').click()
  await button('inner').click()
  await page.getByRole('menuitem').click()
  await page.keyboard.press('ArrowDown')
  expect([await openPopovers(), await focusedText()]).toEqual([2, 'last'])

  await page.keyboard.press('Escape')
  await expect.poll(focusedText).toBe('inner')
  expect(await openPopovers()).toBe(1)
  await page.keyboard.press('Escape')
  await expect.poll(focusedText).toBe('outer')
  expect(await openPopovers()).toBe(0)
})

test('a press in the parent closes the child, and one outside commits the focused field', async () => {
  await button('outer').click()
  await button('inner').click()
  await page.getByLabel('field').click()
  await page.keyboard.type('12')
  expect(await openPopovers()).toBe(1)
  // No Enter follows the typed 12, so this press alone must both close the popover and commit the
  // value that `output` shows.
  await page.mouse.click(800, 400)
  await expect.poll(openPopovers).toBe(0)
  expect(await page.locator('output').textContent()).toBe('12')
})

test('popovers and toasts work inside a dialog while the page behind it is inert', async () => {
  await button('modal').click()
  // A click would wait for an element that the dialog covers. An inert element ignores `focus()`,
  // so focus must stay elsewhere.
  await button('guide').evaluate((element) => element.focus())
  expect(await focusedText()).not.toBe('guide')

  await button('outer').click()
  await page.getByLabel('field').click()
  await page.keyboard.press('Escape')
  await expect.poll(openPopovers).toBe(0)
  await button('fail').click()
  await page.getByLabel('关闭错误提示').click()
  await button('fail').click()

  // The alert raised just before must outlive the dialog that this Escape closes.
  await page.keyboard.press('Escape')
  await expect.poll(focusedText).toBe('modal')
  expect(await page.getByRole('alert').isVisible()).toBe(true)

  await button('modal').click()
  await page.mouse.click(10, 690)
  await expect.poll(() => page.locator('dialog').count()).toBe(0)
})

test.each([
  ['guide', 'right'],
  ['corner', 'top'],
])('the coachmark for "%s" opens on the %s, inside the window', async (name, side) => {
  await button(name).click()
  const bubble = page.getByRole('dialog', { name: 'step' })
  const { x, y, width } = (await bubble.boundingBox())!
  expect(await bubble.getAttribute('data-side')).toBe(side)
  // The gaps to the left, top and right edges: a bubble at x 700 with a width of 300 leaves 24 on
  // the right.
  expect(Math.min(x, y, 1024 - x - width)).toBeGreaterThanOrEqual(16)
})
