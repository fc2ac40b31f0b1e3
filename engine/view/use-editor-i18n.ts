/*
 * Subscribes a component to the message and locale stores, and returns their values along with the
 * locale lists and the setter.
 */
import { useSyncExternalStore } from 'react'
import { activeLocale, messageGroups, setLocale } from '../i18n/editor-i18n'
import type { ReadonlyStore } from '../i18n/locale-selection'
import { availableLocales, localeLabels } from '../i18n/locales'

/** All message groups in the active locale, observed while the component is mounted. */
export function useEditorI18n() {
  return {
    menu: useStoreState(messageGroups.menu),
    commands: useStoreState(messageGroups.commands),
    tools: useStoreState(messageGroups.tools),
    panels: useStoreState(messageGroups.panels),
    variableTypes: useStoreState(messageGroups.variableTypes),
    pages: useStoreState(messageGroups.pages),
    dialogs: useStoreState(messageGroups.dialogs),
    locale: useStoreState(activeLocale),
    availableLocales,
    localeLabels,
    setLocale,
  }
}

/**
 * `getState` must return the same reference until the state changes, or React would keep
 * rendering. Both functions are detached from their store, so they can't rely on `this`.
 */
function useStoreState<State>({ subscribe, getState }: ReadonlyStore<State>): State {
  return useSyncExternalStore(subscribe, getState, getState)
}
