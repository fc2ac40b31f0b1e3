import type { WindowSettings } from '../desktop-runtime'

/** Shown until the first page has loaded. */
export function blankPageHtml({ title, backgroundColor }: WindowSettings): string {
  return `<!doctype html><title>${title}</title><body style="background:${backgroundColor}">`
}

/** The blank page as a URL with which a browser can be launched. */
export function blankPageDataUrl(settings: WindowSettings): string {
  // Until the page has loaded, the window's title is this URL without its scheme. The spaces move
  // the text out of sight.
  return `data:${' '.repeat(200)}text/html,${encodeURIComponent(blankPageHtml(settings))}`
}
