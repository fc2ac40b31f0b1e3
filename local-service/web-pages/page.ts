/*
 * Wraps page content in the shared HTML shell and builds redirect responses. Titles and content
 * pass through the html tag, so plain strings are escaped and only Html values go in as markup.
 */
import type { ServiceResponse } from '../http/route'
import { lockup } from '../static-images/brand'
import { type Html, html } from './html'
import { PAGE_STYLE } from './page-style'

const BRAND = html`<a class="brand" href="/" aria-label="OrvantaAI">
  <svg width="97" height="36">${{ markup: lockup(0, 0, 36) }}</svg>
</a>`

interface PageOptions {
  status?: number
  /** A single-task page: one narrow column without navigation. */
  narrow?: boolean
  /** Omits the header, because the desktop client provides brand and navigation. */
  embedded?: boolean
}

export function page(title: string, content: Html, options: PageOptions = {}): ServiceResponse {
  const { status = 200, narrow, embedded } = options
  // When narrow is not set this is undefined or false, which the html tag renders as an empty
  // class.
  const width = narrow && 'narrow'
  const navigation = html`<a href="/index">发现设计师</a><a href="/home/tools/layer-editor">图层编辑</a><a href="/settings">账号</a>`
  const { markup } = html`<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<link rel="icon" href="data:,">
<title>${title} · OrvantaAI</title>
<style>${{ markup: PAGE_STYLE }}</style>
${!embedded && html`<header class="${width}">${BRAND}${!narrow && navigation}</header>`}
<main class="${width}">${content}</main>
</html>`
  return {
    status,
    headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' },
    body: markup,
  }
}

/**
 * Status 303 makes the browser follow with a GET, so reloading after a form post does not send the
 * form again. Without setCookie no such header is added.
 */
export function seeOther(location: string, setCookie?: string): ServiceResponse {
  return {
    status: 303,
    headers: { Location: location, ...(setCookie && { 'Set-Cookie': setCookie }) },
    body: '',
  }
}
