import { DesktopApiError } from '../desktop-client/desktop-api-error'
import { errorMessageText } from '../desktop-client/error-message-text'
import { API_REQUEST, API_RESPONSE, type EmbedMessage, postEmbedMessage } from './embed-message'

/** Whether the framed page asks for a call that it can be answered. */
export function isApiRequest(message: EmbedMessage): boolean {
  return (
    message.type === API_REQUEST &&
    typeof message.requestId === 'string' &&
    message.requestId !== ''
  )
}

/** Tells the framed page what became of the call that it asked for. */
export async function answerEmbedRequest(
  { source, origin }: MessageEvent,
  { token, requestId }: EmbedMessage,
  call: Promise<unknown>,
): Promise<void> {
  const answer = await call.then((data) => ({ data }), failure)
  postEmbedMessage(source, origin, { type: API_RESPONSE, token, requestId, ...answer })
}

function failure(error: unknown) {
  const known = error instanceof DesktopApiError ? error : undefined
  return {
    error: {
      code: known?.code || 'DESKTOP_BRIDGE_ERROR',
      message: errorMessageText(error, '桌面端请求失败。'),
      status: known?.status ?? 0,
    },
  }
}
