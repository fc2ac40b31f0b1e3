/*
 * Fills a project's conversation with canned question and answer pairs from a fixed list that
 * repeats when it runs out.
 */
import { newMessage } from '../projects/message'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'

const EXCHANGES = [
  ['标题能再大一点吗？', '可以，我把标题放大一档，仍留出四周的空。'],
  ['绿色会不会太深？', '在手机上看会浅一些。需要的话我给你一版浅松绿对比。'],
  ['礼盒要不要露出侧面？', '俯视最能看清九格。侧面可以放到第二张。'],
  ['文字先不加价格。', '好，价格和促销字都不出现。'],
] as const

/** Appends `count` messages, alternating between user and designer. */
export function addConversation(
  { now }: ServiceContext,
  { project }: ProjectRecord,
  count: number,
): void {
  for (let index = 0; index < count; index += 1) {
    // Two messages share one pair: index 9 gives floor(9 / 2) % 4 = 0, the first pair again, and
    // as an odd index takes its answer.
    const [question, answer] = EXCHANGES[Math.floor(index / 2) % EXCHANGES.length]!
    project.messages.push(
      index % 2 === 0
        ? newMessage(now(), 'user', 'user_message', question)
        : newMessage(now(), 'designer', 'assistant_text', answer),
    )
  }
}
