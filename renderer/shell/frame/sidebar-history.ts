/** The shell's own back and forward list: every place with a sidebar that was visited. */
export interface SidebarHistory {
  readonly entries: readonly string[]
  readonly index: number
}

export const NO_HISTORY: SidebarHistory = { entries: [], index: -1 }

/**
 * The history after the page went to a location. A navigation that replaced the place before it
 * takes over its entry, so that Back leads past both.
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
    // Coming back to the neighbour leaves one entry of the two, or Back would lead nowhere.
    const start = entries[index - 1] === location ? index - 1 : index
    return { entries: entries.toSpliced(start, index - start + 1, location), index: start }
  }
  const known = entries.lastIndexOf(location)
  if (known >= 0) return { entries, index: known }
  return { entries: [...entries.slice(0, index + 1), location], index: index + 1 }
}
