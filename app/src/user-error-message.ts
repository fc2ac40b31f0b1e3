const NO_PERMISSION = '没有读写该位置的权限，请检查文件夹权限或更换保存位置。'

const FILE_ERROR_MESSAGES: Readonly<Record<string, string>> = {
  ENOSPC: '磁盘空间不足，请清理后重试。',
  EACCES: NO_PERMISSION,
  EPERM: NO_PERMISSION,
  EROFS: NO_PERMISSION,
}

/**
 * The error's message, with Node's network and file system errors translated for the user.
 * "fetch failed" stays as it is: the renderer matches it to retry, and translates it itself.
 */
export function userErrorMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  // fetch() throws this error when the connection closes in the middle of the body.
  if (error instanceof TypeError && error.message === 'terminated') {
    return '网络连接中断，请检查网络后重试。'
  }
  if (!('syscall' in error && 'code' in error)) return error.message
  const code = String(error.code)
  return FILE_ERROR_MESSAGES[code] ?? `无法读写本机文件（${code}），请检查保存位置后重试。`
}
