/*
 * Tests separating an image into texts and a background: the reveal of the result, restarts after
 * different failures, reopening during the work, and an image without text. `start` clicks the
 * button and waits for the waiting card, after which `finish` steps the service to the end, so
 * they must run in that order. Failures and spoiled results are armed on the service before the
 * step or click that meets them. The application is shared by the tests, so the motion setting is
 * put back before each one.
 */
import { PNG } from 'pngjs'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { LayerDocumentSeed } from '../../local-service/layers/seed-document'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { type EditorDriver, navigateInPage, openEditor } from './editor-driver'

const POSTER: LayerDocumentSeed = { poster: 'persimmon-cover', size: { width: 600, height: 800 } }
const WAITING = '正在分离文字和背景图层'
const FAILURE = '分离图层失败，积分已退回'
const INPUTS_CHANGED = '模型、提示词或原图已变化，请重新发起完整分离。'
/** The first result loads three Chinese fonts, which is slow on a busy machine. */
const STEP_TIMEOUT_MS = 60_000

let running: ApplicationWithService

beforeAll(async () => {
  running = await launchWithService()
  running.application.page.setDefaultTimeout(STEP_TIMEOUT_MS)
})
// The first test turns animations on for the shared page. Without this they would stay on in the
// tests after it.
beforeEach(() => running.application.page.emulateMedia({ reducedMotion: 'reduce' }))
afterAll(() => running?.close())

/** The button's name ends with its credits. */
const separationButton = (editor: EditorDriver, label: string) => editor.button(`${label} 20`)

async function start(editor: EditorDriver, label = 'AI 图层分离'): Promise<void> {
  await separationButton(editor, label).click()
  await editor.page.getByText(WAITING).waitFor()
}

/**
 * Two steps complete a separation, and the service must already have one running for this
 * document.
 */
async function finish({ document }: EditorDriver): Promise<void> {
  await running.service.control.stepSeparation(document.id)
  await running.service.control.stepSeparation(document.id)
}

test('a result is revealed with its texts fitted and their colors corrected', {
  timeout: 2 * STEP_TIMEOUT_MS,
}, async () => {
  const editor = await openEditor(running, POSTER)
  const { page } = editor
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  // Holds the reveal at its start; a busy machine could miss all of it.
  const session = await page.context().newCDPSession(page)
  await session.send('Animation.setPlaybackRate', { playbackRate: 0 })
  // Makes the service return texts with a wrong color and 1.5 times their size, so that the editor
  // has something to correct.
  running.service.control.spoilNextSeparation({ fill: '#2050FF', sizeFactor: 1.5 })
  await start(editor)
  await finish(editor)

  await page.getByText('图文分离完成').waitFor()
  const workspace = page.locator('.layer-success-comparison')
  // With the animations frozen, the workspace must be inert and the guide must not be shown yet.
  expect(await workspace.getAttribute('inert')).not.toBeNull()
  expect(await editor.button('跳过引导').count()).toBe(0)
  // `closeTo` accepts a difference below half of 10 to the power 0.3, which is just under 1. A
  // size of 24.9 passes and 25 does not.
  const corrected = {
    fill: '#F4E6C6',
    font: { size: expect.closeTo(24, -0.3) },
    text_fit: 'done',
    color_check: { status: 'corrected', original_fill: '#2050FF' },
  }
  expect(editor.lastSavedNodes().filter((node) => node.color_check)).toMatchObject([
    corrected,
    corrected,
  ])

  // Lets the frozen reveal run on, at ten times its normal speed.
  await session.send('Animation.setPlaybackRate', { playbackRate: 10 })
  await separationButton(editor, '重新分离').waitFor()
  expect(await workspace.evaluate((it) => it.getAnimations({ subtree: true }).length)).toBe(0)
  await editor.button('跳过引导').click()
  await editor.tool('撤销').click()
  // One undo must bring back the color that the service sent, so the correction is a step of its
  // own in the history.
  const undone = await editor.save()
  expect(undone.find(({ text }) => text === '四十天')?.fill).toBe('#2050FF')
})

test('a separation can be restarted after a failure, a cancel or a rejected retry', async () => {
  const editor = await openEditor(running, POSTER)
  const { page } = editor
  const { control } = running.service
  // Kept to show that a failed separation leaves the picture as it was.
  const before = await editor.colorAt([300, 600])
  await start(editor)
  control.failSeparation(editor.document.id)
  await page.getByText(FAILURE).waitFor()
  expect(await editor.colorAt([300, 600])).toBe(before)

  await start(editor, '重试图层分离')
  expect(await page.getByText(FAILURE).count()).toBe(0)
  await editor.button('取消').click()
  const path = '/api/v2/layer-separations/:id/retry'
  // Only the next retry is refused with a conflict. The label of the button then changes, and the
  // following start begins a full separation.
  control.failNext({ path, status: 409, code: 'CONFLICT', message: INPUTS_CHANGED })
  await separationButton(editor, '重试图层分离').click()
  await editor.alert.getByText(INPUTS_CHANGED).waitFor()

  await start(editor, '重新分离')
  expect(await editor.alert.count()).toBe(0)
  // A partial failure delivers texts and still counts as failed, so the new row, the retry button
  // and the message must all appear.
  control.spoilNextSeparation({ partialFailure: true })
  await finish(editor)
  await editor.row('四十天').waitFor()
  await separationButton(editor, '重试图层分离').waitFor()
  await page.getByText(FAILURE).waitFor()
  await navigateInPage(page, '/agent')
  // The message belongs to the editor and must go away when the user leaves it.
  await expect.poll(() => page.getByText(FAILURE).count()).toBe(0)
})

test('a document opened during its separation shows the card, then the result', async () => {
  const editor = await openEditor(running, { ...POSTER, separated: true })
  await start(editor, '重新分离')
  // Nothing steps the separation while the editor is closed, so it is still running when the
  // document is opened again.
  await navigateInPage(editor.page, '/agent')
  await editor.open()
  await editor.page.getByText(WAITING).waitFor()
  await finish(editor)
  await separationButton(editor, '重新分离').waitFor()
  // Nodes without a color check add nothing to the list, so the comparison also requires exactly
  // two checked texts.
  const checks = editor.lastSavedNodes().flatMap(({ color_check }) => color_check?.status ?? [])
  expect(checks).toEqual(['passed', 'passed'])
})

test('an uploaded image without text separates into its background alone', async () => {
  const photo = new PNG({ width: 300, height: 200 })
  // The four bytes repeat over the whole buffer, which makes each pixel an opaque #336699. The
  // same color must come back from the editor at the end.
  photo.data.fill(Buffer.from([0x33, 0x66, 0x99, 0xff]))
  const image = `data:image/png;base64,${PNG.sync.write(photo).toString('base64')}`
  const editor = await openEditor(running, { image })
  await start(editor)
  await finish(editor)
  await separationButton(editor, '重新分离').waitFor()
  expect(await editor.colorAt([150, 100])).toBe('#336699')
  expect(await editor.alert.count()).toBe(0)
})
