const SIGN_OUT_EVENT = 'orvanta:sign-out'

/** Lets the pages forget what belongs to the user. An expired session does not sign out. */
export function announceSignOut(): void {
  document.dispatchEvent(new Event(SIGN_OUT_EVENT))
}

export function onSignOut(listener: () => void): () => void {
  document.addEventListener(SIGN_OUT_EVENT, listener)
  return () => document.removeEventListener(SIGN_OUT_EVENT, listener)
}
