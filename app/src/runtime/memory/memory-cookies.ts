import type { CookieEntry, CookieStore } from '../desktop-runtime'

/** The cookies of one site; a test may put another function in place of each. */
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
