/** As long as the browser's own transient user activation. */
const GESTURE_LIFETIME_MS = 5000

/**
 * Lets the action run once after each click or key press. `navigator.userActivation` would not do:
 * a page can override it, and only the native `window.open` consumes it.
 */
export function oncePerUserGesture<Value>(action: (value: Value) => void): (value: Value) => void {
  // Captured before the page's scripts can replace it.
  const { now } = Date
  let expiresAt = 0
  const onInput = (event: Event) => {
    if (event.isTrusted) expiresAt = now() + GESTURE_LIFETIME_MS
  }
  for (const type of ['click', 'auxclick', 'keydown']) window.addEventListener(type, onInput, true)

  return (value) => {
    if (now() > expiresAt) return
    expiresAt = 0
    action(value)
  }
}
