import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ServiceAnswer } from './route'
import { isSuccess } from './send-answer'

/** Gives a repeated call the answer of its first run, so that no work is done or paid twice. */
export type AnswerOnce = (key: string, work: () => Promise<ServiceAnswer>) => Promise<ServiceAnswer>

/** One file per key: answers can be large, and each is written once and hardly ever read. */
export function rememberAnswersIn(folder: string): AnswerOnce {
  const underWay = new Map<string, Promise<ServiceAnswer>>()
  mkdirSync(folder, { recursive: true })

  return (key, work) => {
    const file = join(folder, `${createHash('sha256').update(key).digest('hex')}.json`)
    const known = underWay.get(file) ?? readAnswer(file)
    if (known) return Promise.resolve(known)
    const answer = work()
      .then((done) => {
        if (isSuccess(done)) writeFileSync(file, JSON.stringify(done))
        return done
      })
      .finally(() => underWay.delete(file))
    underWay.set(file, answer)
    return answer
  }
}

function readAnswer(file: string): ServiceAnswer | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as ServiceAnswer
  } catch {
    return undefined
  }
}
