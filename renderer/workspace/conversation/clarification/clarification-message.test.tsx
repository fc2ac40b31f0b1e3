/*
 * Renders ClarificationMessage to static markup and checks when a text without numbered questions
 * is shown: it is left out beside open questions from the payload, but kept beside past structured
 * ones and when there are no questions at all.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { MessagePayload } from '../../../api/records/conversation-message'
import { ClarificationMessage } from './clarification-message'

const options = ['海报', '封面']
/**
 * `workflow_run_id` is needed here: without it the component ignores `structured_prompts` and
 * parses the text instead.
 */
const structured = { workflow_run_id: 'run', structured_prompts: [{ question: '用途？', options }] }

test.each<[string, payload: MessagePayload, isOpen: boolean, isShown: boolean]>([
  ['beside open questions', { questions: ['用途？'] }, true, false],
  ['beside past structured questions', structured, false, true],
  ['without questions', {}, true, true],
])('whether a text without a question number is shown %s', (_, payload, isOpen, isShown) => {
  const message = {
    id: 'message',
    sender_type: 'designer',
    message_type: 'clarification_questions',
    content_text: '方向清楚了。',
    created_at: '',
    payload_json: payload,
  } as const
  const markup = renderToStaticMarkup(
    <ClarificationMessage
      message={message}
      answerText=""
      onSelectOption={isOpen ? () => {} : undefined}
      skipping={false}
    />,
  )
  expect(markup.includes('方向清楚了。')).toBe(isShown)
})
