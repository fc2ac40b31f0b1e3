import './window.css'

/** Decorative placeholders for the window buttons. */
export function WindowDots() {
  return (
    <span className="window-dots" aria-hidden>
      <i />
      <i />
      <i />
    </span>
  )
}
