/*
 * Renders a form around a controlled text area and adds keyboard sending and file dropping. Enter
 * doesn't call `onSubmit` directly: it goes through the form's submit button, so a disabled button
 * blocks the keyboard as well. Dropped files go to `onFiles`, and the form carries a highlight
 * class while they hover. Only the drag state and the height of the resizable variant are kept
 * here.
 */
import {
  type ComponentProps,
  type CSSProperties,
  type DragEvent,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useState,
} from 'react'
import { textAreaWrapProps } from '../../ui/fields/text-area-wrap'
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
  /** Rendered beside the text area. */
  attachments?: ReactNode
  /** Rendered below the text area; Enter triggers the submit button among them. */
  children?: ReactNode
  attachmentLayout?: string
  /**
   * When omitted, files dragged over the form are refused.
   */
  onFiles?: (files: File[]) => void
  resizable?: boolean
}

/** A text area with attachments and a control bar, submitted with Enter. */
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
  // Used only when `resizable` is set; otherwise the height is left to the stylesheet and the
  // parent.
  const [height, setHeight] = useState(136)
  // A disabled input drops the callback but keeps the handlers, so a dropped file is still stopped
  // from opening in the window.
  const { isDragOver, ...fileDrop } = useFileDrop(inputDisabled ? undefined : onFiles)
  const style = resizable && ({ '--agent-composer-height': `${height}px` } as CSSProperties)
  return (
    <form
      ref={formRef}
      className={`project-design-composer ${className} ${isDragOver ? 'is-file-drag' : ''}`}
      data-attachment-layout={attachmentLayout}
      data-resizable={resizable}
      style={style || undefined}
      onSubmit={onSubmit}
      {...fileDrop}
    >
      {resizable && (
        <ComposerResizeHandle height={height} min={136} max={480} step={12} onResize={setHeight} />
      )}
      {attachments}
      <textarea
        {...textAreaWrapProps(value)}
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
  // Some input methods report their Enter as keyCode 229 without `isComposing`.
  if (event.key !== 'Enter' || event.nativeEvent.isComposing || event.keyCode === 229) return
  // Left to the browser, which inserts a line break for Shift+Enter.
  if (event.shiftKey || event.ctrlKey || event.metaKey) return
  event.preventDefault()
  if (event.altKey) {
    // Unlike setting the value, this keeps the undo history and the caret position.
    document.execCommand('insertText', false, '\n')
  } else if (!event.repeat) {
    // Skipped while Enter is held down, so one long press sends once and adds no line breaks.
    pressSubmitButton(event.currentTarget.form)
  }
}

function pressSubmitButton(form: HTMLFormElement | null): void {
  const button = form?.querySelector<HTMLButtonElement>(
    'button[type="submit"], input[type="submit"]',
  )
  // `requestSubmit` fires the submit event, unlike `submit()`, but doesn't itself refuse a
  // disabled button. Without a submit button, Enter does nothing.
  if (button && !button.disabled) form?.requestSubmit(button)
}

function useFileDrop(onFiles: ((files: File[]) => void) | undefined) {
  const [isDragOver, setDragOver] = useState(false)
  return {
    isDragOver,
    onDragOver(event: DragEvent) {
      // Dragged text is left to the text area's own handling.
      if (!event.dataTransfer.types.includes('Files')) return
      // The browser allows a drop only where this event is cancelled.
      event.preventDefault()
      event.dataTransfer.dropEffect = onFiles ? 'copy' : 'none'
      setDragOver(Boolean(onFiles))
    },
    onDragLeave(event: DragEvent) {
      // The event also bubbles up when the pointer moves between children; only leaving the form,
      // or the window with a null target, ends the highlight.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setDragOver(false)
    },
    onDrop(event: DragEvent) {
      if (!event.dataTransfer.types.includes('Files')) return
      event.preventDefault()
      // Keeps a drop handler further up from receiving the same files.
      event.stopPropagation()
      setDragOver(false)
      onFiles?.([...event.dataTransfer.files])
    },
  }
}
