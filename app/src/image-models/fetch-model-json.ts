import * as v from 'valibot'
import { optionalField, stringField } from '../schemas/tolerant-fields'
import { maskSecret } from './api-key'
import { DefiniteFailure } from './definite-failure'
import { rejectUrlCredentials } from './model-base-url'
import { readModelResponse } from './read-model-response'
import { watchConnections } from './watch-connections'

export interface ModelRequest {
  url: string
  /** Empty when the model service needs no key. */
  apiKey: string
  /** A string is sent as JSON. The request is a POST with a body and a GET without. */
  body?: string | FormData
}

/** A timeout for the response headers. Reading the body is not limited. */
export interface ModelRequestLimit {
  timeoutMs: number
  timeoutMessage: string
}

/** A timeout is counted in this many ticks, and a sleep uses up at most one of them. */
const TIMEOUT_TICKS = 60

const ErrorBodySchema = v.object({
  error: optionalField(v.object({ message: stringField })),
  message: stringField,
})

export async function fetchModelJson(
  request: ModelRequest,
  limit?: ModelRequestLimit,
): Promise<unknown> {
  const response = await sendModelRequest(request, limit)
  if (response.ok) return parseResponseBody(await readText(response))
  // An error status is a definite failure even if the body cannot be read.
  const text = await readText(response).catch(() => '')
  const message = failureMessage(text) || `本地模型请求失败（${response.status}）。`
  throw new DefiniteFailure(redactKey(message, request.apiKey))
}

export async function sendModelRequest(
  request: ModelRequest,
  limit?: ModelRequestLimit,
): Promise<Response> {
  // Profiles of earlier versions may have credentials in their URL.
  rejectUrlCredentials(request.url)
  const headers = modelHeaders(request)
  const aborter = new AbortController()
  const timer = limit && abortAfter(aborter, limit.timeoutMs)
  const connections = watchConnections()
  try {
    return await fetch(request.url, {
      method: request.body === undefined ? 'GET' : 'POST',
      headers,
      body: request.body,
      signal: aborter.signal,
    })
  } catch (error) {
    if (limit && aborter.signal.aborted) throw new Error(limit.timeoutMessage)
    const connectFailure = connections.connectFailure(error)
    if (!connectFailure) throw error
    const message = `无法连接模型服务（${connectFailure}）。请检查 API 地址，并确认服务已启动。`
    throw new DefiniteFailure(message, { cause: error })
  } finally {
    clearInterval(timer)
    connections.stop()
  }
}

/**
 * Counts only the time that the computer is awake. On macOS and Windows a single timer would expire
 * during a sleep, and the images that the model has billed would be lost.
 */
function abortAfter(aborter: AbortController, timeoutMs: number): NodeJS.Timeout {
  let ticks = 0
  return setInterval(() => {
    ticks += 1
    if (ticks === TIMEOUT_TICKS) aborter.abort()
  }, timeoutMs / TIMEOUT_TICKS)
}

function modelHeaders({ apiKey, body }: ModelRequest): Headers {
  const headers = new Headers({ accept: 'application/json' })
  if (typeof body === 'string') headers.set('content-type', 'application/json')
  if (!apiKey) return headers
  try {
    headers.set('authorization', `Bearer ${apiKey}`)
  } catch {
    // Don't rethrow: the original error message contains the key.
    throw new DefiniteFailure('API Key 含有无法发送的字符，请重新填写。')
  }
  return headers
}

async function readText(response: Response): Promise<string> {
  return new TextDecoder().decode(await readModelResponse(response))
}

function parseResponseBody(text: string): unknown {
  if (!text) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return { error: { message: text.trim() || '模型接口返回了非 JSON 内容。' } }
  }
}

function failureMessage(text: string): string {
  // A gateway in front of the model responds with an HTML page.
  if (text.trimStart().startsWith('<')) return ''
  const { success, output } = v.safeParse(ErrorBodySchema, parseResponseBody(text))
  return success ? output.error?.message || output.message : ''
}

/** Some services echo the rejected key in their error message. */
function redactKey(message: string, apiKey: string): string {
  return apiKey ? message.replaceAll(apiKey, maskSecret(apiKey)) : message
}
