import { createStore } from 'zustand/vanilla'
import type { ReadonlyStore } from './locale-selection'
import { baseLocale } from './locales'
import { type BaseMessages, buildMessages, type Messages, type Translations } from './messages'

/** One locale's translations by group name. */
type Catalog = Readonly<Record<string, Translations>>

export type CatalogLoaders = ReadonlyMap<string, () => Promise<{ default: Catalog }>>

/**
 * A group's messages in the active locale. Only a group with a subscriber loads translations and
 * follows the locale; it keeps the texts it has until the new ones arrive.
 */
export type MessageGroup<Base extends BaseMessages> = ReadonlyStore<Messages<Base>>

export function createMessageStore(activeLocale: ReadonlyStore<string>, loaders: CatalogLoaders) {
  const catalogs = new Map<string, Catalog>([[baseLocale, {}]])
  /** The `publish` function of each group that has a subscriber. */
  const observedGroups = new Set<() => void>()
  /** Whether the catalog was requested. A failed load is retried only after a locale change. */
  let isRequested = false

  function syncObservedGroups(): void {
    if (observedGroups.size === 0) return
    const locale = activeLocale.getState()
    if (catalogs.has(locale)) for (const publish of observedGroups) publish()
    else if (!isRequested) requestCatalog(locale)
  }

  function requestCatalog(locale: string): void {
    isRequested = true
    loaders
      .get(locale)?.()
      .then(
        (module) => {
          catalogs.set(locale, module.default)
          syncObservedGroups()
        },
        () => {
          // A failed load is ignored: the groups keep their current texts, so the UI stays usable.
        },
      )
  }

  function defineMessageGroup<Base extends BaseMessages>(
    name: string,
    base: Base,
  ): MessageGroup<Base> {
    const activeTranslations = () => catalogs.get(activeLocale.getState())?.[name]
    let shown = activeTranslations()
    let subscriberCount = 0
    const store = createStore(() => buildMessages(base, shown))

    function publish(): void {
      // A subscriber of another group may have changed the locale while it was being published.
      if (!catalogs.has(activeLocale.getState()) || shown === activeTranslations()) return
      shown = activeTranslations()
      store.setState(buildMessages(base, shown), true)
    }

    return {
      getState: store.getState,
      subscribe(listener) {
        const unsubscribe = store.subscribe((messages, previous) => listener(messages, previous))
        let isSubscribed = true
        subscriberCount++
        observedGroups.add(publish)
        syncObservedGroups()
        return () => {
          if (!isSubscribed) return
          isSubscribed = false
          unsubscribe()
          if (--subscriberCount === 0) observedGroups.delete(publish)
        }
      },
    }
  }

  activeLocale.subscribe(() => {
    isRequested = false
    syncObservedGroups()
  })

  return { defineMessageGroup }
}
