/*
 * Provides the baseline side of the comparisons: a headless browser with a new, empty profile, and
 * a loopback server with one static page and one small JSON reply. The server has to start first,
 * because the browser needs its URL. Callers must close both.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from '../../app/src/runtime/browser/find-browser.mjs'
import { connectToPage } from '../support/launch-application'

/** The baseline: the same browser on a static page, without the application. */
export async function openBareBrowser(url: string, attachAfterMs = 0) {
  const profile = mkdtempSync(join(tmpdir(), 'orvanta-bare-'))
  // With port 0, Chromium picks a free debugging port and prints its address on stderr, the one
  // stream that is piped.
  const browser = spawn(
    findBrowser()!,
    [
      '--headless=new',
      '--no-first-run',
      '--remote-debugging-port=0',
      '--window-size=1440,900',
      `--user-data-dir=${profile}`,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      `--app=${url}`,
    ],
    { stdio: ['ignore', 'ignore', 'pipe'] },
  )
  const { page, browser: driver } = await connectToPage(browser, attachAfterMs)
  return {
    page,
    async close() {
      // Listening starts before the close command, so that a quick exit is not missed. The profile
      // is deleted only once the process has ended.
      const exited = new Promise((resolve) => browser.once('exit', resolve))
      await (await driver.newBrowserCDPSession()).send('Browser.close')
      await exited
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

export async function startStaticPage() {
  const server = createServer((request, response) => {
    const isCall = request.url === '/call'
    response.setHeader('Content-Type', isCall ? 'application/json' : 'text/html')
    response.end(isCall ? '{"ok":true}' : '<title>Bare</title><h1>Static page</h1>')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    close() {
      server.close()
      // close() only refuses new connections; active ones would keep the server open.
      server.closeAllConnections()
    },
  }
}
