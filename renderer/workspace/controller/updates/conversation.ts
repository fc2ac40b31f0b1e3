/*
 * Creates local messages and keeps each project's local conversation in the workspace store.
 * Changes pass through a pure function that returns a partial state, which callers can also merge
 * into a larger update of their own. Messages are identified by a prefixed unique id, and errors
 * are ordinary runtime messages told apart by their type.
 */
import { prefixedUniqueId } from '../../../api/prefixed-unique-id'
import type {
  ConversationMessage,
  ConversationMessageType,
} from '../../../api/records/conversation-message'
import type { ProjectAsset } from '../../../api/records/project-asset'
import { createLocalMessage, type RuntimeMessage } from '../../conversation/create-local-message'
import { localConversation } from '../selectors/project'
import type { Workspace } from '../state/workspace'
import type { LocalConversation, WorkspaceState } from '../state/workspace-state'

const ERROR_TYPES: readonly ConversationMessageType[] = [
  'designer_error',
  'designer_image_asset_required',
]

/**
 * The keys are present with the value undefined, so spreading this over a conversation overwrites
 * both messages.
 */
export const NO_PENDING_MESSAGES = { pendingMessage: undefined, waitingMessage: undefined } as const

export function updateConversation(
  { store }: Workspace,
  projectId: string,
  change: Partial<LocalConversation>,
): void {
  store.setState((state) => withConversation(state, projectId, change))
}

export function withConversation(
  state: WorkspaceState,
  projectId: string,
  change: Partial<LocalConversation>,
): Pick<WorkspaceState, 'conversations'> {
  // The merge is shallow: a `runtimeMessages` array in the change replaces the old one, so callers
  // that add a message pass the complete list. Other projects' conversations keep their object
  // identity.
  const changed = { ...localConversation(state, projectId), ...change }
  return { conversations: { ...state.conversations, [projectId]: changed } }
}

export function createUserMessage(
  idPrefix: string,
  type: ConversationMessageType,
  text: string,
  assets: readonly ProjectAsset[] = [],
): RuntimeMessage {
  const message = createLocalMessage(prefixedUniqueId(idPrefix), 'user', type, text)
  // The message itself carries only the asset ids; the full assets travel beside it.
  return { message: { ...message, asset_ids: assets.map((asset) => asset.id) }, assets }
}

export function createWaitingMessage(idPrefix: string, text: string): ConversationMessage {
  return createLocalMessage(prefixedUniqueId(idPrefix), 'designer', 'designer_waiting', text)
}

export function addRuntimeMessage(
  workspace: Workspace,
  projectId: string,
  text: string,
  type: ConversationMessageType,
): void {
  const id = prefixedUniqueId('desktop-runtime-designer')
  // Reading and writing happen without an await in between, so no message added meanwhile can be
  // lost.
  const { runtimeMessages } = localConversation(workspace.store.getState(), projectId)
  const added = { message: createLocalMessage(id, 'designer', type, text), assets: [] }
  updateConversation(workspace, projectId, { runtimeMessages: [...runtimeMessages, added] })
}

export function addErrorMessage(workspace: Workspace, projectId: string, text: string): void {
  addRuntimeMessage(workspace, projectId, text, 'designer_error')
}

export function clearErrorMessages(workspace: Workspace, projectId: string): void {
  const conversation = localConversation(workspace.store.getState(), projectId)
  updateConversation(workspace, projectId, withoutErrorMessages(conversation))
}

/**
 * Removes both error types, although `addErrorMessage` creates only one of them. Other messages
 * keep their order.
 */
export function withoutErrorMessages({
  runtimeMessages,
}: LocalConversation): Pick<LocalConversation, 'runtimeMessages'> {
  return {
    runtimeMessages: runtimeMessages.filter(
      ({ message }) => !ERROR_TYPES.includes(message.message_type),
    ),
  }
}
