/*
 * Shows one message of clarification questions together with the answers known for it. Those
 * answers come from two places: later messages of the project and, for the newest questions, the
 * text in the composer or the answer being sent. Choosing an option does not send anything; it
 * rewrites the composer text, which comes back through the workspace state as the answer shown
 * here. The composer's input element is shared through a ref so that focus and caret can follow
 * the choice.
 */
import { useMemo } from 'react'
import { flushSync } from 'react-dom'
import { isClarificationAnswerable, isUnderWay } from '../controller/select-activity'
import { newestQuestions } from '../controller/select-conversation'
import { localConversation } from '../controller/select-project'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'
import type { WorkspaceState } from '../controller/workspace-state'
import { AgentMessage, type AgentMessageProps } from '../conversation/agent-message'
import {
  clarificationAnswerEnd,
  clarificationAnswersByMessage,
  writeClarificationAnswer,
} from '../conversation/clarification-answers'
import type {
  ClarificationOption,
  ClarificationQuestion,
} from '../conversation/clarification-question'
import { useComposerInput } from './composer-input'

/** The designer's questions. The newest ones follow what the user writes in the composer. */
export function QuestionsRow(props: AgentMessageProps) {
  const { message } = props
  const messages = useWorkspace((state) => state.runtime.project?.messages)
  const newest = useWorkspace((state) => newestQuestions(state)?.id === message.id)
  // Older question messages get no option handler, even while the newest ones can be answered.
  const open = useWorkspace((state) => newest && isClarificationAnswerable(state))
  // Stays empty for older questions, so that composer text is not shown as an answer to them.
  const writing = useWorkspace((state) => (newest ? writtenAnswer(state) : ''))
  const skipping = useWorkspace((state) => isUnderWay(state, 'skipClarification'))
  const { editComposerText, skipClarification } = useWorkspaceOperations()
  const composerInput = useComposerInput()
  // Undefined when no answer is recorded for this message; the filter below then leaves just the
  // composer's text.
  const sent = useMemo(
    () => clarificationAnswersByMessage(messages ?? []).get(message.id),
    [messages, message],
  )

  function selectClarificationOption(question: ClarificationQuestion, option: ClarificationOption) {
    const text = writeClarificationAnswer(writing, question, option)
    // The caret can be set only in the text that is there.
    flushSync(() => editComposerText(text))
    // For option D the caret goes to the end of this question's own answer, which may lie before
    // the answers to other questions; for other options it goes to the end of the whole text.
    const end = option.key === 'D' ? clarificationAnswerEnd(text, question) : text.length
    composerInput.current?.focus()
    composerInput.current?.setSelectionRange(end, end)
  }
  return (
    <AgentMessage
      {...props}
      // Of two lines for one question the later one holds.
      answerText={[sent, writing].filter(Boolean).join('\n')}
      onSelectOption={open ? selectClarificationOption : undefined}
      onSkip={skipClarification}
      skipping={skipping}
    />
  )
}

/** The answer in the composer, or the one that is just being sent. */
function writtenAnswer(state: WorkspaceState): string {
  // The order matters: while the questions are open the composer is the source, and after sending
  // the pending message takes over, so the chosen answers do not vanish in between. A pending
  // message of another type yields no answer.
  if (isClarificationAnswerable(state)) return state.composerText
  const sending = localConversation(state).pendingMessage?.message
  return sending?.message_type === 'user_clarification' ? sending.content_text : ''
}
