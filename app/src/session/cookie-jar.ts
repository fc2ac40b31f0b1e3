import type { CookieFile, Cookies } from './cookie-file'
import type { SetCookie } from './set-cookie'

/** A counter that increases with every change to the jar. */
export type JarVersion = number & { readonly unit: 'jar version' }

/**
 * The session's cookies. Callers pass the jar's version from when their request began, so that a
 * slow response cannot overwrite newer changes, such as a sign-out.
 */
export class CookieJar {
  readonly #cookies: Map<string, string>
  readonly #file: CookieFile
  readonly #changedAt = new Map<string, number>()
  #changes = 0
  #sessionStartVersion = 0
  #isSaved = true

  constructor(file: CookieFile) {
    this.#file = file
    this.#cookies = new Map(file.load())
  }

  get cookies(): Cookies {
    return this.#cookies
  }

  version(): JarVersion {
    return this.#changes as JarVersion
  }

  /**
   * Merges a response's cookies. Returns false if they belong to an ended session. `beginsSession`
   * invalidates the responses of all earlier requests.
   */
  mergeCookieJar(cookies: readonly SetCookie[], since: JarVersion, beginsSession = false): boolean {
    if (since < this.#sessionStartVersion) return false
    if (beginsSession) this.#sessionStartVersion = ++this.#changes
    for (const { name, value, removesFromJar } of cookies) {
      this.#change(name, removesFromJar ? undefined : value)
    }
    this.#saveCookieJar()
    return true
  }

  /** Merges the cookies read from the window's store. */
  mergeStoredCookies(cookies: readonly { name: string; value: string }[], since: JarVersion): void {
    if (since < this.#sessionStartVersion) return
    for (const { name, value } of cookies) {
      const isNewer = (this.#changedAt.get(name) ?? 0) > since
      if (name && value && !isNewer && this.#cookies.get(name) !== value) this.#change(name, value)
    }
    this.#saveCookieJar()
  }

  clear(): void {
    this.#sessionStartVersion = ++this.#changes
    this.#isSaved = false
    this.#cookies.clear()
    this.#saveCookieJar()
  }

  #change(name: string, value: string | undefined): void {
    this.#changedAt.set(name, ++this.#changes)
    if (this.#cookies.get(name) === value) return
    this.#isSaved = false
    if (value === undefined) this.#cookies.delete(name)
    else this.#cookies.set(name, value)
  }

  #saveCookieJar(): void {
    if (this.#isSaved) return
    this.#file.save(this.#cookies)
    this.#isSaved = true
  }
}
