/*
 * Draws a spinner hidden from screen readers, so the surrounding element must announce the
 * waiting.
 */
import './spinner.css'

export function Spinner({ size = 'regular' }: { size?: 'regular' | 'small' }) {
  return <span className="ov-spinner" data-size={size} aria-hidden />
}
