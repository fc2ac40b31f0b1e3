export const availableLocales = ['en', 'de', 'es', 'fr', 'it', 'ja', 'pl', 'ru', 'zh-CN'] as const

export type Locale = (typeof availableLocales)[number]

/** The locale whose texts ship with the engine and stand in for missing translations. */
export const baseLocale = 'en' satisfies Locale

/** Each locale's own name for itself. */
export const localeLabels: Readonly<Record<Locale, string>> = {
  en: 'English',
  de: 'Deutsch',
  es: 'Español',
  fr: 'Français',
  it: 'Italiano',
  ja: '日本語',
  pl: 'Polski',
  ru: 'Русский',
  'zh-CN': '中文（简体）',
}

const localesByLowerCase = new Map(availableLocales.map((code) => [code.toLowerCase(), code]))

/** The locale of the first language tag that matches, whole or by its primary subtag. */
export function matchBrowserLocale(preferredTags: readonly string[]): Locale {
  for (const preferred of preferredTags) {
    const tag = preferred.toLowerCase()
    const match = localesByLowerCase.get(tag) ?? localesByLowerCase.get(tag.split('-')[0]!)
    if (match) return match
  }
  return baseLocale
}
