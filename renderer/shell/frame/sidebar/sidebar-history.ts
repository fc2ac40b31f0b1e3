/** The list behind the sidebar's Back and Forward buttons. */
export interface SidebarHistory {
  readonly entries: readonly string[]
  readonly index: number
}

/** How the location was reached; "POP" is the browser's own Back or Forward. */
type NavigationKind = 'PUSH' | 'REPLACE' | 'POP'

export const EMPTY_HISTORY: SidebarHistory = { entries: [], index: -1 }

/**
 * Returns the history after a navigation. A replacing navigation overwrites the current entry, so
 * Back skips the replaced location.
 */
export function visitLocation(
  history: SidebarHistory,
  location: string,
  kind: NavigationKind,
): SidebarHistory {
  const { entries, index } = history
  if (index < 0) return { entries: [location], index: 0 }
  if (entries[index] === location) return history
  if (kind === 'REPLACE') {
    // Merges with an identical previous entry; otherwise Back would appear to do nothing.
    const start = entries[index - 1] === location ? index - 1 : index
    return { entries: entries.toSpliced(start, index - start + 1, location), index: start }
  }
  if (kind === 'POP') {
    const reached = nearestEntry(history, location)
    if (reached !== undefined) return { entries, index: reached }
  }
  return { entries: [...entries.slice(0, index + 1), location], index: index + 1 }
}

/** The location can be listed more than once; one step back is the most likely. */
function nearestEntry({ entries, index }: SidebarHistory, location: string): number | undefined {
  const found = entries.flatMap((entry, position) => (entry === location ? position : []))
  return found.toSorted((a, b) => Math.abs(a - index) - Math.abs(b - index) || a - b)[0]
}
