const BRIDGE_PREFIX = /^\s*Error invoking remote method '[^']*': Error:\s*/i

/** What pages show of any failure: its message without the words that the bridge puts before it. */
export function errorMessageText(error: unknown, fallback = '操作失败，请稍后重试。'): string {
  const message = error instanceof Error ? error.message.replace(BRIDGE_PREFIX, '').trim() : ''
  // All that the host's HTTP client says of a service that it cannot reach.
  if (message === 'fetch failed') return '网络连接失败，请检查网络后重试。'
  return message || fallback
}
