import type { CookieEntry, CookieStore } from '../desktop-runtime'

/** The cookies of a single site. The methods are properties, so that tests can replace them. */
export class MemoryCookies implements CookieStore {
  readonly entries = new Map<string, CookieEntry>()

  get = async (_url: string): Promise<{ name: string; value: string }[]> => [
    ...this.entries.values(),
  ]

  set = async (cookie: CookieEntry): Promise<void> => {
    this.entries.set(cookie.name, cookie)
  }

  remove = async (_url: string, name: string): Promise<void> => {
    this.entries.delete(name)
  }
}
