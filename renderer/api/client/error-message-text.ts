const BRIDGE_PREFIX = /^\s*Error invoking remote method '[^']*': Error:\s*/i

/** The text to show for any error: its message without the IPC prefix. */
export function errorMessageText(error: unknown, fallback = '操作失败，请稍后重试。'): string {
  const message = error instanceof Error ? error.message.replace(BRIDGE_PREFIX, '').trim() : ''
  // Node's fetch() reports every unreachable server with this message.
  if (message === 'fetch failed') return '网络连接失败，请检查网络后重试。'
  return message || fallback
}
