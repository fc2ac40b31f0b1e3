import type { CookieEntry, CookieStore } from '../desktop-runtime'
import type { DevtoolsSession } from './devtools-connection'

export interface WindowCookies extends CookieStore {
  /** Copies the cookies into a newly launched browser. */
  attach(browser: DevtoolsSession, page: DevtoolsSession): Promise<void>
  /** Call when the browser has exited. */
  close(): void
}

/** Keeps a copy of the session cookies, because the host can outlive its browser. */
export function createWindowCookies(): WindowCookies {
  const entries = new Map<string, CookieEntry>()
  let open: { browser: DevtoolsSession; page: DevtoolsSession } | undefined

  return {
    async attach(browser, page) {
      open = { browser, page }
      // Set the cookies one by one: one invalid cookie makes the browser reject a whole list.
      const sets = [...entries.values()].map((cookie) =>
        browser.send('Storage.setCookies', { cookies: [cookie] }),
      )
      await Promise.allSettled(sets)
    },
    close() {
      open = undefined
    },
    async get(url) {
      if (!open) return [...entries.values()].filter((entry) => sameHost(entry.url, url))
      const { cookies } = await open.page.send('Network.getCookies', { urls: [url] })
      return cookies.map(({ name, value }) => ({ name, value }))
    },
    async set(cookie) {
      entries.set(entryKey(cookie.url, cookie.name), cookie)
      await open?.browser.send('Storage.setCookies', { cookies: [cookie] })
    },
    async remove(url, name) {
      entries.delete(entryKey(url, name))
      await open?.page.send('Network.deleteCookies', { domain: new URL(url).hostname, name })
    },
  }
}

function entryKey(url: string, name: string): string {
  return `${new URL(url).hostname} ${name}`
}

function sameHost(one: string, other: string): boolean {
  return new URL(one).hostname === new URL(other).hostname
}
