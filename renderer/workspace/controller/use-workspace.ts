import { createContext, use } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { WorkspaceOperations } from './bind-operations'
import type { WorkspaceState } from './state/workspace-state'
import type { AgentWorkspaceController } from './workspace-controller'

export const WorkspaceContext = createContext<AgentWorkspaceController | null>(null)

/** Compares the selection shallowly, so the selector may return a new array or object. */
export function useWorkspace<Value>(selector: (state: WorkspaceState) => Value): Value {
  return useStore(useController().store, useShallow(selector))
}

/** The operations are stable for the lifetime of the page. */
export function useWorkspaceOperations(): WorkspaceOperations {
  return useController().operations
}

function useController(): AgentWorkspaceController {
  const controller = use(WorkspaceContext)
  if (!controller) throw new Error('useWorkspace must be used inside WorkspaceProvider')
  return controller
}
