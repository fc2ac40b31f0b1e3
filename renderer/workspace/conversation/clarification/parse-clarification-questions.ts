/*
 * Turns a message into clarification questions with lettered options. Questions from the payload
 * win if at least one carries inline options; otherwise the numbered list in the text is tried,
 * and the payload's plain questions come last. Questions left without options on these paths get
 * fallback ones, while already structured prompts are only given letters.
 */
import type { MessagePayload } from '../../../api/records/conversation-message'
import type { ClarificationOption, ClarificationQuestion } from './clarification-question'
import { fallbackClarificationOptions } from './fallback-clarification-options'
import { collapseWhitespace, stripQuestionNumber } from './question-text'

/**
 * The global flag is required by matchAll; search ignores it, so both can share the pattern
 * without carrying over a position.
 */
const OPTION_MARKER_PATTERN = /([A-D])[.．]\s*/g
// Matches "1." and "1、" but not the "3." of "3.5".
const NUMBERED_QUESTION_PATTERN = /(?:^|\s)\d+(?:、|[.．](?!\d))\s*/g

/** The message's questions: from its payload, or from the numbered list in its text. */
export function parseClarificationQuestions(
  text: string,
  fallbackQuestions: readonly string[],
): ClarificationQuestion[] {
  const fromPayload = fallbackQuestions
    .map((question) => parseQuestionText(question))
    .filter(isQuestion)
  // One question with inline options is enough to choose the payload; its other questions are then
  // filled with fallback options.
  if (fromPayload.some((question) => question.options.length > 0))
    return fromPayload.map(withOptions)

  const collapsed = collapseWhitespace(text)
  const numbers = [...collapsed.matchAll(NUMBERED_QUESTION_PATTERN)]
  // Each question runs from the end of its number to the start of the next; for the last one the
  // end is undefined, which slices to the end. "1. 风格？ 2. 用途？" gives "风格？" and "用途？".
  const numbered = numbers
    .map((number, position) =>
      parseQuestionText(
        collapsed.slice(number.index + number[0].length, numbers[position + 1]?.index),
      ),
    )
    .filter(isQuestion)
  if (numbered.length > 0) return numbered.map(withOptions)

  // The map drops repeated questions and keeps the order in which they first appear.
  const unique = new Map(fromPayload.map((question) => [question.question, question]))
  return [...unique.values()].map(withOptions)
}

/** The text before the first question number; "" if there is none. */
export function clarificationIntroText(text: string): string {
  // Without a number, search returns -1, which Math.max turns into 0, so the slice is empty.
  const collapsed = collapseWhitespace(text)
  return collapsed
    .slice(0, Math.max(0, collapsed.search(NUMBERED_QUESTION_PATTERN)))
    .replace(/还需要你确认几个问题[:：]?\s*$/, '')
    .trim()
}

/** The payload's structured questions; `undefined` if it has none. */
export function structuredClarificationQuestions(
  payload: MessagePayload | null | undefined,
): ClarificationQuestion[] | undefined {
  return payload?.structured_prompts?.flatMap(({ question, options }) => {
    // A prompt without options is dropped, so a payload that has only such prompts gives an empty
    // array, not undefined.
    if (!options) return []
    const lettered = options.map((text, position) => ({
      key: String.fromCharCode(65 + position),
      text,
    }))
    return [{ question, options: lettered }]
  })
}

function parseQuestionText(text: string): ClarificationQuestion | undefined {
  const question = stripQuestionNumber(text)
  if (!question) return undefined
  // Both -1 (no marker) and 0 (no question before the marker) leave the whole text as the
  // question.
  const firstOption = question.search(OPTION_MARKER_PATTERN)
  if (firstOption <= 0) return { question, options: [] }
  return {
    question: question.slice(0, firstOption).trim(),
    options: parseLetterOptions(question.slice(firstOption)),
  }
}

/** A repeated letter is ignored along with its text. */
function parseLetterOptions(text: string): ClarificationOption[] {
  const markers = [...text.matchAll(OPTION_MARKER_PATTERN)]
  const options = new Map<string, ClarificationOption>()
  markers.forEach((marker, position) => {
    const key = marker[1]!
    const end = markers[position + 1]?.index
    const optionText = collapseWhitespace(text.slice(marker.index + marker[0].length, end))
    if (optionText && !options.has(key)) options.set(key, { key, text: optionText })
  })
  return [...options.values()]
}

function withOptions(question: ClarificationQuestion): ClarificationQuestion {
  if (question.options.length > 0) return question
  return { ...question, options: fallbackClarificationOptions(question.question) }
}

function isQuestion(
  question: ClarificationQuestion | undefined,
): question is ClarificationQuestion {
  return question !== undefined
}
