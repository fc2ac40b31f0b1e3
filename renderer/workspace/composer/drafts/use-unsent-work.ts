import { createContext, use } from 'react'
import { useStore } from 'zustand'
import { clearAgentDraft } from './agent-draft'
import type { BriefDraft } from './unsent-work'
import type { UnsentWorkStore } from './unsent-work-store'

export const UnsentWorkContext = createContext<UnsentWorkStore | null>(null)

/** The home page's draft, and a function that changes it even after the page is left. */
export function useBriefDraft() {
  const store = use(UnsentWorkContext)
  if (!store) throw new Error('useBriefDraft must be used by a signed-in page')
  const brief = useStore(store, (work) => work.brief)
  function changeBrief(change: (brief: BriefDraft) => Partial<BriefDraft>) {
    // A brief that was sent earlier may still wait for the workspace.
    clearAgentDraft()
    store!.setState((work) => ({ brief: { ...work.brief, ...change(work.brief) } }))
  }
  return { brief, changeBrief }
}
