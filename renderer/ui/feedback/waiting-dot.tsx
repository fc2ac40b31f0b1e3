import './waiting-dot.css'

/** Marks a status that needs the user's input. */
export function WaitingDot() {
  return <span className="ov-waiting-dot" aria-hidden />
}
