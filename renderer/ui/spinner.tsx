/*
 * Renders an empty, CSS-styled span that screen readers skip.
 */
import './spinner.css'

export function Spinner({ size = 'ordinary' }: { size?: 'ordinary' | 'small' }) {
  return <span className="ov-spinner" data-size={size} aria-hidden />
}
