import { createStore, type StoreApi } from 'zustand/vanilla'
import { availableLocales, baseLocale, type Locale, matchBrowserLocale } from './locales'

const storageKey = 'tessaline-locale'

export type ReadonlyStore<State> = Pick<StoreApi<State>, 'getState' | 'subscribe'>

/** What the locale is chosen from; `window` is one. */
export interface LocaleEnvironment {
  readonly localStorage?: Pick<Storage, 'getItem' | 'setItem'>
  readonly navigator?: { readonly languages?: readonly string[]; readonly language?: string }
}

interface LocaleSelection {
  /** The user's choice, or without one the browser's preferred language. */
  activeLocale: ReadonlyStore<string>
  /** Chooses and remembers a locale; an empty code returns to the browser's language. */
  setLocale(code: string): void
}

export function createLocaleSelection(environment: LocaleEnvironment): LocaleSelection {
  const resolve = (storedLocale: string | undefined) => storedLocale || browserLocale(environment)
  const activeLocale = createStore(() => resolve(readStoredLocale(environment)))
  return {
    activeLocale,
    setLocale(code) {
      writeStoredLocale(environment, code)
      activeLocale.setState(resolve(code))
    },
  }
}

function browserLocale({ navigator }: LocaleEnvironment): Locale {
  if (navigator?.languages?.length) return matchBrowserLocale(navigator.languages)
  return matchBrowserLocale([navigator?.language || baseLocale])
}

function readStoredLocale(environment: LocaleEnvironment): Locale | undefined {
  try {
    const stored = environment.localStorage?.getItem(storageKey)
    return availableLocales.find((code) => code === stored)
  } catch {
    // Blocked storage throws a SecurityError; the browser's language decides then.
    return undefined
  }
}

function writeStoredLocale(environment: LocaleEnvironment, code: string): void {
  try {
    environment.localStorage?.setItem(storageKey, code)
  } catch {
    // With blocked or full storage the choice still holds until the page closes.
  }
}
