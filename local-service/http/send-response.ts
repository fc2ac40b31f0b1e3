/*
 * Writes a handler's result to the HTTP response, raw or in the JSON envelope, and maps thrown
 * errors to results that can be sent the same way.
 */
import type { ServerResponse } from 'node:http'
import { HttpError } from './http-error'
import type { ServiceResponse } from './route'

export function sendResponse(response: ServerResponse, result: ServiceResponse): void {
  // An error without a status is sent as 400, and a result with neither as 200.
  const status = result.status ?? (result.error ? 400 : 200)
  if (result.body !== undefined) {
    response.writeHead(status, result.headers)
    response.end(result.body)
    return
  }
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Cache-Control': 'no-store',
    ...result.headers,
  })
  response.end(JSON.stringify({ data: result.data ?? null, error: result.error ?? null }))
}

export function errorResponse(error: unknown): ServiceResponse {
  if (error instanceof HttpError) {
    return {
      status: error.status,
      error: { code: error.code, message: error.message },
    }
  }
  // The cause goes to the log only, as the client receives a general message.
  console.error('Local service request failed:', error)
  return { status: 500, error: { code: 'INTERNAL_ERROR', message: '服务暂时不可用，请稍后重试。' } }
}

/**
 * The idempotency cache stores a response only if this holds, so a failed request can be retried
 * under its key.
 */
export function isSuccess(result: ServiceResponse): boolean {
  return !result.error && (result.status ?? 200) < 300
}
