import type { ConversationMessage } from '../../api/records/conversation-message'
import type { ClarificationOption, ClarificationQuestion } from './clarification-question'
import {
  collapseWhitespace,
  firstColonIndex,
  questionKeyText,
  stripLeadingColon,
  textLines,
} from './question-text'

/** By the `questionKeyText` of the question. */
export type ClarificationAnswers = ReadonlyMap<string, string>

/** Reads lines of a question, a colon and its answer; of several for one question the last holds. */
export function parseClarificationAnswers(
  answerText: string,
  questions: readonly ClarificationQuestion[],
): ClarificationAnswers {
  // A question may contain a colon, or begin with another question: the longest match is meant.
  const keys = questions
    .map((question) => questionKeyText(question.question))
    .filter(Boolean)
    .sort((one, other) => other.length - one.length)
  const answers = new Map<string, string>()
  for (const line of textLines(answerText)) {
    const collapsed = collapseWhitespace(line)
    const known = keys.find((key) => collapsed === key || isAnswerTo(collapsed, key))
    const end = known?.length ?? firstColonIndex(collapsed)
    const key = known ?? questionKeyText(collapsed.slice(0, Math.max(0, end)))
    if (key) answers.set(key, stripLeadingColon(collapsed.slice(end)))
  }
  return answers
}

/** The id of each message with questions -> what the user wrote before the designer spoke again. */
export function clarificationAnswersByMessage(
  messages: readonly ConversationMessage[],
): ReadonlyMap<string, string> {
  const answers = new Map<string, string>()
  let open: string | undefined
  for (const message of messages) {
    if (message.message_type === 'clarification_questions') {
      open = message.id
      answers.set(open, '')
    } else if (message.sender_type !== 'user') {
      open = undefined
    } else if (open && message.message_type !== 'clarification_skipped') {
      const text = message.content_text
      if (text.trim()) answers.set(open, [answers.get(open), text].filter(Boolean).join('\n'))
    }
  }
  return answers
}

/** The composer's text with the option as the one answer to the question. */
export function writeClarificationAnswer(
  composerText: string,
  question: ClarificationQuestion,
  option: ClarificationOption,
): string {
  const key = collapseWhitespace(question.question)
  // The user completes the line of an answer of their own.
  const answer = `${key}：${option.key === 'D' ? '' : option.text}`
  const lines = textLines(composerText).filter(Boolean)
  const place = lines.findIndex((line) => isAnswerTo(collapseWhitespace(line), key))
  if (place < 0) return [...lines, answer].join('\n')
  return lines
    .map((line, position) => (position === place ? answer : line))
    .filter((line, position) => position <= place || !isAnswerTo(collapseWhitespace(line), key))
    .join('\n')
}

/** Where the line that answers the question ends. */
export function clarificationAnswerEnd(
  composerText: string,
  question: ClarificationQuestion,
): number {
  const key = collapseWhitespace(question.question)
  const lines = composerText.split('\n')
  const place = lines.findIndex((line) => isAnswerTo(collapseWhitespace(line), key))
  return lines.slice(0, place + 1).join('\n').length
}

function isAnswerTo(line: string, question: string): boolean {
  return line.startsWith(`${question}：`) || line.startsWith(`${question}:`)
}
