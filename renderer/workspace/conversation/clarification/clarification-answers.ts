import type { ConversationMessage } from '../../../api/records/conversation-message'
import type { ClarificationOption, ClarificationQuestion } from './clarification-question'
import {
  collapseWhitespace,
  firstColonIndex,
  questionKeyText,
  stripLeadingColon,
  textLines,
} from './question-text'

/** Answers keyed by the `questionKeyText` of their question. */
export type ClarificationAnswers = ReadonlyMap<string, string>

/** Parses "question: answer" lines; the last line for a question wins. */
export function parseClarificationAnswers(
  answerText: string,
  questions: readonly ClarificationQuestion[],
): ClarificationAnswers {
  // Longest first: a question may contain a colon or start with another question.
  const keys = questions
    .map((question) => questionKeyText(question.question))
    .filter(Boolean)
    .sort((a, b) => b.length - a.length)
  const answers = new Map<string, string>()
  for (const line of textLines(answerText)) {
    const collapsed = collapseWhitespace(line)
    const matched = keys.find((key) => collapsed === key || isAnswerTo(collapsed, key))
    const end = matched?.length ?? firstColonIndex(collapsed)
    const key = matched ?? questionKeyText(collapsed.slice(0, Math.max(0, end)))
    if (key) answers.set(key, stripLeadingColon(collapsed.slice(end)))
  }
  return answers
}

/** Maps each question message's id to what the user wrote before the designer's next message. */
export function clarificationAnswersByMessage(
  messages: readonly ConversationMessage[],
): ReadonlyMap<string, string> {
  const answers = new Map<string, string>()
  let questionsId: string | undefined
  for (const message of messages) {
    if (message.message_type === 'clarification_questions') {
      questionsId = message.id
      answers.set(questionsId, '')
    } else if (message.sender_type !== 'user') {
      questionsId = undefined
    } else if (questionsId && message.message_type !== 'clarification_skipped') {
      const text = message.content_text
      if (text.trim())
        answers.set(questionsId, [answers.get(questionsId), text].filter(Boolean).join('\n'))
    }
  }
  return answers
}

/** Returns the composer text with the option as the only answer to the question. */
export function writeClarificationAnswer(
  composerText: string,
  question: ClarificationQuestion,
  option: ClarificationOption,
): string {
  const key = collapseWhitespace(question.question)
  // For option "D" the user types the answer.
  const answer = `${key}：${option.key === 'D' ? '' : option.text}`
  const lines = textLines(composerText).filter(Boolean)
  const answerIndex = lines.findIndex((line) => isAnswerTo(collapseWhitespace(line), key))
  if (answerIndex < 0) return [...lines, answer].join('\n')
  return lines
    .map((line, position) => (position === answerIndex ? answer : line))
    .filter(
      (line, position) => position <= answerIndex || !isAnswerTo(collapseWhitespace(line), key),
    )
    .join('\n')
}

/** The offset of the end of the line that answers the question. */
export function clarificationAnswerEnd(
  composerText: string,
  question: ClarificationQuestion,
): number {
  const key = collapseWhitespace(question.question)
  const lines = composerText.split('\n')
  const answerIndex = lines.findIndex((line) => isAnswerTo(collapseWhitespace(line), key))
  return lines.slice(0, answerIndex + 1).join('\n').length
}

function isAnswerTo(line: string, question: string): boolean {
  return line.startsWith(`${question}：`) || line.startsWith(`${question}:`)
}
