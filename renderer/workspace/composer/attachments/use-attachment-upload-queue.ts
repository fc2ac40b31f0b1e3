import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { errorMessageText } from '../../../api/client/error-message-text'
import { CURRENT_USER_KEY } from '../../../api/queries/current-user'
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

interface QueueError {
  readonly text: string
}

interface QueuedFile {
  readonly file: File
  /** The error shown when the file was chosen. It is cleared once the file has been uploaded. */
  readonly previousError: QueueError | undefined
}

/** Uploads files one at a time. Changing `scope` discards the files that are still queued. */
export function useAttachmentUploadQueue(
  scope: string,
  upload: (file: File) => Promise<unknown>,
  disabled = false,
): AttachmentUploadQueue {
  const queryClient = useQueryClient()
  const queue = useRef<QueuedFile[]>([])
  const running = useRef(false)
  const latest = useRef({ scope, upload, disabled })
  const [busyScope, setBusyScope] = useState<string>()
  const [error, setError] = useState<QueueError>()

  useLayoutEffect(() => {
    latest.current = { scope, upload, disabled }
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: a scope change empties the queue
  useEffect(() => {
    return () => {
      queue.current = []
      setError(undefined)
    }
  }, [scope])

  async function drainQueue() {
    running.current = true
    while (!latest.current.disabled) {
      const next = queue.current.shift()
      if (!next) break
      const { file, previousError } = next
      const startScope = latest.current.scope
      try {
        await latest.current.upload(file)
        setError((current) => (current === previousError ? undefined : current))
      } catch (error) {
        if (latest.current.scope === startScope) {
          setError({ text: `上传失败：${file.name}，${errorMessageText(error)}` })
        }
        // The host reports no status, so any failure may mean that the session has expired.
        void queryClient.invalidateQueries({ queryKey: CURRENT_USER_KEY })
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
      setError({ text: `不支持的附件：${rejected.map((file) => file.name).join('、')}` })
    }
    const accepted = files.filter(isAcceptedAttachment)
    queue.current.push(...accepted.map((file) => ({ file, previousError: error })))
    if (queue.current.length === 0) return
    setBusyScope(latest.current.scope)
    if (!running.current) void drainQueue()
  }

  return { enqueue, busy: busyScope === scope, disabled, error: error?.text ?? '' }
}
