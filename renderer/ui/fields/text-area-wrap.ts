import type { ComponentProps } from 'react'

// The browser wraps an unbroken run of kerned or joined letters in quadratic time, and a text area
// cannot contain the `<wbr>` that `BreakableText` uses against that.

const MAX_WRAPPED_WORD_LENGTH = 10_000
/** Chinese has no spaces, but wraps quickly between any two characters. */
const WORD_SEPARATOR = /[\s\p{Script=Han}]/u

/** The props that switch off a text area's wrapping while it holds an extremely long word. */
export function textAreaWrapProps(
  value: string,
): Pick<ComponentProps<'textarea'>, 'wrap' | 'onBeforeInput'> {
  return {
    wrap: hasLongWord(value) ? 'off' : 'soft',
    // Pasted text is laid out before the `input` event, so the next render would be too late.
    onBeforeInput({ currentTarget, data }) {
      if (hasLongWord(data)) currentTarget.wrap = 'off'
    },
  }
}

function hasLongWord(text: string): boolean {
  return (
    text.length > MAX_WRAPPED_WORD_LENGTH &&
    text.split(WORD_SEPARATOR).some((word) => word.length > MAX_WRAPPED_WORD_LENGTH)
  )
}
