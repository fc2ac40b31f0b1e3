/*
 * A native checkbox inside its label, so the text toggles it too. Checked state and handlers pass
 * through to the input.
 */
import type { ComponentProps, ReactNode } from 'react'
import './checkbox.css'

type CheckboxProps = Omit<ComponentProps<'input'>, 'type' | 'size'> & {
  size?: 'regular' | 'compact'
  children: ReactNode
}

export function Checkbox({ size = 'regular', children, ...rest }: CheckboxProps) {
  return (
    <label className="ov-checkbox" data-size={size}>
      <input {...rest} type="checkbox" />
      {children}
    </label>
  )
}
