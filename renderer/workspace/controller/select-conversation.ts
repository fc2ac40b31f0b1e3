/*
 * Picks the messages of the project that may be shown, and from these the newest clarification
 * questions.
 */
import type { ConversationMessage } from '../../api/records/conversation-message'
import { isHiddenMessage } from '../conversation/is-hidden-message'
import type { WorkspaceState } from './workspace-state'

export function visibleMessages({ runtime: { project } }: WorkspaceState): ConversationMessage[] {
  return (project?.messages ?? []).filter((message) => !isHiddenMessage(message))
}

/**
 * Relies on the messages being in order of time; `undefined` when no visible one asks questions.
 */
export function newestQuestions(state: WorkspaceState): ConversationMessage | undefined {
  return visibleMessages(state).findLast(
    (message) => message.message_type === 'clarification_questions',
  )
}
