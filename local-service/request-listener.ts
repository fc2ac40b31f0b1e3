/*
 * Takes a request from the raw Node message to its response: the body is read, the request logged
 * and an injected fault looked up, then dispatch checks the sign-in, finds the route and runs its
 * handler. Errors from dispatch become error responses and still pass through the save that comes
 * before responding. Errors from other steps, such as reading the body or saving, end up in the
 * listener's catch.
 */
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http'
import { signedInAccount } from './accounts/sessions'
import { type Faults, injectedFailureResponse } from './control/faults'
import type { RequestLog } from './control/request-log'
import { findRoute } from './http/find-route'
import { HttpError, notFound } from './http/http-error'
import type { RunOnce } from './http/idempotency-cache'
import { readBody } from './http/read-body'
import type { Route, ServiceRequest, ServiceResponse } from './http/route'
import { errorResponse, sendResponse } from './http/send-response'
import { type Records, saveRecords } from './records/records'

/**
 * These paths can be called without signing in; the handler then gets an empty userId.
 */
const PUBLIC_API_PATHS = [
  '/api/auth/desktop-login/exchange',
  '/api/desktop/updates/check',
  '/api/desktop/updates/events',
]

export interface RequestContext {
  routes: readonly Route[]
  records: Records
  log: RequestLog
  faults: Faults
  runOnce: RunOnce
}

export function createRequestListener(context: RequestContext): RequestListener {
  return (message, response) => {
    handleRequest(context, message, response).catch((error) => {
      // The client disconnected while sending its request.
      if (response.headersSent) response.destroy()
      else sendResponse(response, errorResponse(error))
    })
  }
}

async function handleRequest(
  context: RequestContext,
  message: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { faults, log } = context
  const method = message.method ?? 'GET'
  // A request line normally carries just a path and query, and URL needs a base to parse them. The
  // host of that base isn't used.
  const { pathname: path, searchParams: query } = new URL(message.url ?? '/', 'http://service')
  const body = await readBody(message)
  const { headers } = message
  const incoming = { method, path, query, headers, body }
  // Requests to the control paths stay out of the log.
  if (!path.startsWith('/__control/')) {
    await log.add({ method, path, query: Object.fromEntries(query), headers, rawBody: body })
  }

  // A 'fail' or an early 'drop' ends here, before the handler runs, so the request changes no
  // records. A drop with when set to 'after' goes on: the change is made and saved, and only the
  // response is lost.
  const fault = faults.take(incoming)
  if (fault?.kind === 'fail') return sendResponse(response, injectedFailureResponse(fault.pattern))
  if (fault?.kind === 'drop' && fault.pattern.when !== 'after') return void response.destroy()

  const result = await dispatch(context, incoming).catch(errorResponse)
  // Persist before responding, so that whatever a client has seen survives a restart.
  saveRecords(context.records)

  if (fault?.kind === 'drop') return void response.destroy()
  if (fault?.kind === 'hold') {
    // Later changes to the records must not show in the held response.
    const data = structuredClone(result.data)
    // By now the changes are saved, so other requests can see them while this response waits.
    await fault.released
    return sendResponse(response, { ...result, data })
  }
  sendResponse(response, result)
}

async function dispatch(
  { routes, records, runOnce }: RequestContext,
  incoming: Omit<ServiceRequest, 'params' | 'userId'>,
): Promise<ServiceResponse> {
  const account = signedInAccount(records, incoming.headers)
  // Sign-in is required under /api/ alone; other paths go on to the route lookup without an
  // account.
  if (!account && incoming.path.startsWith('/api/') && !PUBLIC_API_PATHS.includes(incoming.path)) {
    throw new HttpError(401, 'UNAUTHORIZED', '请先登录。')
  }
  const found = findRoute(routes, incoming.method, incoming.path)
  if (!found) throw notFound('这个地址')

  const request = { ...incoming, params: found.params, userId: account?.id ?? '' }
  // The async wrapper turns a plain return value or a synchronous throw into a promise, so both
  // ways of running the handler look the same.
  const handle = async () => found.route.handle(request)
  const key = incoming.headers['idempotency-key']
  // A GET, or a request without an idempotency key, runs its handler each time.
  if (incoming.method === 'GET' || !key) return handle()
  // User, method and path are part of the cache key, so the same idempotency key from another user
  // or for another path counts as a separate request.
  return runOnce(`${request.userId} ${incoming.method} ${incoming.path} ${key}`, handle)
}
