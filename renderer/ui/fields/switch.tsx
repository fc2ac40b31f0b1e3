import type { ComponentProps } from 'react'

import './switch.css'

/** Label it with `aria-label` or a `<label htmlFor>`. */
export function Switch(props: Omit<ComponentProps<'input'>, 'type'>) {
  // biome-ignore lint/a11y/useAriaPropsForRole: a native checkbox exposes `checked` by itself
  return <input {...props} type="checkbox" role="switch" className="ov-switch" />
}
