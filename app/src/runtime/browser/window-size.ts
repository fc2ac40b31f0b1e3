import type { Protocol } from 'devtools-protocol'
import type { WindowSettings } from '../desktop-runtime'
import type { AttachedPage } from './attach-page'
import type { DevtoolsSession } from './devtools-connection'

/** Leaves room for a title bar that the window manager draws outside the bounds. */
const RESTORED_MARGIN = 40

interface WorkArea {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

/** Maximizes a new window that is larger than the free area of its screen. */
export async function fitOntoScreen(
  { browser, page, targetId }: AttachedPage,
  { width, height }: WindowSettings,
): Promise<void> {
  const area = await readWorkArea(page)
  if (width <= area.width && height <= area.height) return
  const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId })
  const setBounds = (bounds: Protocol.Browser.Bounds) =>
    browser.send('Browser.setWindowBounds', { windowId, bounds })
  // The bounds that the window has once the user restores it.
  await setBounds({
    left: area.left + RESTORED_MARGIN,
    top: area.top + RESTORED_MARGIN,
    width: Math.min(width, area.width - 2 * RESTORED_MARGIN),
    height: Math.min(height, area.height - 2 * RESTORED_MARGIN),
  })
  await setBounds({ windowState: 'maximized' })
}

/** Enlarges a window that is smaller than its minimum size, as far as its screen allows. */
export async function enforceMinimumSize(
  { browser, page, targetId }: AttachedPage,
  { minWidth, minHeight }: WindowSettings,
): Promise<void> {
  const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId })
  const { windowState, left = 0, top = 0, width = 0, height = 0 } = bounds
  if (windowState !== 'normal' || (width >= minWidth && height >= minHeight)) return
  const area = await readWorkArea(page)
  const size = {
    width: Math.max(width, Math.min(minWidth, area.width)),
    height: Math.max(height, Math.min(minHeight, area.height)),
  }
  // Growing must not push the lower right behind the taskbar.
  const position = {
    left: Math.min(left, area.left + area.width - size.width),
    top: Math.min(top, area.top + area.height - size.height),
  }
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { ...position, ...size } })
}

/** The window's screen without taskbars, in the units of the window's bounds. */
async function readWorkArea(page: DevtoolsSession): Promise<WorkArea> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `({
      left: screen.availLeft,
      top: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    })`,
    returnByValue: true,
  })
  return result.value
}
