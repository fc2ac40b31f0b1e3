import type { ComponentProps, ReactNode } from 'react'
import './inline-field.css'

export type InlineFieldProps = Omit<ComponentProps<'input'>, 'prefix' | 'className'> & {
  /** A short label or an icon, inside the outline at the left. */
  prefix?: ReactNode
  /** A unit, inside the outline at the right. */
  suffix?: string
}

/** A compact text field for dense panels. Name it with `aria-label`. */
export function InlineField({ prefix, suffix, ...input }: InlineFieldProps) {
  return (
    <label className="ov-inline-field">
      {prefix && <span aria-hidden>{prefix}</span>}
      <input type="text" autoComplete="off" spellCheck={false} {...input} />
      {suffix && <span aria-hidden>{suffix}</span>}
    </label>
  )
}
