import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isAcceptedAttachment } from './attachment-kinds'

export interface AttachmentUploadQueue {
  enqueue: (files: readonly File[]) => void
  /** Files of the current scope are queued or uploading. */
  busy: boolean
  /** Rejects new files. */
  disabled: boolean
  /** The user-facing message of the last rejected or failed upload. */
  error: string
}

/** Uploads files one at a time. Changing `scope` discards the files that are still queued. */
export function useAttachmentUploadQueue(
  scope: string,
  upload: (file: File) => Promise<unknown>,
  disabled = false,
): AttachmentUploadQueue {
  const queue = useRef<File[]>([])
  const running = useRef(false)
  const latest = useRef({ scope, upload, disabled })
  const [busyScope, setBusyScope] = useState<string>()
  const [error, setError] = useState('')

  useLayoutEffect(() => {
    latest.current = { scope, upload, disabled }
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: a scope change empties the queue
  useEffect(() => {
    return () => {
      queue.current = []
      setError('')
    }
  }, [scope])

  async function drainQueue() {
    running.current = true
    while (!latest.current.disabled) {
      const file = queue.current.shift()
      if (!file) break
      const startScope = latest.current.scope
      try {
        await latest.current.upload(file)
      } catch {
        if (latest.current.scope === startScope) {
          setError(`上传失败：${file.name}，可重新选择上传；其他文件继续上传。`)
        }
      }
    }
    queue.current = []
    running.current = false
    setBusyScope(undefined)
  }

  function enqueue(files: readonly File[]) {
    if (latest.current.disabled) return
    const rejected = files.filter((file) => !isAcceptedAttachment(file))
    if (rejected.length > 0) {
      setError(`不支持的附件：${rejected.map((file) => file.name).join('、')}`)
    }
    queue.current.push(...files.filter(isAcceptedAttachment))
    if (queue.current.length === 0) return
    setBusyScope(latest.current.scope)
    if (!running.current) void drainQueue()
  }

  return { enqueue, busy: busyScope === scope, disabled, error }
}
