import type { Locator } from 'playwright-core'
import { PNG } from 'pngjs'
import type { EditorDriver, Position } from './editor-driver'

const CANVAS_LABELS = { source: '原图编辑画布', clean: '背景修复画布' }
const SELECTION_LABELS = { source: '原图矩形选择区域', clean: '背景图矩形选择区域' }

type Surface = keyof typeof CANVAS_LABELS

export function decodePngUrl(dataUrl: string): PNG {
  return PNG.sync.read(Buffer.from(dataUrl.split(',')[1]!, 'base64'))
}

/** A repair canvas once it has loaded, whether it is shown or not. */
function loadedCanvas({ page }: EditorDriver, surface: Surface): Locator {
  return page.locator(`[aria-label="${CANVAS_LABELS[surface]}"][data-ready="1"] canvas`)
}

/** The SHA-1 of a repair canvas's RGBA bytes. Hashing is much faster than transferring them. */
export function hashRepairCanvas(editor: EditorDriver, surface: Surface): Promise<string> {
  return loadedCanvas(editor, surface).evaluate(async (canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    return new Uint8Array(await crypto.subtle.digest('SHA-1', data)).join()
  })
}

export async function readRepairCanvas(editor: EditorDriver, surface: Surface): Promise<PNG> {
  const canvas = loadedCanvas(editor, surface)
  return decodePngUrl(await canvas.evaluate((element: HTMLCanvasElement) => element.toDataURL()))
}

/** Selects the tool unless it is active, and waits until the canvas takes strokes. */
export async function chooseRepairTool(editor: EditorDriver, name: string): Promise<void> {
  const button = editor.tool(name)
  if ((await button.getAttribute('aria-pressed')) !== 'true') await button.click()
  await editor.page.locator('.repair-brush-layer').waitFor()
  // A fitted image then makes room for the tool's options.
  await editor.nextFrames(3)
}

/** Drags a selection and copies it with the button. The selection tool must be on. */
export async function copyRegion(
  { page, document }: EditorDriver,
  surface: Surface,
  from: Position,
  to: Position,
): Promise<void> {
  const area = (await page.getByLabel(SELECTION_LABELS[surface]).boundingBox())!
  const zoom = area.width / document.canvas.width
  const moveTo = ([x, y]: Position) => page.mouse.move(area.x + x * zoom, area.y + y * zoom)
  await moveTo(from)
  await page.mouse.down()
  await moveTo(to)
  await page.mouse.up()
  await page.getByRole('button', { name: '复制', exact: true }).click()
  await page.getByRole('button', { name: '粘贴复制区域', exact: true }).waitFor()
}
