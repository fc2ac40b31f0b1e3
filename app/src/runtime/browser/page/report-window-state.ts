/*
 * Turns the window's focus, resize and visibility events into reports; a resize is reported once
 * 250 ms pass without another, so a steady drag sends one message.
 */
import type { PageReport } from '../page-report'

const RESIZE_DEBOUNCE_MS = 250

export function reportWindowState(report: (message: PageReport) => void): void {
  let resizeTimer = 0
  window.addEventListener('focus', () => report({ type: 'focus' }))
  window.addEventListener('resize', () => {
    clearTimeout(resizeTimer)
    resizeTimer = window.setTimeout(() => report({ type: 'resized' }), RESIZE_DEBOUNCE_MS)
  })
  document.addEventListener('visibilitychange', () =>
    report({ type: 'visibility', hidden: document.hidden }),
  )
}
