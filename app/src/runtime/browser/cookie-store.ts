import type { CookieEntry, CookieStore } from '../desktop-runtime'
import type { DevtoolsSession } from './devtools-connection'

export interface WindowCookies extends CookieStore {
  /** Hands the cookies to a newly started browser, before its first page. */
  openIn(browser: DevtoolsSession, page: DevtoolsSession): Promise<void>
  /** The browser has ended. */
  close(): void
}

/** Cookies without expiry end with the browser, but the application lives on: it keeps them here. */
export function createWindowCookies(): WindowCookies {
  const entries = new Map<string, CookieEntry>()
  let open: { browser: DevtoolsSession; page: DevtoolsSession } | undefined

  return {
    async openIn(browser, page) {
      open = { browser, page }
      // One at a time: the browser takes none of a list that holds one it refuses.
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
      await open?.page.send('Network.deleteCookies', { url, name })
    },
  }
}

function entryKey(url: string, name: string): string {
  return `${new URL(url).hostname} ${name}`
}

function sameHost(one: string, other: string): boolean {
  return new URL(one).hostname === new URL(other).hostname
}
