import type { Designer } from '../../../api/records/designer'
import type { ImageVariant } from '../../../api/records/image-variant'
import type { LocalConversation, RoutingState, WorkspaceState } from '../state/workspace-state'

export const CLOSED_ROUTING: RoutingState = { extraText: '', pending: false }

const EMPTY_CONVERSATION: LocalConversation = {
  runtimeMessages: [],
  insufficientCredits: false,
  revisionError: '',
  routing: CLOSED_ROUTING,
}

/** A project is selected but has not loaded yet. */
export function isProjectLoading({ projectId, runtime }: WorkspaceState): boolean {
  return projectId !== '' && !runtime.project
}

export function isRetired(state: WorkspaceState): boolean {
  return state.runtime.project?.workflow_retired === true
}

/** The images that the service has delivered. Those of a failed generation stay unsettled. */
export function settledVariants({ runtime: { project } }: WorkspaceState): ImageVariant[] {
  return (project?.variants ?? []).filter((variant) => variant.settlement_status === 'settled')
}

/** The client-only conversation state of a project, by default the open one. */
export function localConversation(
  state: WorkspaceState,
  projectId = state.projectId,
): LocalConversation {
  return state.conversations[projectId] ?? EMPTY_CONVERSATION
}

/** The designer that a new brief will be sent to. */
export function selectedDesigner({ designers, designerId }: WorkspaceState): Designer | undefined {
  return (
    designers.find((designer) => designer.id === designerId) ??
    designers.find((designer) => designer.is_default) ??
    designers[0]
  )
}

export function currentDesigner(state: WorkspaceState): Designer | undefined {
  return state.runtime.project?.designer ?? selectedDesigner(state)
}

/** The project's designer, or the one selected for a new brief. */
export function currentDesignerId(state: WorkspaceState): string {
  const { project } = state.runtime
  return project?.designer_id || currentDesigner(state)?.id || state.designerId
}
