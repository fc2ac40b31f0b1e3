/*
 * Writes an answer to the HTTP response, either as a raw body or inside the JSON envelope, and
 * turns thrown failures into answers of the same form.
 */
import type { ServerResponse } from 'node:http'
import { Refusal } from './refusal'
import type { ServiceAnswer } from './route'

export function sendAnswer(response: ServerResponse, answer: ServiceAnswer): void {
  const status = answer.status ?? (answer.error ? 400 : 200)
  // Compares with undefined so that an empty string or buffer still counts as a raw body.
  if (answer.body !== undefined) {
    response.writeHead(status, answer.headers)
    response.end(answer.body)
    return
  }
  // The answer's headers come last so that they can replace these defaults.
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Cache-Control': 'no-store',
    ...answer.headers,
  })
  response.end(JSON.stringify({ data: answer.data ?? null, error: answer.error ?? null }))
}

export function answerOfFailure(failure: unknown): ServiceAnswer {
  if (failure instanceof Refusal) {
    return {
      status: failure.status,
      error: { code: failure.code, message: failure.message },
    }
  }
  console.error('The local service failed at a request:', failure)
  return { status: 500, error: { code: 'INTERNAL_ERROR', message: '服务暂时不可用，请稍后重试。' } }
}

/**
 * Decides whether an answer is remembered for repeated calls; after an error the work can run
 * again.
 */
export function isSuccess(answer: ServiceAnswer): boolean {
  return !answer.error && (answer.status ?? 200) < 300
}
