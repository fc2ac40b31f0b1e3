/*
 * Combines the canvas, the toolbar and the caller's composer into one editor for a single image.
 * The draft belongs to the caller: each edit goes out through `onChange` as a new draft, while the
 * tool, selection, image size and submit state live here. A submit builds a frozen copy with its
 * snapshot, passes it to `onSubmit` and locks the editor until that settles.
 */
import { ArrowLeft } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { errorMessageText } from '../../api/client/error-message-text'
import { Button } from '../../ui/button'
import { InlineAlert } from '../../ui/feedback/inline-alert'
import { AnnotationCanvas } from './annotation-canvas'
import './annotation-editor.css'
import { createAnnotationSubmission } from './annotation-submission'
import { type AnnotationTool, AnnotationToolbar } from './annotation-toolbar'
import { type AnnotationDraft, type AnnotationSubmission, hasNote } from './image-annotation'
import { renderAnnotationSnapshot } from './render-annotation-snapshot'
import type { Size } from './spaces'
import { useAnnotationCamera } from './use-annotation-camera'

export interface AnnotationSource {
  readonly id: string
  readonly url: string
  readonly alt: string
}

/** What the composer needs in order to submit from inside the editor. */
export interface AnnotationComposerSlot {
  submit: () => void
  canSubmit: boolean
  /** The snapshot is being rendered or sent. */
  exporting: boolean
}

export interface ImageAnnotationEditorProps {
  source: AnnotationSource
  /** Owned by the page, so that it survives closing the editor and a failed request. */
  draft: AnnotationDraft
  onChange: (draft: AnnotationDraft) => void
  /**
   * May return a promise or a plain value. A throw or a rejection shows as the submit error.
   */
  onSubmit: (submission: AnnotationSubmission) => Promise<unknown> | unknown
  onClose: () => void
  busy?: boolean
  error?: string | undefined
  slots: {
    composer: (slot: AnnotationComposerSlot) => ReactNode
    headerActions?: ReactNode
  }
}

/** Resets the editor whenever the image changes. */
export function KeyedImageAnnotationEditor(props: ImageAnnotationEditorProps) {
  const { id, url } = props.source
  // As a part of the React key, a data URL of many megabytes would slow down every render.
  const [source, setSource] = useState({ id, url, key: 0 })
  // Setting state during render makes React render again at once with the new key, which remounts
  // the editor and drops its tool, selection, error and image size. The condition is false on that
  // second pass, so it does not loop.
  if (source.id !== id || source.url !== url) setSource({ id, url, key: source.key + 1 })
  return <ImageAnnotationEditor key={source.key} {...props} />
}

function ImageAnnotationEditor({
  source,
  draft,
  onChange,
  onSubmit,
  onClose,
  busy = false,
  error,
  slots,
}: ImageAnnotationEditorProps) {
  const viewport = useRef<HTMLDivElement>(null)
  const toolbar = useRef<HTMLDivElement>(null)
  const imageRef = useRef<HTMLImageElement>(null)
  // A ref, because a second submit can arrive before the re-render, while `canSubmit` is still
  // true in the old closure.
  const submitting = useRef(false)
  // Undefined until the image loads and again after a load error, which blocks submitting and the
  // zoom controls.
  const [image, setImage] = useState<Size>()
  const [tool, setTool] = useState<AnnotationTool>('annotate')
  const [selectedId, setSelectedId] = useState<string>()
  const [exporting, setExporting] = useState(false)
  const [submitError, setSubmitError] = useState('')

  const { annotations } = draft
  const locked = busy || exporting
  const { camera, setCamera, fit, zoomTo, showNote } = useAnnotationCamera({
    viewport,
    toolbar,
    image,
    annotations,
    locked,
  })
  // An arrow without text does not count: blank feedback plus one empty note cannot be submitted.
  const canSubmit =
    !locked && image !== undefined && (draft.feedback.trim() !== '' || annotations.some(hasNote))

  // The canvas calls this as well as the toolbar, so it checks the lock and the selection itself.
  function deleteSelected() {
    if (locked || !selectedId) return
    onChange({ ...draft, annotations: annotations.filter(({ id }) => id !== selectedId) })
    setSelectedId(undefined)
    // The focus would be lost: its note is removed, or the delete button is disabled.
    viewport.current?.focus()
  }

  async function submitAnnotationDraft() {
    const element = imageRef.current
    // Measured at submit time, so that the snapshot uses the viewport's current size.
    const area = viewport.current?.getBoundingClientRect()
    if (!canSubmit || submitting.current || !element || !area) return
    submitting.current = true
    setExporting(true)
    setSubmitError('')
    try {
      // Rendering the snapshot happens inside the `try` too, so its failures reach the user in the
      // same way as a failed request.
      await onSubmit(
        createAnnotationSubmission(source.id, draft, (copies) =>
          renderAnnotationSnapshot(element, area, camera, copies),
        ),
      )
    } catch (failure) {
      setSubmitError(errorMessageText(failure, '提交失败，草稿已保留。'))
    } finally {
      // Runs after success and failure alike; otherwise a failed request would leave the editor
      // locked with no way to retry.
      submitting.current = false
      setExporting(false)
    }
  }

  // An error from this editor hides the caller's `error`; the empty string falls through to it.
  const errorMessage = submitError || error
  return (
    <section className="annotation-editor" aria-label="图片批注修改">
      <header>
        <Button
          variant="plain"
          icon={ArrowLeft}
          aria-label="关闭批注修改"
          disabled={locked}
          onClick={onClose}
        >
          返回对话
        </Button>
        <h2>标注修改</h2>
        <p>在图中标出位置，再告诉我怎么改</p>
        {slots.headerActions}
      </header>
      <div className="annotation-stage">
        <AnnotationCanvas
          ref={viewport}
          imageRef={imageRef}
          source={source}
          image={image}
          annotations={annotations}
          camera={camera}
          tool={tool}
          selectedId={selectedId}
          locked={locked}
          failed={submitError !== ''}
          onImageLoad={(size) => {
            // A successful load also clears the message left by an earlier load error.
            setSubmitError('')
            setImage(size)
          }}
          onImageError={() => {
            setSubmitError('图片加载失败，草稿已保留。请返回后重新打开。')
            setImage(undefined)
          }}
          onAnnotationsChange={(changed) => onChange({ ...draft, annotations: changed })}
          onCameraChange={setCamera}
          onNoteEdit={showNote}
          onSelect={setSelectedId}
          onDelete={deleteSelected}
        />
        <AnnotationToolbar
          ref={toolbar}
          tool={tool}
          onToolChange={setTool}
          onDelete={selectedId === undefined ? undefined : deleteSelected}
          zoom={image && { scale: camera.scale, to: zoomTo, fit }}
          disabled={locked}
        />
      </div>
      {errorMessage && <InlineAlert tone="error">{errorMessage}</InlineAlert>}
      {slots.composer({ submit: () => void submitAnnotationDraft(), canSubmit, exporting })}
    </section>
  )
}
