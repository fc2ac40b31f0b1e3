/*
 * Checks that text set in an installed font keeps that font in the PNG export, by comparing the
 * width of the exported ink with the width the browser measures for the same font. The cases share
 * one launched application through `running`. Each opens black text on a white image and picks a
 * family that the machine reports. The ink is measured after the font is chosen, after a reload,
 * and once more after local fonts are switched off, when the width must no longer match.
 */
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { keysOf } from '../../engine/document/records/plain-data'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { type EditorDriver, openEditor } from './editor-driver'
import { exportFile } from './export-driver'

// Each family is much wider than the substitute font. Windows and macOS come with the first ones; on
// Debian scripts/setup.mjs installs the last.
const FAMILIES = {
  'a font file': ['Courier New', 'Liberation Mono', 'DejaVu Serif'],
  // None is the first font of its file.
  'a font collection': ['NSimSun', 'Menlo', 'Noto Sans Mono CJK SC'],
}
const TEXT = 'Little lilies'
const FONT_SIZE = 80
const SIZE = { width: 900, height: 200 }
const SUBSTITUTE_HINT = '本地字体未启用，当前使用替代字体预览。'

let running: ApplicationWithService

beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

function whiteImage(): string {
  const image = new PNG(SIZE)
  image.data.fill(255)
  return `data:image/png;base64,${PNG.sync.write(image).toString('base64')}`
}

async function exportedInkWidth(editor: EditorDriver): Promise<number> {
  await editor.click([890, 190])
  const { data, width } = PNG.sync.read((await exportFile(running.application, 'png')).bytes)
  // The bounds start crossed over, so the first dark pixel sets both. An export without any ink
  // gives a negative width, which cannot pass for a match.
  let [left, right] = [width, 0]
  for (let pixel = 0; pixel < data.length / 4; pixel++) {
    // Red alone decides, which is enough for black on white. Edge pixels lighter than 200 do not
    // count as ink.
    if (data[pixel * 4]! > 200) continue
    left = Math.min(left, pixel % width)
    right = Math.max(right, (pixel % width) + 1)
  }
  return right - left
}

test.for(keysOf(FAMILIES))(
  'text uses an installed family from %s, also after a restart, until local fonts are switched off',
  async (source, { skip }) => {
    const font = { family: 'Noto Sans SC', size: FONT_SIZE, weight: 400 }
    const editor = await openEditor(running, {
      image: whiteImage(),
      nodes: [
        { id: 'text', type: 'text', text: TEXT, font, fill: '#000000', x: 20, y: 20, width: 860 },
      ],
    })
    const { page, properties } = editor
    const installed = await page.evaluate(async () =>
      (await window.queryLocalFonts!()).map(({ family }) => family),
    )
    const family = FAMILIES[source].find((name) => installed.includes(name))
    if (!family) return skip(`None of ${FAMILIES[source].join(', ')} is installed.`)
    const expectedWidth = await page.evaluate(
      ({ text, font }) => {
        const context = Object.assign(new OffscreenCanvas(1, 1).getContext('2d')!, { font })
        // The left extent counts leftwards from the origin, so it is negative when the ink starts
        // to the right of it. With -5 and 600 the ink is 595 pixels wide, without the blank space
        // that an advance width would include.
        const { actualBoundingBoxLeft, actualBoundingBoxRight } = context.measureText(text)
        return actualBoundingBoxLeft + actualBoundingBoxRight
      },
      { text: TEXT, font: `${FONT_SIZE}px "${family}"` },
    )
    const widthError = async () => Math.abs((await exportedInkWidth(editor)) - expectedWidth)
    const fontField = properties.getByRole('combobox', { name: '字体' })

    await editor.selectRow(TEXT)
    await properties.getByRole('switch').click()
    await fontField.click()
    await page.getByRole('option', { name: `${family} 本地`, exact: true }).click()
    await fontField.getByText(family).waitFor()
    expect(await widthError()).toBeLessThan(3)

    await page.reload()
    await editor.waitUntilReady()
    expect(await widthError()).toBeLessThan(3)

    await editor.selectRow(TEXT)
    await properties.getByRole('switch').click()
    await properties.getByText(SUBSTITUTE_HINT).waitFor()
    const question = page.getByRole('dialog').filter({ hasText: `“${TEXT}”（${family}）` })
    // The question may appear only once the export is under way, and the export may wait for the
    // answer. Both therefore run together, as awaiting one before starting the other could block.
    const [error] = await Promise.all([widthError(), question.getByText('确定').click()])
    expect(error).toBeGreaterThan(20)
  },
)
