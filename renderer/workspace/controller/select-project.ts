import type { Designer } from '../../api/records/designer'
import type { LocalConversation, RoutingState, WorkspaceState } from './workspace-state'

export const CLOSED_ROUTING: RoutingState = { extraText: '', pending: false }

const EMPTY_CONVERSATION: LocalConversation = {
  runtimeMessages: [],
  insufficientCredits: false,
  revisionError: '',
  routing: CLOSED_ROUTING,
}

/** The page names a project that hasn't arrived yet. */
export function isProjectAwaited({ projectId, runtime }: WorkspaceState): boolean {
  return projectId !== '' && !runtime.project
}

export function isRetired(state: WorkspaceState): boolean {
  return state.runtime.project?.workflow_retired === true
}

/** What only this page knows of the shown project, or of another one. */
export function localConversation(
  state: WorkspaceState,
  projectId = state.projectId,
): LocalConversation {
  return state.conversations[projectId] ?? EMPTY_CONVERSATION
}

/** The designer whom a new brief goes to. */
export function chosenDesigner({ designers, designerId }: WorkspaceState): Designer | undefined {
  return (
    designers.find((designer) => designer.id === designerId) ??
    designers.find((designer) => designer.is_default) ??
    designers[0]
  )
}

export function shownDesigner(state: WorkspaceState): Designer | undefined {
  return state.runtime.project?.designer ?? chosenDesigner(state)
}

/** The designer who works on the project, or would work on a new brief. */
export function currentDesignerId(state: WorkspaceState): string {
  const { project } = state.runtime
  return project?.designer_id || shownDesigner(state)?.id || state.designerId
}
