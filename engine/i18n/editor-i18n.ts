import * as english from './catalogs/en'
import { localeLoaders } from './locale-loaders'
import { createLocaleSelection } from './locale-selection'
import { createMessageStore } from './message-store'

// The locale and its messages live as long as the page. Outside a page the locale is English.
export const { activeLocale, setLocale } = createLocaleSelection(globalThis.window ?? {})

const { defineMessageGroup } = createMessageStore(activeLocale, localeLoaders)

export const messageGroups = {
  menu: defineMessageGroup('menu', english.menu),
  commands: defineMessageGroup('commands', english.commands),
  tools: defineMessageGroup('tools', english.tools),
  panels: defineMessageGroup('panels', english.panels),
  variableTypes: defineMessageGroup('variableTypes', english.variableTypes),
  pages: defineMessageGroup('pages', english.pages),
  dialogs: defineMessageGroup('dialogs', english.dialogs),
}
