import { createContext, type ReactNode, use, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { useCurrentUser } from '../../api/queries/current-user'
import { onSignOut } from '../../shell/frame/sign-out-event'
import { InlineToast } from '../../shell/frame/toast'
import { clearAgentDraft } from '../composer/drafts/agent-draft'
import { clearRecoveryState } from '../composer/drafts/stored-recovery'
import { createUnsentWorkStore, type UnsentWorkStore } from '../composer/drafts/unsent-work-store'
import { UnsentWorkContext } from '../composer/drafts/use-unsent-work'
import type { WorkspaceToast } from './state/workspace-state'
import type { AgentWorkspaceController } from './workspace-controller'

/** What the workspace keeps while its user visits other pages. */
interface WorkspaceSession {
  readonly userId: string
  readonly unsentWork: UnsentWorkStore
  /** The toast of a request that ended on another page. */
  readonly toast: StoreApi<{ readonly toast: WorkspaceToast | undefined }>
  /** Created by the first visit, which also loads its code. */
  controller: AgentWorkspaceController | undefined
}

const WorkspaceSessionContext = createContext<WorkspaceSession | null>(null)

export function useWorkspaceSession(): WorkspaceSession {
  const session = use(WorkspaceSessionContext)
  if (!session) throw new Error('useWorkspaceSession must be used while signed in')
  return session
}

/** Holds the user's session. It outlives an expired sign-in, but not a sign-out. */
export function WorkspaceSessionProvider({ children }: { children: ReactNode }) {
  const userId = useCurrentUser().data?.id
  const [session, setSession] = useState<WorkspaceSession | null>(null)
  if (userId !== undefined && userId !== session?.userId) setSession(createSession(userId))

  useEffect(
    () =>
      onSignOut(() => {
        session?.unsentWork.discard()
        clearAgentDraft()
        clearRecoveryState()
        // Not null: the page that is being left still renders until the router has caught up.
        setSession(session && createSession(session.userId))
      }),
    [session],
  )
  return (
    <WorkspaceSessionContext value={session}>
      <UnsentWorkContext value={session?.unsentWork ?? null}>{children}</UnsentWorkContext>
      {session && <SessionToast session={session} />}
    </WorkspaceSessionContext>
  )
}

function createSession(userId: string): WorkspaceSession {
  return {
    userId,
    unsentWork: createUnsentWorkStore(userId),
    toast: createStore(() => ({ toast: undefined })),
    controller: undefined,
  }
}

function SessionToast({ session }: { session: WorkspaceSession }) {
  const toast = useStore(session.toast, (state) => state.toast)
  return <InlineToast toast={toast} onClose={() => session.toast.setState({ toast: undefined })} />
}
