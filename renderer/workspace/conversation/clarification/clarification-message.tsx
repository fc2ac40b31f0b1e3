/*
 * Shows the designer's questions in one of two forms, chosen by whether `onSelectOption` is set.
 * The questions come from the payload's structured prompts or from the parser, and both forms
 * share the same list element. Open questions get a heading and a skip button around it; past ones
 * go into the collapsed history.
 */
import type { ConversationMessage } from '../../../api/records/conversation-message'
import { Button } from '../../../ui/button'
import { WaitingDot } from '../../../ui/feedback/waiting-dot'
import { ClarificationHistory } from './clarification-history'
import type { ClarificationOption, ClarificationQuestion } from './clarification-question'
import { ClarificationQuestionList } from './clarification-question-list'
import {
  clarificationIntroText,
  parseClarificationQuestions,
  structuredClarificationQuestions,
} from './parse-clarification-questions'

export interface ClarificationMessageProps {
  message: ConversationMessage
  answerText: string
  /** Set only while the questions can be answered. */
  onSelectOption?: (question: ClarificationQuestion, option: ClarificationOption) => void
  onSkip?: () => void
  skipping: boolean
}

/** The designer's questions: a panel while they are open, collapsed afterward. */
export function ClarificationMessage(props: ClarificationMessageProps) {
  const { message, answerText, onSelectOption } = props
  const { content_text: text, payload_json: payload } = message
  const isFromWorkflow = Boolean(payload?.workflow_run_id)
  // Open questions go through the parser even when the payload has structured prompts. An
  // undefined result here falls through to the parser as well, but an empty array would not.
  const structured =
    isFromWorkflow && !onSelectOption ? structuredClarificationQuestions(payload) : undefined
  const questions = structured ?? parseClarificationQuestions(text, payload?.questions ?? [])
  // When the parser found questions, just the intro serves as summary, since the full text may
  // contain the same questions again. Otherwise nothing would be repeated, and the full text is
  // kept.
  const list = (
    <ClarificationQuestionList
      summary={structured || questions.length === 0 ? text : clarificationIntroText(text)}
      questions={questions}
      answerText={answerText}
      onSelectOption={onSelectOption}
    />
  )

  // An empty `answerText` counts as skipped; AgentMessage passes one when it was given no answer.
  if (!onSelectOption) {
    return (
      <ClarificationHistory answered={answerText !== ''}>
        {isFromWorkflow && <Heading note="历史追问" />}
        {list}
      </ClarificationHistory>
    )
  }
  return (
    <>
      <Heading note="待补充" waiting />
      {list}
      <div className="agent-card-actions">
        <span className="agent-card-note">选择后填入输入框，可继续补充再发送</span>
        <Button disabled={props.skipping} onClick={props.onSkip}>
          跳过追问
        </Button>
      </div>
    </>
  )
}

function Heading({ note, waiting }: { note: string; waiting?: boolean }) {
  return (
    <div className="agent-card-header">
      <h3>确认设计需求</h3>
      <span className="agent-card-note">
        {waiting && <WaitingDot />}
        {note}
      </span>
    </div>
  )
}
