/*
 * Exercises the layer editor the way a user does: on the canvas, in the properties panel, with
 * shortcuts and with IME input. The tests share one application and its service, and each opens a
 * document of its own choice, mostly the title and the badge. They act through the editor driver
 * in document coordinates, then check the saved nodes, the fields, the layer rows or the painted
 * colors. Recorded requests can therefore stem from an earlier test.
 */
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { LayerNodeSeed } from '../../local-service/layers/seed-document'
import { TO_TEXT_END, TO_TEXT_START } from '../support/caret-keys'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { type EditorDriver, navigateInPage, openEditor, SAVE_REQUEST } from './editor-driver'

const FONT = {
  family_id: 'noto-sans-sc',
  family: 'Noto Sans SC',
  size: 80,
  weight: 400,
  italic: false,
}
/** The title's characters are 80 pixels wide. */
const TITLE: LayerNodeSeed = {
  id: 'title',
  type: 'text',
  text: '秋日礼盒',
  font: FONT,
  fill: '#FFFFFF',
  x: 80,
  y: 80,
  width: 640,
  height: 96,
}
/**
 * The tests rely on a size of 200 by 100, so the badge reaches from about 500 to 700 across and
 * from 500 to 600 down. The fraction in x would reveal a field that writes back a rounded value.
 */
const BADGE: LayerNodeSeed = { id: 'badge', type: 'rectangle', fill: '#00FF00', x: 500.56, y: 500 }

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

function open(separated = false): Promise<EditorDriver> {
  return openEditor(running, { separated, nodes: [TITLE, BADGE] })
}

async function savedNode(editor: EditorDriver, id: string) {
  return (await editor.save()).find((node) => node.id === id)
}

/** Selects the title and clicks after its last character. */
async function editTitle(editor: EditorDriver): Promise<void> {
  await editor.selectRow('秋日礼盒')
  // The four characters end at 80 + 4 * 80 = 400, so 560 lies behind them but still inside the
  // box, which ends at 720. The height 128 is the middle of the box.
  await editor.click([560, 128])
}

function bluePng(): Buffer {
  const png = new PNG({ width: 60, height: 60 })
  // The four bytes are repeated over the whole buffer, which makes each pixel opaque blue.
  png.data.fill(Buffer.from([0, 0, 255, 255]))
  return PNG.sync.write(png)
}

test('edits are restored after leaving by Back right after making them', async () => {
  const editor = await open(true)
  const { page } = editor
  const before = await editor.screenshot()

  await editTitle(editor)
  await editor.compose(['s', 'shang', 'shang shi'], '上市')
  // Six characters of 80 pixels now stand before the caret, which puts it at x 560; 176 is the
  // bottom of the box.
  const [caretX, caretY] = await editor.toClient([80 + 6 * 80, 80 + 96])
  const imeAnchor = page.locator('body > textarea')
  // The hidden textarea takes the IME input, so it has to follow the caret for the candidate
  // window to appear beside it.
  await expect
    .poll(async () => Math.abs((await imeAnchor.boundingBox())!.x - caretX))
    .toBeLessThan(2)
  expect(Math.abs((await imeAnchor.boundingBox())!.y - caretY)).toBeLessThan(12)

  // Two presses select the two composed characters, so underline, size and color apply to them
  // alone.
  await page.keyboard.press('Shift+ArrowLeft')
  await page.keyboard.press('Shift+ArrowLeft')
  await editor.button('下划线').click()
  await editor.setField('字号', 50)
  await editor.button('填充颜色').click()
  await editor.button('red').click()
  await editor.button('关闭颜色选择器').click()
  // Now all six characters are selected and their values differ: the panel shows two colors, a
  // mixed underline and an empty size.
  await page.keyboard.press('Control+a')
  await editor.properties.getByText('混合 · 2 色').waitFor()
  expect(await editor.button('下划线').getAttribute('aria-pressed')).toBe('mixed')
  expect(await editor.field('字号').inputValue()).toBe('')
  await page.keyboard.press('Escape')

  // The drag ends off the image, where the pointer has left the canvas element too.
  await editor.drag([690, 550], [830, 650])
  await editor.addImage(bluePng())
  await editor.row('图片').waitFor()
  await editor.selectRow('无字背景')
  expect([await editor.colorAt([30, 30]), await editor.colorAt([790, 650])]).toEqual([
    '#0000FF',
    '#00FF00',
  ])
  const edited = await editor.screenshot()
  // Without this check the comparison after reopening would also pass if the edits had never been
  // painted.
  expect(edited.data.equals(before.data)).toBe(false)

  // No explicit save comes before this, so leaving the editor must not lose the edits.
  await page.goBack()
  await editor.open()
  await editor.row('秋日礼盒上市').waitFor()
  await expect.poll(async () => (await editor.screenshot()).data.equals(edited.data)).toBe(true)
})

test('a second writer stops saving and editing until the document is reloaded', async () => {
  const editor = await open()
  // This write goes through the API and past the editor: the stored revision moves on while the
  // editor still holds the old one, so its next save conflicts.
  await editor.page.evaluate(async ({ id, revision, document }) => {
    const nodes = document.nodes.map((node) =>
      node.id === 'title' ? { ...node, text: '别处' } : node,
    )
    const body = { base_revision: revision, document: { ...document, nodes } }
    await window.orvantaDesktop!.api.request({
      method: 'PATCH',
      path: `/api/v2/layer-documents/${id}`,
      body,
    })
  }, editor.document)

  // The move gives the editor something to save, and leaving for the workspace brings the conflict
  // to light.
  await editor.drag([600, 550], [300, 300])
  await editor.button('工作空间').click()
  await editor.alert.getByText('文档已在其他窗口更新').waitFor()
  for (const control of [editor.button('保存冲突'), editor.tool('撤销'), editor.field('X')]) {
    expect(await control.isDisabled()).toBe(true)
  }
  // The badge now covers 200 to 400 across and 250 to 350 down. If this drag back still worked,
  // the point checked next would no longer be green.
  await editor.drag([300, 300], [600, 550])
  expect(await editor.colorAt([260, 280])).toBe('#00FF00')

  await editor.button('刷新文档').click()
  await editor.row('别处').waitFor()
  expect(await editor.alert.count()).toBe(0)
})

test('number fields write only what was typed, to the layer it was typed for', async () => {
  const editor = await open()
  await editor.selectRow('badge')
  // X is entered and left without typing, so it must keep 500.56.
  await editor.field('X').click()
  // An opacity of 150 percent is limited to 100, which is saved as 1.
  await editor.setField('不透明度', 150)
  // Neither the 7 given up with Escape nor the emptied field may change the height, which stays
  // 100.
  await editor.field('高').fill('7')
  await editor.field('高').press('Escape')
  await editor.field('高').fill('')
  // With Shift the arrow key adds 10, from 200 to 210.
  await editor.field('宽').press('Shift+ArrowUp')
  // Full-width digits are read as 42. Nothing confirms them before the click selects the title, so
  // they must go to the badge while the field goes on to show the title's 80.
  await editor.field('Y').fill('４２')
  await editor.click([120, 128])
  expect(await editor.field('Y').inputValue()).toBe('80')
  expect(await savedNode(editor, 'badge')).toMatchObject({
    x: 500.56,
    y: 42,
    width: 210,
    height: 100,
    opacity: 1,
  })

  // The title is selected now, and no Enter follows: going back has to apply the typed rotation as
  // well as save it.
  await editor.field('旋转').fill('15')
  running.service.control.clearRequests()
  await editor.page.goBack()
  await expect
    .poll(() => editor.lastSavedNodes().find(({ id }) => id === 'title')?.rotation)
    .toBe(15)
})

test('a font size typed for selected characters is applied to them by a click on the canvas', async () => {
  const editor = await open()
  await editTitle(editor)
  await editor.page.keyboard.press('Shift+ArrowLeft')
  await editor.field('字号').fill('40')
  // This point lies on the badge, so the click also ends the editing of the title. The size must
  // still reach the selected character, the range from 3 up to but excluding 4, while the title's
  // own size stays 80.
  await editor.click([600, 550])
  expect(await savedNode(editor, 'title')).toMatchObject({
    font: { size: 80 },
    style_runs: [{ start: 3, end: 4, font: { size: 40 } }],
  })
})

test('a drag in the color picker is one undo step, and a bad hex value changes nothing', async () => {
  const editor = await open()
  const { page } = editor
  await editor.selectRow('badge')
  await editor.button('填充颜色').click()
  const hex = page.getByLabel('HEX 色值')
  // Five digits are no valid color. The two undo steps at the end lead from the drag to FF00AA and
  // then straight to 00FF00, so this attempt left no step behind.
  await hex.fill('#12345')
  await hex.press('Enter')
  await page.getByText('请输入 3 位或 6 位 HEX 色值。').waitFor()
  // Three digits are doubled one by one: f0a becomes FF00AA.
  await hex.fill('f0a')
  await hex.press('Enter')

  // The drag passes through gray and black, which have no hue, and ends on the pure color.
  const plane = page.getByRole('group', { name: '饱和度与明度' })
  await plane.hover()
  const { x, y, width, height } = (await plane.boundingBox())!
  await page.mouse.down()
  await page.mouse.move(x - 10, y + height + 10, { steps: 3 })
  // Positions beyond the plane count as its edge. The right edge at half height means full
  // saturation at half brightness, and with the hue kept FF00AA becomes 800055.
  await page.mouse.move(x + width + 10, y + height / 2, { steps: 3 })
  await page.mouse.up()
  expect(await hex.inputValue()).toBe('800055')

  // One undo passes over all the intermediate colors of the drag.
  await page.keyboard.press('Control+z')
  expect(await hex.inputValue()).toBe('FF00AA')
  await page.keyboard.press('Control+z')
  expect(await hex.inputValue()).toBe('00FF00')
})

test('keys go to the text being edited or to a field before they are shortcuts', async () => {
  const editor = await open()
  const { keyboard } = editor.page
  await editTitle(editor)
  // After the button is used, the keys must still go to the text: Backspace removes the last
  // character, and r, o and t are typed instead of choosing tools.
  await editor.button('缩小画布').click()
  await keyboard.press('Backspace')
  await keyboard.type('rot')
  await editor.row('秋日礼rot').waitFor()
  // This single undo restores the removed character along with taking back the typed letters, as
  // the text checked below shows.
  await keyboard.press('Control+z')

  await editor.properties.getByRole('textbox', { name: '文字' }).focus()
  await keyboard.press(TO_TEXT_START)
  await keyboard.press('Delete')
  await keyboard.type('ho')
  await editor.row('ho日礼盒').waitFor()
  // The typed o would have chosen the ellipse tool as a shortcut.
  expect(await editor.canvas.getAttribute('data-active-tool')).toBe('SELECT')

  await editor.selectRow('badge')
  // With a layer selected and no text in editing, the same keys are shortcuts: Delete removes the
  // badge, and o picks the ellipse for the drag.
  await keyboard.press('Delete')
  await keyboard.press('o')
  await editor.drag([100, 400], [300, 500])
  // The filter drops nodes without a parent, which leaves the layers inside the tree.
  const layers = (await editor.save()).filter((node) => node.parent_id)
  expect(layers).toMatchObject([{ id: 'title' }, { type: 'ellipse', name: '圆形' }])
})

test('undo and redo keep the caret in the text until the text is removed', async () => {
  const editor = await open()
  const { keyboard } = editor.page
  await editTitle(editor)
  // Undo and redo bring back ab with the caret behind it, so Backspace removes b and r follows a.
  for (const key of ['ArrowLeft', 'a', 'b', 'Control+z', 'Control+Shift+z', 'Backspace', 'r']) {
    await keyboard.press(key)
  }
  await editor.row('秋日礼ar盒').waitFor()
  // The two undos lead back to the original text with the caret before its last character, so
  // Backspace takes the third one.
  for (const key of ['Control+z', 'Control+z', 'Backspace', 'Escape']) await keyboard.press(key)
  await editor.row('秋日盒').waitFor()

  await editor.tool('文字').click()
  await editor.click([100, 300])
  // A new text has nothing to redo, and pressing the keys for it must not end the editing. The
  // toolbar's undo then removes a but leaves the caret, so bo lands in the same text.
  for (const key of ['Control+Shift+z', 'a']) await keyboard.press(key)
  await editor.tool('撤销').click()
  await keyboard.type('bo')
  await editor.row('bo').waitFor()
  await keyboard.press('Escape')

  await keyboard.press('t')
  await editor.click([100, 400])
  // The first undo removes the letter and the second the text itself. With no caret left, r is a
  // shortcut again and picks the rectangle.
  for (const key of ['a', 'Control+z', 'Control+z', 'r']) await keyboard.press(key)
  await editor.canvas.and(editor.page.locator('[data-active-tool="RECTANGLE"]')).waitFor()
})

test("the panel's text field and the toolbar undo the same steps, one for each composition", async () => {
  const editor = await open()
  await editor.selectRow('秋日礼盒')
  const field = editor.properties.getByRole('textbox', { name: '文字' })
  await field.press(TO_TEXT_END)
  await editor.compose(['s', 'shang', "shang'shi"], '上市')
  await editor.compose(['l', 'le'], '了')
  // A composition that ends empty adds no step, so the first undo takes back the one before it.
  await editor.compose(['z', 'zhong'], '')
  await field.press('Control+z')
  expect(await field.inputValue()).toBe('秋日礼盒上市')
  await editor.tool('撤销').click()
  await expect.poll(() => field.inputValue()).toBe('秋日礼盒')

  await field.press(TO_TEXT_START)
  // Here undo takes back only b, so c is typed after a.
  for (const key of ['a', 'b', 'Control+z', 'c']) await editor.page.keyboard.press(key)
  expect(await field.inputValue()).toBe('ac秋日礼盒')
})

test("a correction pasted into the panel's text field keeps the colors of the words, also when redone", async () => {
  // The run covers characters 4 to 7, the price 9,99. The correction adds a letter further on, so
  // these positions stay valid.
  const style_runs = [{ start: 4, end: 8, fill: '#FF0000' }]
  const title = { ...TITLE, text: 'Nur 9,99 bis Sontag', style_runs }
  const editor = await openEditor(running, { nodes: [title] })
  await editor.selectRow(title.text)
  const search = editor.page.getByLabel('搜索文字')
  // The search field only serves to put the corrected text on the clipboard with real key presses.
  await search.fill('Nur 9,99 bis Sonntag')
  for (const key of ['Control+a', 'Control+c']) await search.press(key)
  const field = editor.properties.getByRole('textbox', { name: '文字' })
  // The paste replaces the whole text; undo and redo then check that redoing brings the colored
  // run back too.
  for (const key of ['Control+a', 'Control+v', 'Control+z', 'Control+y']) await field.press(key)
  expect(await savedNode(editor, 'title')).toMatchObject({
    text: 'Nur 9,99 bis Sonntag',
    style_runs,
  })
})

test('IME input continues on the canvas after a panel control was used', async () => {
  const editor = await open()
  const { page, properties } = editor
  await editTitle(editor)
  const uses = {
    一: () => editor.setField('字号', 40),
    二: () => properties.getByLabel('启用阴影').check(),
    三: async () => {
      await editor.button('填充颜色').click()
      await editor.button('关闭颜色选择器').click()
    },
  }
  for (const [character, use] of Object.entries(uses)) {
    await use()
    // Composed input goes to the focused element, so the hidden textarea must have regained the
    // focus first. Waiting for attached does not require it to be visible.
    await page.locator('body > textarea:focus').waitFor({ state: 'attached' })
    await editor.compose(['y'], character)
  }
  await editor.row('秋日礼盒一二三').waitFor()
})

test('undo and redo are enabled only while there is a step to take', async () => {
  const editor = await open()
  const enabled = () => Promise.all(['撤销', '重做'].map((name) => editor.tool(name).isEnabled()))
  expect(await enabled()).toEqual([false, false])
  await editor.drag([600, 550], [300, 300])
  expect(await enabled()).toEqual([true, false])
  await editor.tool('撤销').click()
  expect(await enabled()).toEqual([false, true])
  // The click blurs the field and then removes it from the panel.
  await editor.selectRow('badge')
  // The typed value is still unconfirmed when the click away from both layers ends the selection.
  // A single undo must leave nothing more to undo, so blur and removal together made one step.
  await editor.field('X').fill('90')
  await editor.click([700, 750])
  await editor.tool('撤销').click()
  expect(await enabled()).toEqual([false, true])
  // A double click adds one text.
  await editor.tool('快速加字').dblclick()
  await editor.tool('撤销').click()
  expect(await enabled()).toEqual([false, true])
  await editTitle(editor)
  await editor.page.keyboard.type('a')
  await editor.tool('撤销').click()
  await editor.row('秋日礼盒').waitFor()
})

test('choosing a font from the list offers its weights', async () => {
  const editor = await open()
  const { page } = editor
  await editor.selectRow('秋日礼盒')
  await page.getByRole('combobox', { name: '字体' }).click()
  await page.keyboard.insertText('宋')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await editor.properties.getByText('思源宋体').waitFor()
  await page.getByRole('combobox', { name: '字重' }).selectOption('粗体 900')
  // The combined locator matches the bold button only once it is pressed, so this waits for the
  // weight to take effect.
  await editor.button('粗体').and(page.locator('[aria-pressed="true"]')).waitFor()
  expect((await savedNode(editor, 'title'))?.font).toMatchObject({
    family: 'Noto Serif SC',
    weight: 900,
  })
})

test('a failed save keeps the editor open; a new project name reaches the sidebar', async () => {
  const editor = await open()
  const { page } = editor
  await page.getByTitle('点击编辑项目名称').click()
  await page.keyboard.insertText('中秋海报')
  await page.keyboard.press('Enter')
  await editor.button('中秋海报').waitFor()

  // One save fails, so the first click on the workspace stays in the editor and the second can
  // save and leave.
  running.service.control.failNext({ ...SAVE_REQUEST, status: 500, message: '服务繁忙。' })
  // Locking the badge is the change that has to survive the failed save.
  await editor.toggleRow('badge', '锁定')
  await editor.button('工作空间').click()
  await editor.alert.getByText('服务繁忙。').waitFor()
  await editor.button('工作空间').click()
  await page.locator('.desktop-sidebar').getByText('中秋海报').waitFor()
  expect(editor.lastSavedNodes().find(({ id }) => id === 'badge')?.locked).toBe(true)
})

test('a document that cannot be read gets a message and is never saved', async () => {
  const { control } = running.service
  // The parent names no node in the document, which makes the tree unreadable for the editor.
  const document = await control.seedLayerDocument({ nodes: [{ ...BADGE, parent_id: 'missing' }] })
  const { page } = running.application
  await navigateInPage(page, `/agent/layer-editor/${document.id}`)
  await page.getByText('图层树包含无法解析的父节点。').waitFor()
  await page.goBack()
  // The service also recorded the saves of earlier tests, so the requests are narrowed down to
  // this document. They are read after leaving, a moment at which the editor saves.
  expect(control.requests(SAVE_REQUEST).filter(({ path }) => path.includes(document.id))).toEqual(
    [],
  )
})
