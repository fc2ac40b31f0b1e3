const BRIDGE_PREFIX = /^\s*Error invoking remote method '[^']*': Error:\s*/i

/** What pages show of any failure: its message without the words that the bridge puts before it. */
export function errorMessageText(error: unknown, fallback = '操作失败，请稍后重试。'): string {
  const message = error instanceof Error ? error.message.replace(BRIDGE_PREFIX, '').trim() : ''
  return message || fallback
}
