import { expect, onTestFinished, test } from 'vitest'
import { launchWithService } from '../support/launch-with-service'
import { openEditor } from './editor-driver'

const FONT = { family_id: 'noto-sans-sc', family: 'Noto Sans SC', size: 80, weight: 400 }
const FONT_REQUEST = { method: 'GET', path: '/static/layer-fonts/:name' }

test('after a cold start text is fitted, and a box grows when its font arrives', async () => {
  const running = await launchWithService()
  onTestFinished(() => running.close())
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
  await expect.poll(async () => (await savedTitle())?.font?.size).toBeCloseTo(41.8, 1)

  const releaseFont = running.service.control.holdNext(FONT_REQUEST)
  await editor.tool('快速加字').click()
  // Eleven of these characters fit on a line; the estimate without the font expects eighteen.
  await editor.properties.getByLabel('文字', { exact: true }).fill(`一\n二\n${'三'.repeat(15)}`)
  expect((await editor.save()).at(-1)?.height).toBe(90)
  releaseFont()
  await expect.poll(async () => (await editor.save()).at(-1)?.height).toBe(120)
})
