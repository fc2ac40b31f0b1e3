import './window.css'

/** Three decorative marks in the place of the window buttons. */
export function WindowDots() {
  return (
    <span className="window-dots" aria-hidden>
      <i />
      <i />
      <i />
    </span>
  )
}
