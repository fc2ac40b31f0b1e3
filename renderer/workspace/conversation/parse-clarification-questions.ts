/*
 * Extracts clarification questions, their lettered options and the introduction from a designer's
 * message. Questions sent beside the text are used first if one of them has inline options, then
 * the numbered ones in the text, then those sent without options. Prompts with separate option
 * lists take their own path, which checks the shape of the payload and adds no fallback options.
 */
import type { ConversationPayload } from '../../api/records/conversation-message'
import type { ClarificationOption, ClarificationQuestion } from './clarification-question'
import { fallbackClarificationOptions } from './fallback-clarification-options'
import { collapseWhitespace, stripQuestionNumber } from './question-text'

/**
 * Accepts the ASCII and the full-width period. matchAll throws without the global flag, while
 * search starts at the beginning regardless of it.
 */
const OPTION_MARKER_PATTERN = /([A-D])[.．]\s*/g
// "3.5" is no number of a question.
const NUMBERED_QUESTION_PATTERN = /(?:^|\s)\d+(?:、|[.．](?!\d))\s*/g

/** The questions of a designer's message: those sent beside it, or those numbered in its text. */
export function parseClarificationQuestions(
  text: string,
  fallbackQuestions: readonly string[],
): ClarificationQuestion[] {
  const sent = fallbackQuestions.map((question) => parseQuestionText(question)).filter(isQuestion)
  // Inline options in a single question settle the choice, and the text's own numbering is then
  // not read.
  if (sent.some((question) => question.options.length > 0)) return sent.map(withOptions)

  // Line breaks become spaces, which the number pattern accepts before a digit, so questions on
  // separate lines and on one line are found alike.
  const collapsed = collapseWhitespace(text)
  const numbers = [...collapsed.matchAll(NUMBERED_QUESTION_PATTERN)]
  const numbered = numbers
    .map((number, position) =>
      parseQuestionText(
        collapsed.slice(number.index + number[0].length, numbers[position + 1]?.index),
      ),
    )
    .filter(isQuestion)
  if (numbered.length > 0) return numbered.map(withOptions)

  // Questions with the same text collapse into one, at the place of the first.
  const unique = new Map(sent.map((question) => [question.question, question]))
  return [...unique.values()].map(withOptions)
}

/** What the designer says before the first question; all of it when the questions came beside it. */
export function clarificationIntroText(
  text: string,
  questions: readonly ClarificationQuestion[],
): string {
  const collapsed = collapseWhitespace(text)
  // A question may stand in the text without a number, so its own position counts as well. Misses
  // give -1 and must be filtered out, or the minimum below would be -1.
  const starts = [
    collapsed.search(NUMBERED_QUESTION_PATTERN),
    ...questions.map(({ question }) => collapsed.indexOf(question)),
  ].filter((start) => start >= 0)
  // With no start found, the minimum is the full length and the whole text remains. For "你好。风格？"
  // and the question "风格？", the start is 3 and "你好。" is left.
  return collapsed
    .slice(0, Math.min(collapsed.length, ...starts))
    .replace(/还需要你确认几个问题[:：]?\s*$/, '')
    .trim()
}

/** Questions that come with their options apart; undefined when the message has none of this form. */
export function structuredClarificationQuestions(
  payload: ConversationPayload | null | undefined,
): ClarificationQuestion[] | undefined {
  const prompts = payload?.structured_prompts
  // An empty array still counts as structured and returns an empty list, not undefined.
  if (!Array.isArray(prompts)) return undefined
  // Malformed prompts, including null entries, are skipped. Options that aren't strings are
  // removed before lettering, so the letters have no gaps: "x", 5, "y" becomes A for "x" and B for
  // "y".
  return prompts
    .filter((prompt) => typeof prompt?.question === 'string' && Array.isArray(prompt.options))
    .map((prompt) => ({
      question: prompt.question,
      options: prompt
        .options!.filter((option) => typeof option === 'string')
        .map((text, position) => ({ key: String.fromCharCode(65 + position), text })),
    }))
}

function parseQuestionText(text: string): ClarificationQuestion | undefined {
  const question = stripQuestionNumber(text)
  if (!question) return undefined
  const firstOption = question.search(OPTION_MARKER_PATTERN)
  // A marker at position 0 has no question before it, so the text is kept whole, just as when
  // there is no marker.
  if (firstOption <= 0) return { question, options: [] }
  return {
    question: question.slice(0, firstOption).trim(),
    options: parseLetterOptions(question.slice(firstOption)),
  }
}

/** The text after a letter that is taken already is dropped. */
function parseLetterOptions(text: string): ClarificationOption[] {
  const markers = [...text.matchAll(OPTION_MARKER_PATTERN)]
  const options = new Map<string, ClarificationOption>()
  markers.forEach((marker, position) => {
    const key = marker[1]!
    const end = markers[position + 1]?.index
    const optionText = collapseWhitespace(text.slice(marker.index + marker[0].length, end))
    // A letter without text is not stored, so a later marker with the same letter can still fill
    // it. "A. 红 B. 蓝 A. 绿" gives A "红" and B "蓝".
    if (optionText && !options.has(key)) options.set(key, { key, text: optionText })
  })
  return [...options.values()]
}

function withOptions(question: ClarificationQuestion): ClarificationQuestion {
  if (question.options.length > 0) return question
  // Copies the question instead of changing it, and picks the options by the topic of its text.
  return { ...question, options: fallbackClarificationOptions(question.question) }
}

function isQuestion(
  question: ClarificationQuestion | undefined,
): question is ClarificationQuestion {
  return question !== undefined
}
