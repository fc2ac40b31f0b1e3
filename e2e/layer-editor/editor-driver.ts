import type { Locator, Page } from 'playwright-core'
import { PNG } from 'pngjs'
import type { LayerDocument, LayerDocumentBody, LayerNode } from '../../contract/layer-document'
import type { LayerDocumentSeed } from '../../local-service/layers/seed-document'
import type { ApplicationWithService } from '../support/launch-with-service'

export const SAVE_REQUEST = { method: 'PATCH', path: '/api/v2/layer-documents/:id' }

/** A position in the document's pixels, unless its name says `client`. */
export type Position = readonly [x: number, y: number]

/** Seeds a document and opens it in the application's window. */
export async function openEditor(
  running: ApplicationWithService,
  seed: LayerDocumentSeed = {},
): Promise<EditorDriver> {
  const editor = new EditorDriver(running, await running.service.control.seedLayerDocument(seed))
  await editor.open()
  return editor
}

/** Unlike `page.goto`, this keeps the loaded library and fonts, and an open editor saves first. */
export async function navigateInPage(page: Page, path: string): Promise<void> {
  await page.locator('.desktop-shell').waitFor()
  const canvases = await page.locator('.layer-editor-canvas').elementHandles()
  await page.evaluate((path) => {
    history.pushState(null, '', path)
    dispatchEvent(new PopStateEvent('popstate'))
  }, path)
  for (const canvas of canvases) await page.waitForFunction((it) => !it.isConnected, canvas)
}

/** Presses the save button until everything is saved; the autosave may get there first. */
export async function saveDocument(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    document.querySelector<HTMLElement>('[data-save-state="dirty"] > button')?.click()
    return document.querySelector('[data-save-state="saved"]')
  })
}

/** Uses the editor's screen as a user does. */
export class EditorDriver {
  readonly page: Page
  readonly canvas: Locator
  readonly properties: Locator
  readonly alert: Locator

  constructor(
    private readonly running: ApplicationWithService,
    /** The document as it was seeded. */
    readonly document: LayerDocument,
  ) {
    this.page = running.application.page
    this.canvas = this.page.getByLabel('图层编辑画布')
    this.properties = this.page.getByRole('complementary', { name: '属性' })
    this.alert = this.page.locator('.layer-alert-bar')
  }

  async open(): Promise<void> {
    await navigateInPage(this.page, `/agent/layer-editor/${this.document.id}`)
    await this.waitUntilReady()
  }

  /**
   * Waits for the editor and closes the guide shown for the first document with texts to review.
   */
  async waitUntilReady(): Promise<void> {
    await this.page.locator('.layer-editor-host:not([inert])').waitFor({ state: 'attached' })
    // The guide waits for the repair canvas.
    await this.page.locator('[data-ready="0"]').waitFor({ state: 'detached' })
    await this.nextFrames(3)
    const skipGuide = this.button('跳过引导')
    if (await skipGuide.isVisible()) await skipGuide.click()
  }

  async nextFrames(count = 2): Promise<void> {
    await this.page.evaluate(async (count) => {
      for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame)
    }, count)
  }

  button(name: string): Locator {
    return this.page.getByRole('button', { name, exact: true })
  }

  tool(name: string): Locator {
    return this.page.getByRole('toolbar').getByRole('button', { name, exact: true })
  }

  field(name: string): Locator {
    return this.page.getByRole('spinbutton', { name, exact: true })
  }

  async setField(name: string, value: number | string): Promise<void> {
    await this.field(name).fill(String(value))
    await this.field(name).press('Enter')
  }

  /** A row of the layer list, by its name or a text layer's text. */
  row(label: string): Locator {
    return this.page.locator('.layer-row', { has: this.page.getByText(label, { exact: true }) })
  }

  async selectRow(label: string): Promise<void> {
    await this.row(label).getByText(label, { exact: true }).click()
    await this.row(label).and(this.page.locator('[data-selected="true"]')).waitFor()
  }

  /** Presses a row's eye or lock, which show on hover. */
  async toggleRow(label: string, action: '隐藏' | '显示' | '锁定' | '解锁'): Promise<void> {
    await this.row(label).hover()
    await this.row(label)
      .getByRole('button', { name: new RegExp(`^${action}`) })
      .click()
  }

  /** Where the current view shows the document, in client pixels. */
  async imageBounds() {
    const image =
      '.single-canvas-shadow, .layer-comparison-panel > .canvas-host[data-current="true"]'
    return (await this.page.locator(image).boundingBox())!
  }

  async toClient([x, y]: Position): Promise<Position> {
    const bounds = await this.imageBounds()
    const zoom = bounds.width / this.document.canvas.width
    return [bounds.x + x * zoom, bounds.y + y * zoom]
  }

  async click(position: Position, clickCount = 1): Promise<void> {
    await this.page.mouse.click(...(await this.toClient(position)), { clickCount })
  }

  async drag(from: Position, to: Position): Promise<void> {
    const { mouse } = this.page
    const [clientFrom, clientTo] = [await this.toClient(from), await this.toClient(to)]
    await mouse.move(...clientFrom)
    await mouse.down()
    await mouse.move(...clientTo, { steps: 4 })
    await mouse.up()
  }

  /** Composes like an input method: each spelling replaces the last, then `text` is committed. */
  async compose(spellings: string[], text: string): Promise<void> {
    const session = await this.page.context().newCDPSession(this.page)
    for (const spelling of spellings) {
      const caret = { selectionStart: spelling.length, selectionEnd: spelling.length }
      await session.send('Input.imeSetComposition', { text: spelling, ...caret })
    }
    await session.send('Input.insertText', { text })
    await session.detach()
  }

  async addImage(buffer: Buffer): Promise<void> {
    const fileInput = this.page.getByRole('toolbar').locator('input[type="file"]')
    await fileInput.setInputFiles({ name: 'image.png', mimeType: 'image/png', buffer })
  }

  /** What the current view shows of the document. */
  async screenshot(): Promise<PNG> {
    await this.nextFrames()
    return PNG.sync.read(await this.page.screenshot({ clip: await this.imageBounds() }))
  }

  /** The color on screen, as "#RRGGBB". */
  async colorAt(position: Position): Promise<string> {
    return this.colorAtClient(await this.toClient(position))
  }

  async colorAtClient([x, y]: Position): Promise<string> {
    await this.nextFrames()
    const { data } = PNG.sync.read(
      await this.page.screenshot({ clip: { x, y, width: 1, height: 1 } }),
    )
    return `#${data.subarray(0, 3).toString('hex').toUpperCase()}`
  }

  /** Saves and returns the layers that the service received. */
  async save(): Promise<LayerNode[]> {
    await saveDocument(this.page)
    return this.lastSavedNodes()
  }

  lastSavedNodes(): LayerNode[] {
    const body = this.running.service.control.requests(SAVE_REQUEST).at(-1)?.body
    return (body as { document: LayerDocumentBody } | undefined)?.document.nodes ?? []
  }
}
