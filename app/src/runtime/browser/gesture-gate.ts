/** A gesture lasts as long as the browser's own transient user activation. */
const GESTURE_LIFETIME_MS = 5000

/**
 * Lets frames open one window per click or key press. The browser counts only the windows that it
 * would open itself, not those that the page script intercepts, so both kinds pass this gate.
 */
export interface GestureGate {
  onGesture(): void
  /** `hasActivation` says whether the browser reported a user gesture with the request. */
  tryConsume(hasActivation: boolean): boolean
}

export function createGestureGate(): GestureGate {
  let openUntil = 0
  let closedUntil = 0
  return {
    onGesture() {
      openUntil = performance.now() + GESTURE_LIFETIME_MS
      closedUntil = 0
    },
    tryConsume(hasActivation) {
      const now = performance.now()
      if (now < closedUntil || (!hasActivation && now >= openUntil)) return false
      closedUntil = now + GESTURE_LIFETIME_MS
      return true
    },
  }
}
