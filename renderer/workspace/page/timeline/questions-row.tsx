/*
 * Renders one message of questions and ties it to the composer. Choosing an option rewrites the
 * composer text through the workspace's operations; that text comes back as `draft` and is joined
 * with the answer already sent. Only the row of the latest questions gets a draft or accepts a
 * choice, so older rows show just what was sent for them.
 */
import { useMemo } from 'react'
import { flushSync } from 'react-dom'
import { isClarificationAnswerable, isRequestPending } from '../../controller/selectors/activity'
import { latestQuestions } from '../../controller/selectors/messages'
import { localConversation } from '../../controller/selectors/project'
import type { WorkspaceState } from '../../controller/state/workspace-state'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'
import { AgentMessage, type AgentMessageProps } from '../../conversation/agent-message'
import {
  clarificationAnswerEnd,
  clarificationAnswersByMessage,
  writeClarificationAnswer,
} from '../../conversation/clarification/clarification-answers'
import type {
  ClarificationOption,
  ClarificationQuestion,
} from '../../conversation/clarification/clarification-question'
import { useComposerInput } from '../composer/composer-input'

/** The designer's questions. The latest ones reflect the answers typed in the composer. */
export function QuestionsRow(props: AgentMessageProps) {
  const { message } = props
  const messages = useWorkspace((state) => state.runtime.project?.messages)
  const isLatest = useWorkspace((state) => latestQuestions(state)?.id === message.id)
  // Answerability belongs to the workspace as a whole, so without the `isLatest` check older
  // question rows would become selectable too.
  const open = useWorkspace((state) => isLatest && isClarificationAnswerable(state))
  const draft = useWorkspace((state) => (isLatest ? draftAnswer(state) : ''))
  const skipping = useWorkspace((state) => isRequestPending(state, 'skipClarification'))
  const { editComposerText, skipClarification } = useWorkspaceOperations()
  const composerInput = useComposerInput()
  // Memoized apart from `draft`, so that typing in the composer does not rebuild the answers of
  // the whole conversation on each key.
  const sentAnswer = useMemo(
    () => clarificationAnswersByMessage(messages ?? []).get(message.id),
    [messages, message],
  )

  function selectClarificationOption(question: ClarificationQuestion, option: ClarificationOption) {
    const text = writeClarificationAnswer(draft, question, option)
    // The text must be rendered before the caret can be placed in it.
    flushSync(() => editComposerText(text))
    // Option D puts the caret at the end of this question's own answer, where typing can go on;
    // any other option puts it after the whole text.
    const end = option.key === 'D' ? clarificationAnswerEnd(text, question) : text.length
    composerInput.current?.focus()
    composerInput.current?.setSelectionRange(end, end)
  }
  return (
    <AgentMessage
      {...props}
      // If two lines answer the same question, the later one wins.
      answerText={[sentAnswer, draft].filter(Boolean).join('\n')}
      onSelectOption={open ? selectClarificationOption : undefined}
      onSkip={skipClarification}
      skipping={skipping}
    />
  )
}

/** The answer in the composer, or the one being sent. */
function draftAnswer(state: WorkspaceState): string {
  if (isClarificationAnswerable(state)) return state.composerText
  // Once the questions are no longer answerable, a clarification still being sent keeps its text
  // in the row. Any other pending message yields an empty draft.
  const sending = localConversation(state).pendingMessage?.message
  return sending?.message_type === 'user_clarification' ? sending.content_text : ''
}
