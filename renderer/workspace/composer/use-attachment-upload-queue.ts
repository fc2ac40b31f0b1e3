import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isAcceptedAttachment } from './attachment-kinds'

export interface AttachmentUploadQueue {
  enqueue: (files: readonly File[]) => void
  busy: boolean
  /** Takes no files for now. */
  disabled: boolean
  /** The last rejection or failure, in the user's words. */
  error: string
}

/** Uploads one file after the other. A new scope drops the files that still wait. */
export function useAttachmentUploadQueue(
  scope: string,
  upload: (file: File) => Promise<unknown>,
  disabled = false,
): AttachmentUploadQueue {
  const waiting = useRef<File[]>([])
  const running = useRef(false)
  const latest = useRef({ scope, upload, disabled })
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')

  useLayoutEffect(() => {
    latest.current = { scope, upload, disabled }
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: leaving a scope is what empties the queue
  useEffect(() => {
    return () => {
      waiting.current = []
      setError('')
    }
  }, [scope])

  async function uploadWaiting() {
    running.current = true
    setBusy(true)
    while (!latest.current.disabled) {
      const file = waiting.current.shift()
      if (!file) break
      const startedIn = latest.current.scope
      try {
        await latest.current.upload(file)
      } catch {
        if (latest.current.scope === startedIn) {
          setError(`上传失败：${file.name}，可重新选择上传；其他文件继续上传。`)
        }
      }
    }
    waiting.current = []
    running.current = false
    setBusy(false)
  }

  function enqueue(files: readonly File[]) {
    if (latest.current.disabled) return
    const rejected = files.filter((file) => !isAcceptedAttachment(file))
    if (rejected.length > 0) {
      setError(`不支持的附件：${rejected.map((file) => file.name).join('、')}`)
    }
    waiting.current.push(...files.filter(isAcceptedAttachment))
    if (!running.current && waiting.current.length > 0) void uploadWaiting()
  }

  return { enqueue, busy, disabled, error }
}
