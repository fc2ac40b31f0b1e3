import { createContext, type ReactNode, use, useEffect, useState } from 'react'
import { useNavigate, useNavigationType } from 'react-router'
import { useLocationPath } from './location-path'
import { NO_HISTORY, type SidebarHistory, visitLocation } from './sidebar-history'

type HistoryState = readonly [
  SidebarHistory,
  (change: (history: SidebarHistory) => SidebarHistory) => void,
]

const HistoryContext = createContext<HistoryState>([NO_HISTORY, () => {}])

/** Keeps the history while pages, each with its own sidebar, come and go. */
export function SidebarHistoryProvider({ children }: { children: ReactNode }) {
  return <HistoryContext value={useState(NO_HISTORY)}>{children}</HistoryContext>
}

export function useSidebarHistory() {
  const [history, setHistory] = use(HistoryContext)
  const navigate = useNavigate()
  const path = useLocationPath()
  const replaced = useNavigationType() === 'REPLACE'

  useEffect(() => {
    setHistory((before) => visitLocation(before, path, replaced))
  }, [path, replaced, setHistory])

  function goTo(index: number) {
    setHistory((before) => ({ ...before, index }))
    navigate(history.entries[index] ?? '/index')
  }

  const { entries, index } = history
  // The window's own history leads further back only until a page here has added to it.
  const leadsOut = entries.length === 1 && window.history.length > 1
  return {
    canGoBack: index > 0 || leadsOut,
    canGoForward: index < entries.length - 1,
    goBack: () => (index > 0 ? goTo(index - 1) : navigate(-1)),
    goForward: () => goTo(index + 1),
  }
}
