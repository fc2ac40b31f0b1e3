import type { ConversationMessage } from '../../../api/records/conversation-message'
import type { Project } from '../../../api/records/project'
import type { WorkspaceState } from '../state/workspace-state'

export function visibleMessages({ runtime: { project } }: WorkspaceState): ConversationMessage[] {
  return (project?.messages ?? []).filter((message) => !isHiddenMessage(message))
}

export function latestQuestions(state: WorkspaceState): ConversationMessage | undefined {
  return visibleMessages(state).findLast(
    (message) => message.message_type === 'clarification_questions',
  )
}

/** Whether the user has sent the text, after the given message if there is one. */
export function hasUserMessage(project: Project, text: string, afterId?: string): boolean {
  const messages = project.messages ?? []
  return messages
    .slice(messages.findIndex(({ id }) => id === afterId) + 1)
    .some((message) => message.sender_type === 'user' && message.content_text.trim() === text)
}

const HIDDEN_TYPES: readonly string[] = [
  'direction_proposal',
  'self_review',
  'billing_estimate',
  'workflow_status',
  'user_direction_choice',
]

/** Workflow messages that the page shows in another form or not at all. */
function isHiddenMessage(message: ConversationMessage): boolean {
  return (
    HIDDEN_TYPES.includes(message.message_type) ||
    (message.message_type === 'assistant_text' && message.content_text.startsWith('已解析 Brief：'))
  )
}
