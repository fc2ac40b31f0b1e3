import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { clamp } from '../clamp'
import { InlineField, type InlineFieldProps } from './inline-field'

const ARROW_STEPS: Record<string, number> = { ArrowUp: 1, ArrowDown: -1 }
const SHIFT_STEP_FACTOR = 10

interface NumberFieldProps extends Pick<InlineFieldProps, 'prefix' | 'suffix' | 'disabled'> {
  /** The accessible name. */
  label: string
  /** Null shows that the value is mixed. */
  value: number | null
  min?: number
  max?: number
  step?: number
  /**
   * An emptied field reverts instead of counting as 0. By default, it does so if the value is mixed or
   * can't be 0.
   */
  required?: boolean
  /** Gets the typed number, clamped to `min` and `max`. Non-numeric text counts as 0. */
  onCommit: (value: number) => void
}

/** Commits typed text on Enter, blur and unmount, but never an untouched value. Escape reverts. */
export function NumberField({
  label,
  value,
  min,
  max,
  step = 1,
  required = value === null || (min ?? 0) > 0,
  onCommit,
  ...field
}: NumberFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  // The field may be blurred and unmounted before the next render, which must not commit twice.
  const uncommitted = useRef<string | null>(null)

  function changeDraft(text: string | null) {
    uncommitted.current = text
    setDraft(text)
  }
  function commit(number: number) {
    changeDraft(null)
    onCommit(clamp(number, min ?? -Infinity, max ?? Infinity))
  }
  function commitDraft() {
    const text = uncommitted.current
    if (required && text?.trim() === '') changeDraft(null)
    else if (text !== null) commit(parseNumber(text))
  }
  // A focused input that is removed gets no blur event.
  const onUnmount = useEffectEvent(commitDraft)
  useEffect(() => () => onUnmount(), [])

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (event.nativeEvent.isComposing) return
    const direction = ARROW_STEPS[event.key]
    const current = draft === null ? value : parseNumber(draft)
    if (direction && current !== null) {
      event.preventDefault()
      commit(roundForDisplay(current + direction * step * (event.shiftKey ? SHIFT_STEP_FACTOR : 1)))
    } else if (event.key === 'Enter') {
      event.currentTarget.blur()
    } else if (event.key === 'Escape') {
      changeDraft(null)
    }
  }

  return (
    <InlineField
      {...field}
      role="spinbutton"
      inputMode="decimal"
      aria-label={label}
      aria-valuenow={value ?? undefined}
      aria-valuemin={min}
      aria-valuemax={max}
      placeholder={value === null ? '混合' : undefined}
      value={draft ?? (value === null ? '' : roundForDisplay(value))}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => changeDraft(target.value)}
      onKeyDown={onKeyDown}
      onBlur={commitDraft}
    />
  )
}

/** Parses a number, accepting the full-width digits and period of a Chinese input method. */
function parseNumber(text: string): number {
  const number = Number(text.normalize('NFKC').replace('。', '.'))
  return Number.isFinite(number) ? number : 0
}

function roundForDisplay(number: number): number {
  return Math.round(number * 100) / 100
}
