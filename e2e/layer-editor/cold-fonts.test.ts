/*
 * Checks how text layers behave while their font is still on its way: fitting a pending text,
 * growing a box, and undoing a drag. A held font request lets a test act before the font arrives
 * and decide when it does. Results are read from the saved nodes.
 */
import { expect, onTestFinished, test } from 'vitest'
import { launchWithService } from '../support/launch-with-service'
import { openEditor } from './editor-driver'

const FONT = { family_id: 'noto-sans-sc', family: 'Noto Sans SC', size: 80, weight: 400 }
const FONT_REQUEST = { method: 'GET', path: '/static/layer-fonts/:name' }

/** The fonts that one test has loaded would no longer be cold for the next. */
async function launch() {
  const running = await launchWithService()
  onTestFinished(() => running.close())
  return running
}

test('after a cold start text is fitted, and a box grows when its font arrives', async () => {
  const running = await launch()
  const editor = await openEditor(running, {
    separated: true,
    nodes: [
      {
        id: 'title',
        type: 'text',
        text: '秋日礼盒',
        font: FONT,
        recognition: { source: 'vision' },
        text_fit: 'pending',
        y: 400,
        width: 300,
        height: 60,
      },
    ],
  })
  const savedTitle = async () => (await editor.save()).find(({ id }) => id === 'title')
  // At one em per character, four characters would fit the width of 300 up to size 75, so the
  // height of 60 is what limits the size.
  await expect.poll(async () => (await savedTitle())?.font?.size).toBeCloseTo(41.8, 1)

  const releaseFont = running.service.control.holdNext(FONT_REQUEST)
  await editor.tool('快速加字').click()
  // Eleven of these characters fit on a line; the estimate without the font expects eighteen.
  await editor.properties.getByLabel('文字', { exact: true }).fill(`一\n二\n${'三'.repeat(15)}`)
  // Without the font, fifteen characters count as one line, which makes three lines of 30. With it
  // they wrap after eleven, and the fourth line brings the height to 120.
  expect((await editor.save()).at(-1)?.height).toBe(90)
  releaseFont()
  await expect.poll(async () => (await editor.save()).at(-1)?.height).toBe(120)
})

test('undo restores the place of a text whose new font arrived while it was dragged', async () => {
  const running = await launch()
  const size = { width: 200, height: 96, text_auto_resize: 'width_and_height' } as const
  const editor = await openEditor(running, {
    nodes: [{ id: 'title', type: 'text', text: 'Sale', font: FONT, x: 100, y: 100, ...size }],
  })
  const { keyboard, mouse } = editor.page
  await editor.selectRow('Sale')
  const releaseFont = running.service.control.holdNext(FONT_REQUEST)
  await editor.page.getByRole('combobox', { name: '字体' }).click()
  await keyboard.insertText('宋')
  for (const key of ['ArrowDown', 'Enter']) await keyboard.press(key)
  // The drag starts inside the title, which spans 100 to 300 across and 100 to 196 down, and moves
  // it by 100 in both directions.
  await mouse.move(...(await editor.toClient([150, 150])))
  await mouse.down()
  await mouse.move(...(await editor.toClient([250, 250])), { steps: 4 })
  releaseFont()
  // The font takes a moment to reach the page.
  await editor.nextFrames(60)
  await mouse.up()
  await editor.properties.getByText('思源宋体').waitFor()
  // The words only count two clicks. The first undo takes back the drag, the second the font
  // change, and the late font must not have altered the position that they restore.
  for (const _ of ['font', 'drag']) await editor.tool('撤销').click()
  expect((await editor.save()).at(-1)).toMatchObject({ x: 100, font: { family: 'Noto Sans SC' } })
})
