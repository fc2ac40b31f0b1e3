import { createContext, use } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { WorkspaceController } from './workspace-controller'
import type { WorkspaceOperations } from './workspace-operations'
import type { WorkspaceState } from './workspace-state'

export const WorkspaceContext = createContext<WorkspaceController | null>(null)

/** Draws again only when what the selector gives has changed; it may build a list or a record. */
export function useWorkspace<Value>(selector: (state: WorkspaceState) => Value): Value {
  return useStore(useController().store, useShallow(selector))
}

/** The same functions for the page's whole life. */
export function useWorkspaceOperations(): WorkspaceOperations {
  return useController().operations
}

function useController(): WorkspaceController {
  const controller = use(WorkspaceContext)
  if (!controller) throw new Error('useWorkspace must be used inside WorkspaceProvider')
  return controller
}
