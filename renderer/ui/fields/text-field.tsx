/*
 * Single-line and multi-line text inputs with a shared look; a caller's class is added to theirs.
 */
import type { ComponentProps } from 'react'
import { textAreaWrapProps } from './text-area-wrap'
import './text-field.css'

type TextFieldProps = Omit<ComponentProps<'input'>, 'size'> & {
  size?: 'regular' | 'compact'
  invalid?: boolean
}

/**
 * `type` stands before the spread, so a caller may choose another, such as "password".
 */
export function TextField({ size = 'regular', invalid, className, ...rest }: TextFieldProps) {
  return (
    <input
      type="text"
      {...rest}
      className={className ? `ov-field ${className}` : 'ov-field'}
      data-size={size}
      aria-invalid={invalid || undefined}
    />
  )
}

/**
 * `value` is required because the wrapping is decided from it on each render. A caller's own
 * `wrap` or `onBeforeInput` would replace that protection.
 */
export function TextArea({ className, ...rest }: ComponentProps<'textarea'> & { value: string }) {
  return (
    <textarea
      {...textAreaWrapProps(rest.value)}
      {...rest}
      className={className ? `ov-field ${className}` : 'ov-field'}
    />
  )
}
