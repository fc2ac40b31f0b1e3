import type { Ref } from 'react'
import { ATTACHMENT_ACCEPT } from './attachment-kinds'

interface AttachmentFileInputProps {
  /** Its `click()` opens the file dialog. */
  ref: Ref<HTMLInputElement>
  onFiles: (files: File[]) => void
}

export function AttachmentFileInput({ ref, onFiles }: AttachmentFileInputProps) {
  return (
    <input
      ref={ref}
      type="file"
      hidden
      multiple
      accept={ATTACHMENT_ACCEPT}
      onChange={(event) => {
        const files = [...(event.target.files ?? [])]
        // Else the same file could not be chosen again.
        event.target.value = ''
        onFiles(files)
      }}
    />
  )
}
