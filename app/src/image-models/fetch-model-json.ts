import { isJsonObject } from '../files/json-file-store'
import { maskSecret } from './api-key'
import { DefiniteFailure } from './definite-failure'
import { watchConnections } from './watch-connections'

export interface ModelRequest {
  url: string
  /** Empty for a model service that needs none. */
  apiKey: string
  /** Sent by POST, a text as JSON; without one the request is a GET. */
  body?: string | FormData
}

/** How long to wait for the answer's head; its body may take as long as it likes. */
export interface ModelRequestLimit {
  timeoutMs: number
  timeoutMessage: string
}

export async function fetchModelJson(
  request: ModelRequest,
  limit?: ModelRequestLimit,
): Promise<unknown> {
  const response = await sendModelRequest(request, limit)
  if (response.ok) return parseReply(await response.text())
  // The status alone settles that there is no picture, even when the rest of the answer is lost.
  const reply = parseReply(await response.text().catch(() => ''))
  const message = failureMessage(reply) || `本地模型请求失败（${response.status}）。`
  throw new DefiniteFailure(withoutKey(message, request.apiKey))
}

export async function sendModelRequest(
  request: ModelRequest,
  limit?: ModelRequestLimit,
): Promise<Response> {
  const headers = modelHeaders(request)
  const aborter = new AbortController()
  const timer = limit && setTimeout(() => aborter.abort(), limit.timeoutMs)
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
    const obstacle = connections.obstacle(error)
    if (!obstacle) throw error
    const message = `无法连接模型服务（${obstacle}）。请检查 API 地址，并确认服务已启动。`
    throw new DefiniteFailure(message, { cause: error })
  } finally {
    clearTimeout(timer)
    connections.stop()
  }
}

function modelHeaders({ apiKey, body }: ModelRequest): Headers {
  const headers = new Headers({ accept: 'application/json' })
  if (typeof body === 'string') headers.set('content-type', 'application/json')
  if (!apiKey) return headers
  try {
    headers.set('authorization', `Bearer ${apiKey}`)
  } catch {
    // The error in hand quotes the key.
    throw new DefiniteFailure('API Key 含有无法发送的字符，请重新填写。')
  }
  return headers
}

function parseReply(text: string): unknown {
  if (!text) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return { error: { message: text.trim() || '模型接口返回了非 JSON 内容。' } }
  }
}

function failureMessage(reply: unknown): string {
  if (!isJsonObject(reply)) return ''
  const { error, message } = reply
  const texts = [isJsonObject(error) ? error.message : undefined, message]
  return texts.find((text): text is string => typeof text === 'string' && text !== '') ?? ''
}

/** Some services quote the refused key in their answer. */
function withoutKey(message: string, apiKey: string): string {
  return apiKey ? message.replaceAll(apiKey, maskSecret(apiKey)) : message
}
