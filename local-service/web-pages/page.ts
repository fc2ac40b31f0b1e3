import type { ServiceAnswer } from '../http/route'
import { type Html, html } from './html'
import { PAGE_STYLE } from './page-style'

const FLAME =
  'M11.8 1.1C20.6 3.5 27 10.5 27 19.5A11 11 0 1 1 6.47 14C9.27 9.15 14.4 6.9 11.8 1.1ZM14.03 11.85C18.16 12.98 21.17 16.27 21.17 20.5A5.17 5.17 0 1 1 11.52 17.91C12.84 15.64 15.25 14.58 14.03 11.85Z'
const WORDMARK = [
  {
    left: 0,
    outline:
      'M402 746L134 746L134 134L402 134L402 42L42 42L42 838L402 838ZM396 676Q355 417 230 217L158 263Q273 447 308 676ZM238 616L414 282L338 242L162 576ZM637 872Q604 672 507 539L433 593Q516 708 543 872ZM546 746L887 746L822 519L734 545L765 654L546 654ZM702 598Q702 197 495 -12L429 52Q610 235 610 598ZM695 440Q737 199 890 53L826 -13Q651 153 601 440Z',
  },
  {
    left: 23.92,
    outline:
      'M257 838L257 420Q257 157 102 -13L30 53Q159 195 159 420L159 838ZM166 838L685 838L685 216Q685 137 756 137L793 137L793 268L891 268L891 39L756 39Q587 39 587 216L587 740L166 740ZM510 446Q510 410 484 384Q458 358 422 358Q386 358 360 384Q334 410 334 446Q334 482 360 508Q386 534 422 534Q458 534 484 508Q510 482 510 446Z',
  },
]

const BRAND = html`<a class="brand" href="/" aria-label="OrvantaAI">
  <span class="tile"><svg viewBox="0 0 32 32"><path fill="#fff" fill-rule="evenodd" d="${FLAME}"/></svg></span>
  <svg viewBox="0 0 48 33" fill="#22201c">${WORDMARK.map(
    ({ left, outline }) =>
      html`<path transform="translate(${left} 28) scale(0.026 -0.026)" d="${outline}"/>`,
  )}</svg>
</a>`

interface PageOptions {
  status?: number
  /** A page for one task: no way elsewhere, one narrow column. */
  narrow?: boolean
  /** Inside the desktop client the frame around the page has the brand and the ways. */
  embedded?: boolean
}

export function page(title: string, content: Html, options: PageOptions = {}): ServiceAnswer {
  const { status = 200, narrow, embedded } = options
  const ways = html`<a href="/index">发现设计师</a><a href="/home/tools/layer-editor">图层编辑</a><a href="/settings">账号</a>`
  const { markup } = html`<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<link rel="icon" href="data:,">
<title>${title} · OrvantaAI</title>
<style>${{ markup: PAGE_STYLE }}</style>
${!embedded && html`<header>${BRAND}${!narrow && ways}</header>`}
<main class="${narrow && 'narrow'}">${content}</main>
</html>`
  return {
    status,
    headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' },
    body: markup,
  }
}

export function seeOther(location: string, setCookie?: string): ServiceAnswer {
  return {
    status: 303,
    headers: { Location: location, ...(setCookie && { 'Set-Cookie': setCookie }) },
    body: '',
  }
}
