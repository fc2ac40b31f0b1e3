/*
 * Picks the next round of clarification questions and adds it to the project's messages as one
 * designer message. The round number kept in the intake selects the questions, and the form
 * decides whether they are written into the message text or carried in its payload. The caller in
 * the workflow steps then parks the job until the user responds; nothing here touches the job
 * itself.
 */
import { newMessage } from '../projects/message'
import type { Message } from '../projects/project'
import type { ProjectRecord } from '../projects/project-record'
import { newId } from '../records/new-id'
import type { ServiceContext } from '../records/service-context'
import type { QuestionForm } from '../records/settings'
import { headlineOfBrief } from './headline'

interface Question {
  question: string
  options: string[]
}

/** The first round asks about purpose and style, the second about text and audience. */
const ROUNDS: readonly Question[][] = [
  [
    {
      question: '这组图主要用在哪里？',
      options: ['线上商品主图', '社交平台封面', '门店海报', '其他，补充回答'],
    },
    {
      question: '画面更偏哪种质感？',
      options: ['暖色插画', '棚拍静物', '国风纸艺', '其他，补充回答'],
    },
    {
      question: '有没有需要避开的内容？',
      options: ['不出现价格', '不出现人物', '不用大红大金', '其他，补充回答'],
    },
  ],
  [
    {
      question: '标题之外还要放哪些文字？',
      options: ['只放标题', '标题和一句短句', '标题、短句和规格', '其他，补充回答'],
    },
    {
      question: '主要送给谁？',
      options: ['长辈和家人', '同事和客户', '自己留着吃', '其他，补充回答'],
    },
  ],
]

export function askQuestions(
  { now }: ServiceContext,
  { project, brief, intake }: ProjectRecord,
  form: QuestionForm,
): void {
  // The index is read before the counter goes up: 0 gives the first round, 1 the second, and 2 % 2
  // = 0 starts again with the first.
  const questions = ROUNDS[intake.questionRounds % ROUNDS.length]!
  const subject = headlineOfBrief(brief)
  // The intake step looks up the form of the next round by this counter, so without the increment
  // the same round would be asked again.
  intake.questionRounds += 1
  project.status = 'waiting_clarification'
  project.messages.push(
    form === 'numbered' ? inText(now(), subject, questions) : inPayload(now(), subject, questions),
  )
}

function inText(now: Date, subject: string, questions: readonly Question[]): Message {
  const list = questions.map((question, index) => `${index + 1}. ${withLetters(question)}`)
  return newMessage(
    now,
    'designer',
    'clarification_questions',
    `需求收到了。主角是“${subject}”，画面会干净、安静。还需要你确认几个问题：\n${list.join('\n')}`,
  )
}

/**
 * Sends the questions twice in the payload: as lettered strings and as objects with separate
 * options.
 */
function inPayload(now: Date, subject: string, questions: readonly Question[]): Message {
  return newMessage(
    now,
    'designer',
    'clarification_questions',
    `“${subject}”的方向清楚了，再确认两点就开始构思。`,
    {
      payload: {
        workflow_run_id: newId('run'),
        questions: questions.map(withLetters),
        structured_prompts: questions,
      },
    },
  )
}

function withLetters({ question, options }: Question): string {
  // There are letters for four options; a fifth would get "undefined" as its letter.
  const lettered = options.map((option, index) => `${'ABCD'[index]}. ${option}`)
  return `${question} ${lettered.join(' ')}`
}
