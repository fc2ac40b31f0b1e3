// Keeps a guide from repeating within the session when localStorage is unavailable.
const seenThisSession = new Set<string>()

/** Marks the guide as seen; returns true if the user had not seen it before. */
export function markGuideSeen(userId: string, guide: string): boolean {
  const key = `orvanta:guidance:${userId}:${guide}`
  if (seenThisSession.has(key)) return false
  seenThisSession.add(key)
  try {
    if (localStorage.getItem(key) === 'shown') return false
    localStorage.setItem(key, 'shown')
  } catch {
    // Storage is full or disabled.
  }
  return true
}
