// Stands in where the browser keeps nothing, so that no guide comes twice in the life of a page.
const shownHere = new Set<string>()

/** Whether the guide is new to the user; it counts as shown from then on. */
export function isFirstGuidance(userId: string, guide: string): boolean {
  const key = `orvanta:guidance:${userId}:${guide}`
  if (shownHere.has(key)) return false
  shownHere.add(key)
  try {
    if (localStorage.getItem(key) === 'shown') return false
    localStorage.setItem(key, 'shown')
  } catch {
    // Full or switched off.
  }
  return true
}
