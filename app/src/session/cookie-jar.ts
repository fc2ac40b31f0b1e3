import type { CookieFile, Cookies } from './cookie-file'
import type { SetCookie } from './set-cookie'

/** A moment in the jar's life, counted in changes. */
export type JarMoment = number & { readonly unit: 'jar changes' }

/**
 * The cookies of the remote session. Whoever brings cookies says when it began to fetch them: what
 * has changed since then is newer and stays, above all a sign-out.
 */
export class CookieJar {
  readonly #cookies: Map<string, string>
  readonly #file: CookieFile
  readonly #changedAt = new Map<string, number>()
  #changes = 0
  #sessionBegan = 0
  #isSaved = true

  constructor(file: CookieFile) {
    this.#file = file
    this.#cookies = new Map(file.load())
  }

  get cookies(): Cookies {
    return this.#cookies
  }

  now(): JarMoment {
    return this.#changes as JarMoment
  }

  /**
   * Takes the cookies of a service answer; false when they belong to a session that is over. With
   * a new session, answers to older requests no longer count.
   */
  takeAnswer(cookies: readonly SetCookie[], since: JarMoment, beginsSession = false): boolean {
    if (since < this.#sessionBegan) return false
    if (beginsSession) this.#sessionBegan = ++this.#changes
    for (const { name, value, removesFromJar } of cookies) {
      this.#change(name, removesFromJar ? undefined : value)
    }
    this.#save()
    return true
  }

  /** Takes what the window's own store holds. */
  takeStored(cookies: readonly { name: string; value: string }[], since: JarMoment): void {
    if (since < this.#sessionBegan) return
    for (const { name, value } of cookies) {
      const isNewer = (this.#changedAt.get(name) ?? 0) > since
      if (name && value && !isNewer && this.#cookies.get(name) !== value) this.#change(name, value)
    }
    this.#save()
  }

  empty(): void {
    this.#sessionBegan = ++this.#changes
    this.#isSaved = false
    this.#cookies.clear()
    this.#save()
  }

  #change(name: string, value: string | undefined): void {
    this.#changedAt.set(name, ++this.#changes)
    if (this.#cookies.get(name) === value) return
    this.#isSaved = false
    if (value === undefined) this.#cookies.delete(name)
    else this.#cookies.set(name, value)
  }

  #save(): void {
    if (this.#isSaved) return
    this.#file.save(this.#cookies)
    this.#isSaved = true
  }
}
