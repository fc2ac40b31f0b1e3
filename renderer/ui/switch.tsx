import type { ComponentProps } from 'react'

import './switch.css'

/** Label it with `aria-label` or a `<label htmlFor>`. */
export function Switch(props: Omit<ComponentProps<'input'>, 'type'>) {
  return <input {...props} type="checkbox" role="switch" className="ov-switch" />
}
