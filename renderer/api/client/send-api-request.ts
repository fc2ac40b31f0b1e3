/*
 * Sends one API request through the current transport, with a path check before it and a time
 * limit around each attempt. A failure is retried once, and only if repeating the request cannot
 * act twice and the error looks like a lost connection.
 */
import type { DesktopApiRequest, DesktopApiResponse } from '../../../contract/api'
import { DesktopApiError } from './desktop-api-error'
import { DEV_BRIDGE_ERROR } from './dev-bridge-request'
import { findIdempotencyKey } from './find-idempotency-key'
import { getTransport } from './transport'

const API_REQUEST_TIMEOUT_MS = 60_000
const NETWORK_FAILURE =
  /fetch failed|failed to fetch|network failed|network request failed|econnreset|socket hang up/i

/** Sends the request through the host. An idempotent one is retried once after a network error. */
export async function sendApiRequest(request: DesktopApiRequest): Promise<DesktopApiResponse> {
  rejectDotSegments(request.path)
  // Each attempt starts its own request and its own 60-second timer.
  const attempt = () => withApiTimeout(getTransport().api.request(request))
  try {
    return await attempt()
  } catch (error) {
    if (!isIdempotentRequest(request) || !isRetryableRequestError(error)) throw error
    return attempt()
  }
}

/**
 * Ids can come from the page's URL. Callers encode them, but "." and ".." survive encoding and
 * would reach a different endpoint.
 */
function rejectDotSegments(path: string): void {
  // The query and fragment are cut off first, because dots there do not change the endpoint:
  // '/a?x=/../b' passes, '/a/%2E./b' does not.
  const segments = path.replace(/[?#].*$/s, '').split('/')
  if (segments.some((segment) => /^(?:\.|%2e){1,2}$/i.test(segment))) {
    throw new DesktopApiError('INVALID_PATH', '请求地址无效。', 400)
  }
}

/**
 * The timeout only stops the waiting; the request itself is not cancelled and may still take
 * effect.
 */
async function withApiTimeout<Result>(attempt: Promise<Result>): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      const text = '服务端尚未返回结果，请查看项目列表确认任务状态后重试。'
      reject(new DesktopApiError('DESKTOP_API_TIMEOUT', text, 504))
    }, API_REQUEST_TIMEOUT_MS)
  })
  try {
    return await Promise.race([attempt, timeout])
  } finally {
    clearTimeout(timer)
  }
}

function isIdempotentRequest({ method = 'GET', headers }: DesktopApiRequest): boolean {
  const isReadOnly = ['GET', 'HEAD', 'OPTIONS'].includes(method.trim().toUpperCase())
  return isReadOnly || findIdempotencyKey(headers) !== undefined
}

function isRetryableRequestError(error: unknown): boolean {
  // A timeout or a rejected path has a different code, so neither is sent again.
  if (error instanceof DesktopApiError) return error.code === DEV_BRIDGE_ERROR
  return error instanceof Error && NETWORK_FAILURE.test(error.message)
}
