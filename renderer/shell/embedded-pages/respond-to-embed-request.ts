import { DesktopApiError } from '../../api/client/desktop-api-error'
import { errorMessageText } from '../../api/client/error-message-text'
import {
  API_REQUEST,
  API_RESPONSE,
  type EmbedMessage,
  postEmbedMessage,
} from '../../api/web/embed-message'

/** Whether the message is an API request with an id to respond to. */
export function isApiRequest(message: EmbedMessage): boolean {
  return message.type === API_REQUEST && message.requestId !== ''
}

/** Posts the result or error of an API request back to the embedded page. */
export async function respondToEmbedRequest(
  { source, origin }: MessageEvent,
  { token, requestId }: EmbedMessage,
  request: Promise<unknown>,
): Promise<void> {
  const outcome = await request.then((data) => ({ data }), toErrorPayload)
  postEmbedMessage(source, origin, { type: API_RESPONSE, token, requestId, ...outcome })
}

function toErrorPayload(error: unknown) {
  const apiError = error instanceof DesktopApiError ? error : undefined
  return {
    error: {
      code: apiError?.code || 'DESKTOP_BRIDGE_ERROR',
      message: errorMessageText(error, '桌面端请求失败。'),
      status: apiError?.status ?? 0,
    },
  }
}
