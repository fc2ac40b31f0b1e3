type MessageParams = Readonly<Record<string, string | number>>

/** An English text with `{name}` placeholders. */
interface MessageTemplate {
  readonly template: string
}

export type BaseMessages = Readonly<Record<string, string | MessageTemplate>>

/** One group's texts in one locale, with placeholders as written. */
export type Translations = Readonly<Record<string, string>>

/** A group as screens read it: a text per key, or a function where the text takes parameters. */
export type Messages<Base extends BaseMessages> = {
  readonly [Key in keyof Base]: Base[Key] extends string
    ? string
    : (params: MessageParams) => string
}

/** Marks an English text, and with it all its translations, as taking parameters. */
export function withParams(template: string): MessageTemplate {
  return { template }
}

/** Lays the translations over the English texts, key by key. */
export function buildMessages<Base extends BaseMessages>(
  base: Base,
  translations: Translations = {},
): Messages<Base> {
  const entries = Object.entries(base).map(([key, english]) => {
    if (typeof english === 'string') return [key, translations[key] ?? english]
    const template = translations[key] ?? english.template
    return [key, (params: MessageParams) => fillPlaceholders(template, params)]
  })
  return { ...translations, ...Object.fromEntries(entries) }
}

function fillPlaceholders(template: string, params: MessageParams): string {
  // The replacer is a function, because replaceAll() expands "$&" in a replacement string.
  return Object.entries(params).reduce(
    (text, [name, value]) => text.replaceAll(`{${name}}`, () => String(value)),
    template,
  )
}
