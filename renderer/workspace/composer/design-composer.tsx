import {
  type ComponentProps,
  type CSSProperties,
  type DragEvent,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useState,
} from 'react'
import { ComposerResizeHandle } from './composer-resize-handle'
import './design-composer.css'

interface DesignComposerProps {
  className?: string
  value: string
  onChange: (text: string) => void
  onSubmit: ComponentProps<'form'>['onSubmit']
  inputLabel: string
  placeholder?: string
  inputRef?: Ref<HTMLTextAreaElement>
  formRef?: Ref<HTMLFormElement>
  inputDisabled?: boolean
  onFocus?: () => void
  onBlur?: () => void
  /** Stands beside the text. */
  attachments?: ReactNode
  /** Stands below the text; its submit button is what Enter presses. */
  children?: ReactNode
  attachmentLayout?: string
  onFiles?: (files: File[]) => void
  resizable?: boolean
}

/** A text with attachments and a bar of controls, sent with Enter. */
export function DesignComposer({
  className = '',
  value,
  onChange,
  onSubmit,
  inputLabel,
  placeholder,
  inputRef,
  formRef,
  inputDisabled = false,
  onFocus,
  onBlur,
  attachments,
  children,
  attachmentLayout,
  onFiles,
  resizable = false,
}: DesignComposerProps) {
  const [height, setHeight] = useState(136)
  const { over, ...fileDrop } = useFileDrop(inputDisabled ? undefined : onFiles)
  const style = resizable && ({ '--agent-composer-height': `${height}px` } as CSSProperties)
  return (
    <form
      ref={formRef}
      className={`project-design-composer ${className} ${over ? 'is-file-drag' : ''}`}
      data-attachment-layout={attachmentLayout}
      data-resizable={resizable}
      style={style || undefined}
      onSubmit={onSubmit}
      {...fileDrop}
    >
      {resizable && (
        <ComposerResizeHandle
          height={height}
          least={136}
          largest={480}
          step={12}
          onResize={setHeight}
        />
      )}
      {attachments}
      <textarea
        ref={inputRef}
        rows={3}
        aria-label={inputLabel}
        placeholder={placeholder}
        disabled={inputDisabled}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={handleEnter}
        onFocus={onFocus}
        onBlur={onBlur}
      />
      {children}
    </form>
  )
}

function handleEnter(event: KeyboardEvent<HTMLTextAreaElement>): void {
  // 229: some input methods report their own Enter without `isComposing`.
  if (event.key !== 'Enter' || event.nativeEvent.isComposing || event.keyCode === 229) return
  if (event.shiftKey || event.ctrlKey || event.metaKey) return
  event.preventDefault()
  if (event.altKey) {
    // Unlike a new value it keeps the undo history and puts the caret behind the break.
    document.execCommand('insertText', false, '\n')
  } else if (!event.repeat) {
    pressSubmitButton(event.currentTarget.form)
  }
}

function pressSubmitButton(form: HTMLFormElement | null): void {
  const button = form?.querySelector<HTMLButtonElement>(
    'button[type="submit"], input[type="submit"]',
  )
  if (button && !button.disabled) form?.requestSubmit(button)
}

function useFileDrop(onFiles: ((files: File[]) => void) | undefined) {
  const [over, setOver] = useState(false)
  return {
    over,
    onDragOver(event: DragEvent) {
      if (!event.dataTransfer.types.includes('Files')) return
      event.preventDefault()
      event.dataTransfer.dropEffect = onFiles ? 'copy' : 'none'
      setOver(Boolean(onFiles))
    },
    onDragLeave(event: DragEvent) {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false)
    },
    onDrop(event: DragEvent) {
      if (!event.dataTransfer.types.includes('Files')) return
      event.preventDefault()
      event.stopPropagation()
      setOver(false)
      onFiles?.([...event.dataTransfer.files])
    },
  }
}
