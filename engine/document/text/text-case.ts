import type { TextCase } from '../records/text-style'

/** An apostrophe joins the letters around it: "it's" is one word. */
const WORD = /([\p{L}\p{N}])((?:['’]?[\p{L}\p{M}\p{N}])*)/gu

/** The text as displayed. Its length may differ: "ß" in upper case is "SS". */
export function applyTextCase(text: string, textCase: TextCase): string {
  switch (textCase) {
    case 'UPPER':
      return text.toLocaleUpperCase()
    case 'LOWER':
      return text.toLocaleLowerCase()
    case 'TITLE':
      return text.replace(
        WORD,
        (_word, first: string, rest: string) =>
          first.toLocaleUpperCase() + rest.toLocaleLowerCase(),
      )
    default:
      return text
  }
}
