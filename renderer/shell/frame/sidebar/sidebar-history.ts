/** The list behind the sidebar's Back and Forward buttons. */
export interface SidebarHistory {
  readonly entries: readonly string[]
  readonly index: number
}

export const EMPTY_HISTORY: SidebarHistory = { entries: [], index: -1 }

/**
 * Returns the history after a navigation. A replacing navigation overwrites the current entry, so
 * Back skips the replaced location.
 */
export function visitLocation(
  history: SidebarHistory,
  location: string,
  replaced: boolean,
): SidebarHistory {
  const { entries, index } = history
  if (index < 0) return { entries: [location], index: 0 }
  if (entries[index] === location) return history
  if (replaced) {
    // Merges with an identical previous entry; otherwise Back would appear to do nothing.
    const start = entries[index - 1] === location ? index - 1 : index
    return { entries: entries.toSpliced(start, index - start + 1, location), index: start }
  }
  const existingIndex = entries.lastIndexOf(location)
  if (existingIndex >= 0) return { entries, index: existingIndex }
  return { entries: [...entries.slice(0, index + 1), location], index: index + 1 }
}
