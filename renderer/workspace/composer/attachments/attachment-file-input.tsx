import type { Ref } from 'react'
import { ATTACHMENT_ACCEPT } from './attachment-kinds'

interface AttachmentFileInputProps {
  /** Call `click()` on the input to open the file dialog. */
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
        // Lets the same file fire `change` again.
        event.target.value = ''
        onFiles(files)
      }}
    />
  )
}
