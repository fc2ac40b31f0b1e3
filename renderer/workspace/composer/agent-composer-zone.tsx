/*
 * Assembles the composer from the resize handle, text area, attachments, image settings, model
 * picker and send button. Text, height and choices live in the parent and return to it through
 * callbacks; the only thing held here is a ref to the hidden file input. Files reach the upload
 * queue by drop or through the file dialog. Inside the annotation editor both ways are closed, the
 * attachments are narrowed to revision sources, and sending goes to the editor instead of the
 * parent.
 */
import { type Ref, useRef } from 'react'
import type { ImageModelProfile } from '../../../contract/image-models'
import type { ProjectAsset } from '../../api/records/project-asset'
import { InlineAlert } from '../../ui/feedback/inline-alert'
import './agent-composer-zone.css'
import { assetThumbnailUrl } from './attachments/asset-thumbnail-url'
import { AttachmentFileInput } from './attachments/attachment-file-input'
import { isRevisionSource } from './attachments/attachment-kinds'
import { AttachmentUploadDock } from './attachments/attachment-upload-dock'
import type { AttachmentUploadQueue } from './attachments/use-attachment-upload-queue'
import { ComposerResizeHandle } from './composer-resize-handle'
import { DesignComposer } from './design-composer'
import type { ModelChoice } from './models/model-choice'
import { ImageSpecControl } from './pickers/image-spec-control'
import type {
  ImageSpecControlCount,
  ImageSpecControlImage,
} from './pickers/image-spec-control-props'
import { ModelPicker } from './pickers/model-picker'
import { SendButton } from './send-button'

interface AgentComposerZoneProps {
  /** Set inside the annotation editor, which then handles sending. */
  annotationEditor?: { exporting: boolean; canSubmit: boolean; submit: () => void }
  /**
   * Changes only the wording: the accessible label of the input and the label of the send button.
   */
  projectOpen: boolean
  text: string
  onTextChange: (text: string) => void
  inputRef?: Ref<HTMLTextAreaElement>
  /**
   * Also makes the composer refuse dropped files, since `DesignComposer` ignores its file callback
   * while the input is disabled.
   */
  inputDisabled: boolean
  placeholder: string
  /**
   * Not called inside the annotation editor, nor while uploads are busy.
   */
  onSend: () => void
  /**
   * Combined with the annotation editor's `canSubmit`: either one can disable the button.
   */
  sendDisabled: boolean
  /** A response or an upload is pending. */
  processing: boolean
  assets: readonly ProjectAsset[]
  /**
   * `busy` holds back sending, `disabled` closes dropping and adding, and `error` is shown above
   * the control bar.
   */
  uploads: AttachmentUploadQueue
  onRemoveAsset: (id: string) => void
  /** Omitted when layer editing is disabled. */
  onLayerEdit?: (asset: ProjectAsset) => void
  /**
   * While this equals an asset's id, the layer button of that card is disabled.
   */
  layerEditPendingId?: string
  apiBaseUrl: string
  image: ImageSpecControlImage
  count: ImageSpecControlCount
  onUnsupported4k: () => void
  modelChoice: ModelChoice
  /** The profiles that can be used to generate. */
  modelProfiles: readonly ImageModelProfile[]
  onModelChange: (choice: ModelChoice) => void
  /**
   * Passed to the resize handle as its starting value; no style is set from it here, so the parent
   * has to apply it to the layout.
   */
  height: number
  /**
   * Receives heights already clamped to 148–360. The parent must pass the new value back as
   * `height`, or the next arrow key starts from the old one: 352 plus a step of 16 gives 360, not
   * 368.
   */
  onHeightChange: (height: number) => void
}

/** The composer below the conversation; its parent controls the height. */
export function AgentComposerZone(props: AgentComposerZoneProps) {
  const { annotationEditor, projectOpen, uploads, height } = props
  // Lets the dock's add button open the file dialog by clicking the hidden input.
  const fileInput = useRef<HTMLInputElement>(null)
  // A revision is sent with its source image only.
  const assets = annotationEditor ? props.assets.filter(isRevisionSource) : props.assets

  function submit() {
    // The button's disabled state is not derived from `uploads.busy` here, so this check keeps a
    // message from leaving before its files are uploaded. It returns silently and leaves the text
    // alone.
    if (uploads.busy) return
    if (annotationEditor) annotationEditor.submit()
    else props.onSend()
  }

  return (
    <div
      className={`agent-composer-zone design-composer ${annotationEditor ? 'in-annotation-editor' : ''}`}
    >
      <ComposerResizeHandle
        height={height}
        min={148}
        max={360}
        step={16}
        onResize={props.onHeightChange}
      />
      <DesignComposer
        className="desktop-design-composer agent-composer design-composer"
        attachmentLayout={annotationEditor && 'contained'}
        value={props.text}
        onChange={props.onTextChange}
        onSubmit={(event) => {
          // The browser would otherwise submit the form itself and navigate away.
          event.preventDefault()
          submit()
        }}
        inputLabel={projectOpen ? '补充信息或修改意见' : 'Brief 内容'}
        inputRef={props.inputRef}
        inputDisabled={props.inputDisabled}
        placeholder={props.placeholder}
        onFiles={uploads.disabled || annotationEditor ? undefined : uploads.enqueue}
        attachments={
          <AttachmentUploadDock
            assets={assets}
            uploading={uploads.busy}
            disabled={uploads.disabled}
            onUpload={annotationEditor ? undefined : () => fileInput.current?.click()}
            onRemove={props.onRemoveAsset}
            onLayerEdit={props.onLayerEdit}
            layerEditPendingId={props.layerEditPendingId}
            resolveAssetUrl={(asset) => assetThumbnailUrl(asset, props.apiBaseUrl)}
          />
        }
      >
        {uploads.error && (
          <div className="composer-upload-error">
            <InlineAlert tone="error" plain>
              {uploads.error}
            </InlineAlert>
          </div>
        )}
        <AttachmentFileInput ref={fileInput} onFiles={uploads.enqueue} />
        <div className="composer-bar">
          <ImageSpecControl
            image={props.image}
            count={props.count}
            onUnsupported4k={props.onUnsupported4k}
          />
          <div className="composer-bar-end">
            <ModelPicker
              value={props.modelChoice}
              profiles={props.modelProfiles}
              onChange={props.onModelChange}
            />
            <SendButton
              label={projectOpen ? '发送消息' : '发送 Brief'}
              processing={props.processing || annotationEditor?.exporting}
              disabled={props.sendDisabled || annotationEditor?.canSubmit === false}
            />
          </div>
        </div>
      </DesignComposer>
    </div>
  )
}
