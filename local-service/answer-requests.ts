/*
 * Turns the route table into one Node request listener. A request is read whole and, unless it is
 * a control call, logged; then a pending fault may fail or drop it, the handler runs, the records
 * are saved and the answer goes out. The order matters: a request that a fault fails or drops
 * still shows in the log, and a held answer describes work that is already saved.
 */
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http'
import { signedInAccount } from './accounts/sessions'
import { answerOfOrderedFailure, type Faults } from './control/faults'
import type { RequestLog } from './control/request-log'
import { findRoute } from './http/find-route'
import { readBody } from './http/read-body'
import { notFound, Refusal } from './http/refusal'
import type { AnswerOnce } from './http/remembered-answers'
import type { Route, ServiceAnswer, ServiceRequest } from './http/route'
import { answerOfFailure, sendAnswer } from './http/send-answer'
import { type Records, saveRecords } from './records/records'

/**
 * Compared by exact equality, so a longer path below one of these still needs a session.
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
  answerOnce: AnswerOnce
}

export function answerRequests(context: RequestContext): RequestListener {
  return (message, response) => {
    answer(context, message, response).catch((failure) => {
      // Reached when the client went away in the middle of its request.
      if (response.headersSent) response.destroy()
      else sendAnswer(response, answerOfFailure(failure))
    })
  }
}

async function answer(
  context: RequestContext,
  message: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { faults, log } = context
  const method = message.method ?? 'GET'
  const { pathname: path, searchParams: query } = new URL(message.url ?? '/', 'http://service')
  const body = await readBody(message)
  const { headers } = message
  const call = { method, path, query, headers, body }
  if (!path.startsWith('/__control/')) {
    log.add({ method, path, query: Object.fromEntries(query), headers, rawBody: body })
  }

  const fault = faults.take(call)
  if (fault?.kind === 'fail') return sendAnswer(response, answerOfOrderedFailure(fault.pattern))
  // A drop without `when` counts as "before" and ends here with no handler run; just "after" gets
  // past this line to the second check.
  if (fault?.kind === 'drop' && fault.pattern.when !== 'after') return void response.destroy()

  // A thrown refusal becomes an ordinary answer here, so the save below runs for failed calls too.
  const done = await work(context, call).catch(answerOfFailure)
  // Written before it is told: what a client knows survives a restart.
  saveRecords(context.records)

  if (fault?.kind === 'drop') return void response.destroy()
  if (fault?.kind === 'hold') await fault.released
  sendAnswer(response, done)
}

async function work(
  { routes, records, answerOnce }: RequestContext,
  call: Omit<ServiceRequest, 'params' | 'userId'>,
): Promise<ServiceAnswer> {
  const account = signedInAccount(records, call.headers)
  // This precedes the route lookup, so a signed-out call to an unknown `/api/` path is refused
  // with 401 rather than reported as not found.
  if (!account && call.path.startsWith('/api/') && !PUBLIC_API_PATHS.includes(call.path)) {
    throw new Refusal(401, 'UNAUTHORIZED', '请先登录。')
  }
  const found = findRoute(routes, call.method, call.path)
  if (!found) throw notFound('这个地址')

  const request = { ...call, params: found.params, userId: account?.id ?? '' }
  const handle = async () => found.route.handle(request)
  const key = call.headers['idempotency-key']
  if (call.method === 'GET' || !key) return handle()
  // User, method and path are part of the key, so two accounts that both send `k1` don't share an
  // answer.
  return answerOnce(`${request.userId} ${call.method} ${call.path} ${key}`, handle)
}
