import type { CookieEntry, CookieStore } from '../desktop-runtime'

/** The cookies of a single site. The methods are properties, so that tests can replace them. */
export class MemoryCookies implements CookieStore {
  entries: CookieEntry[] = []

  get = async (url: string): Promise<{ name: string; value: string }[]> =>
    this.entries.filter(({ path }) => new URL(url).pathname.startsWith(path))

  set = async (cookie: CookieEntry): Promise<void> => {
    const others = this.entries.filter(
      ({ name, path }) => name !== cookie.name || path !== cookie.path,
    )
    this.entries = [...others, cookie]
  }

  remove = async (_url: string, name: string): Promise<void> => {
    this.entries = this.entries.filter((entry) => entry.name !== name)
  }
}
