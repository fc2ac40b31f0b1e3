/*
 * Keeps the sidebar's own Back and Forward list in a context and connects it to the router. An
 * effect in useSidebarHistory feeds each new location to visitLocation, and the returned actions
 * move the index and navigate.
 */
import { createContext, type ReactNode, use, useEffect, useState } from 'react'
import { useNavigate, useNavigationType } from 'react-router'
import { useLocationPath } from '../use-location-path'
import { EMPTY_HISTORY, type SidebarHistory, visitLocation } from './sidebar-history'

type HistoryState = readonly [
  SidebarHistory,
  (change: (history: SidebarHistory) => SidebarHistory) => void,
]

/**
 * Without a provider both buttons are disabled: there are no entries and the index is -1.
 */
const HistoryContext = createContext<HistoryState>([EMPTY_HISTORY, () => {}])

/** Holds the history above the routes, since each page mounts its own sidebar. */
export function SidebarHistoryProvider({ children }: { children: ReactNode }) {
  return <HistoryContext value={useState(EMPTY_HISTORY)}>{children}</HistoryContext>
}

export function useSidebarHistory() {
  const [history, setHistory] = use(HistoryContext)
  const navigate = useNavigate()
  const path = useLocationPath()
  const navigation = useNavigationType()

  useEffect(() => {
    setHistory((previous) => visitLocation(previous, path, navigation))
  }, [path, navigation, setHistory])

  function goTo(index: number) {
    // The index moves before the navigation. When the effect then sees the new path, it already
    // equals the current entry and visitLocation changes nothing; otherwise this push would cut
    // off the forward entries.
    setHistory((previous) => ({ ...previous, index }))
    void navigate(history.entries[index] ?? '/index')
  }

  const { entries, index } = history
  // Back falls through to the browser's history only until the first in-app navigation.
  const canLeaveApp = entries.length === 1 && window.history.length > 1
  return {
    canGoBack: index > 0 || canLeaveApp,
    canGoForward: index < entries.length - 1,
    goBack: () => (index > 0 ? goTo(index - 1) : navigate(-1)),
    goForward: () => goTo(index + 1),
  }
}
