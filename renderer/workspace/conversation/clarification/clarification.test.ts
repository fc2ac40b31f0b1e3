/*
 * Pins down the text rules behind the question panel: how questions and options are read from a
 * message, and how answers are written to and read back from plain lines. The functions under test
 * take strings and records and return values, so the cases need no rendering or setup.
 */
import { describe, expect, test } from 'vitest'
import type { ConversationMessage } from '../../../api/records/conversation-message'
import {
  clarificationAnswersByMessage,
  parseClarificationAnswers,
  writeClarificationAnswer,
} from './clarification-answers'
import {
  clarificationIntroText,
  parseClarificationQuestions,
  structuredClarificationQuestions,
} from './parse-clarification-questions'

// The first table shows that payload questions replace those in the text, that repeats differing
// just in spacing merge, that a second option A is dropped, and that the "3." in 3.5 starts no
// question. Questions that bring no options get a set from A to D.
describe('clarification questions', () => {
  // Expected: each question, its first option and the keys of all its options.
  test.each<[text: string, sent: string[], expected: string[]]>([
    [
      '1. 用在哪个平台？ 2、有没有禁用元素？',
      [],
      [
        '用在哪个平台？ 淘宝/天猫商品主图 ABCD',
        '有没有禁用元素？ 避免侵权 logo 和官方角色细节 ABCD',
      ],
    ],
    ['1. 需要人物吗？ A. 是 B．否', [], ['需要人物吗？ 是 AB']],
    ['1. 选一个 A. 淘宝 A. 京东 B. 小红书', [], ['选一个 淘宝 AB']],
    [
      '放大 3.5 倍可以吗',
      ['2. 放大 3.5 倍可以吗'],
      ['放大 3.5 倍可以吗 按平台常见高转化方案 ABCD'],
    ],
    ['请看', ['给 VIP 看吗', '给  VIP 看吗'], ['给 VIP 看吗 确认已有授权并继续 ABCD']],
    [
      '1. 旧问题？',
      ['新问题？ A. 甲 B. 乙', '其他？'],
      ['新问题？ 甲 AB', '其他？ 按平台常见高转化方案 ABCD'],
    ],
  ])('parses "%s" with the payload questions %j', (text, sent, expected) => {
    const questions = parseClarificationQuestions(text, sent)
    const summaries = questions.map(
      ({ question, options }) =>
        `${question} ${options[0]?.text} ${options.map(({ key }) => key).join('')}`,
    )
    expect(summaries).toEqual(expected)
  })

  // In the last case 整体风格 occurs in both the intro and the question, so the cut has to be made at
  // the numbered question and not where its words first appear.
  test.each([
    ['好的。还需要你确认几个问题： 1. 用途？', '好的。'],
    ['1. 用途？', ''],
    ['我已理解需求，整体风格偏国风。 1. 整体风格 A. 国风', '我已理解需求，整体风格偏国风。'],
  ])('finds the intro of "%s"', (text, intro) => {
    expect(clarificationIntroText(text)).toBe(intro)
  })

  test('structured questions keep all their options', () => {
    // Five options go one past "D", so the test fails if the list is cut at four or "D" is
    // replaced by a free-text entry.
    const options = ['一', '二', '三', '四', '五']
    const [question] = structuredClarificationQuestions({
      structured_prompts: [{ question: '哪个？', options }],
    })!
    expect(question!.options.map(({ key, text }) => key + text)).toEqual([
      'A一',
      'B二',
      'C三',
      'D四',
      'E五',
    ])
  })
})

describe('clarification answers', () => {
  // The question itself contains a colon, so splitting a line at its first colon would yield the
  // key 比例.
  const size = { question: '比例：横还是竖？', options: [] }

  test('an option replaces the earlier answer and keeps the other lines', () => {
    // Two earlier answers, one with an ASCII colon and one with a full-width colon. The new answer
    // takes the place of the first, the second goes away, and so does the blank line.
    const composerText = '请快一点\n\n比例：横还是竖？: 横\n不急\n比例：横还是竖？：方'
    expect(writeClarificationAnswer(composerText, size, { key: 'B', text: '竖' })).toBe(
      '请快一点\n比例：横还是竖？：竖\n不急',
    )
    // For "D" the option's text 其他 is not written; the line ends after the colon.
    expect(writeClarificationAnswer('', size, { key: 'D', text: '其他' })).toBe(
      '比例：横还是竖？：',
    )
  })

  test('answers are matched to their question despite colons and spacing', () => {
    // 用途 is not among the given questions, so its line is split at the first colon. 谢谢 has no
    // colon and yields no entry.
    const answers = parseClarificationAnswers('比例：横还是竖？： 竖\n用途 :海报\r\n谢谢', [size])
    expect([...answers]).toEqual([
      ['比例：横还是竖？', '竖'],
      ['用途', '海报'],
    ])
  })

  test("answers belong to the preceding questions until the designer's next message", () => {
    // The ids are the positions in this list. 跳过 is passed over because of its type, 甲 and 乙 are
    // joined under message 0, and 丙 belongs to no questions because the designer's 好 came first.
    // Message 6 has an empty entry, since nothing follows it.
    const messages = [
      ['designer', 'clarification_questions', ''],
      ['user', 'clarification_skipped', '跳过'],
      ['user', 'user_clarification', '甲'],
      ['user', 'user_message', '乙'],
      ['designer', 'assistant_text', '好'],
      ['user', 'user_message', '丙'],
      ['designer', 'clarification_questions', ''],
    ].map(([sender_type, message_type, content_text], id) => ({
      id: String(id),
      sender_type,
      message_type,
      content_text,
      created_at: '',
    })) as ConversationMessage[]
    expect([...clarificationAnswersByMessage(messages)]).toEqual([
      ['0', '甲\n乙'],
      ['6', ''],
    ])
  })
})
