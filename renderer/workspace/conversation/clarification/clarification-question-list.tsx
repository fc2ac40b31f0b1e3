/*
 * Shows numbered questions with lettered options and marks those that the answer text already
 * picks. The text is parsed into a map from question to answer, selectedOption looks a question up
 * in it, and Option draws the result. The list keeps no selection of its own: a click just calls
 * `onSelectOption`, and the marks change when a new `answerText` comes in.
 */
import type { ClarificationAnswers } from './clarification-answers'
import { parseClarificationAnswers } from './clarification-answers'
import type { ClarificationOption, ClarificationQuestion } from './clarification-question'
import './clarification-question-list.css'
import { ReasonDisclosure } from '../reason-disclosure'
import { collapseWhitespace, questionKeyText } from './question-text'

interface ClarificationQuestionListProps {
  /** Shown above the questions, unless it is empty. */
  summary: string
  questions: readonly ClarificationQuestion[]
  /** The "question: answer" lines, which select the matching options. */
  answerText: string
  /** Omitted for past questions. */
  onSelectOption?: (question: ClarificationQuestion, option: ClarificationOption) => void
}

export function ClarificationQuestionList({
  summary,
  questions,
  answerText,
  onSelectOption,
}: ClarificationQuestionListProps) {
  // The parser needs the questions to split lines correctly: for the question "比例：横还是竖？" the line
  // "比例：横还是竖？：竖" gives 竖, where a cut at the first colon would give the wrong key and answer.
  const answers = parseClarificationAnswers(answerText, questions)
  // The summary is also the disclosure's key, so a changed text mounts it afresh and drops the
  // state of the old one.
  return (
    <>
      {summary && (
        <ReasonDisclosure
          key={summary}
          text={summary}
          lines={2}
          label="需求说明"
          className="clarification-summary"
        />
      )}
      <ol className="clarification-questions">
        {questions.map((question, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the questions of a message never change
          <li key={index}>
            <span aria-hidden>{index + 1}</span>
            <p>{question.question}</p>
            <ul>
              {question.options.map((option) => (
                <li key={option.key}>
                  <Option
                    option={option}
                    selected={option === selectedOption(question, answers)}
                    question={question}
                    onSelect={onSelectOption}
                  />
                </li>
              ))}
            </ul>
          </li>
        ))}
      </ol>
    </>
  )
}

/**
 * `selected` results from comparing option objects by identity, which works because selectedOption
 * returns an element of the question's own `options`, not a copy.
 */
function Option(props: {
  option: ClarificationOption
  selected: boolean
  question: ClarificationQuestion
  onSelect: ClarificationQuestionListProps['onSelectOption']
}) {
  const { option, selected, question, onSelect } = props
  const content = (
    <>
      <kbd>{option.key}</kbd>
      {option.text}
    </>
  )
  const className = `clarification-option ${selected ? 'selected' : ''}`
  // Past options are plain text and not disabled buttons, so they can't be pressed.
  if (!onSelect) return <span className={`${className} readonly`}>{content}</span>
  return (
    <button
      type="button"
      className={className}
      aria-label={`选择 ${option.key}：${question.question}`}
      aria-description={option.text}
      aria-pressed={selected}
      onClick={() => onSelect(question, option)}
    >
      {content}
    </button>
  )
}

/** A free-text answer selects option "D". */
function selectedOption(
  { question, options }: ClarificationQuestion,
  answers: ClarificationAnswers,
): ClarificationOption | undefined {
  // The key must be built with the same function as in the parser, or the lookup would miss.
  const answer = answers.get(questionKeyText(question))
  // Undefined means that no line answers the question. An empty answer is different: "用途？：" has
  // been started, and goes on to select "D" below.
  if (answer === undefined) return undefined
  // The parser has collapsed the answer's whitespace, so the option's text needs the same before
  // comparing. With A 横, B 竖 and D, the answer 竖 selects B and 方 selects D; without a D, 方 selects
  // nothing. Of two options with equal text the first is marked.
  return (
    options.find((option) => collapseWhitespace(option.text) === answer) ??
    options.find((option) => option.key === 'D')
  )
}
