/*
 * Connects the composer zone to the workspace. `composerState` picks the fields to show, while
 * hooks supply uploads, image controls and the layer editor. Edits go out as operations and return
 * as new state, so the text on screen is the workspace's text and not a copy held here.
 */
import type { AnnotationComposerSlot } from '../annotations/image-annotation-editor'
import { AgentComposerZone } from '../composer/agent-composer-zone'
import { composerPlaceholder } from '../composer/composer-placeholder'
import { isUsableImageModelProfile } from '../composer/model-choice'
import { useAttachmentUploadQueue } from '../composer/use-attachment-upload-queue'
import {
  areUploadsDisabled,
  composerFlags,
  isComposerProcessing,
  isSendDisabled,
} from '../controller/select-activity'
import { isRetired } from '../controller/select-project'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'
import type { WorkspaceState } from '../controller/workspace-state'
import { useComposerInput } from './composer-input'
import { useImageControls } from './use-image-controls'
import { useLayerEditor } from './use-layer-editor'

/**
 * The height is controlled by the owner: the composer reports a change through `onHeightChange`,
 * and the owner has to pass the new value back as `height`.
 */
export interface ComposerSize {
  height: number
  onHeightChange: (height: number) => void
}

export interface WorkspaceComposerProps extends ComposerSize {
  annotationEditor?: AnnotationComposerSlot
}

/** The composer with the page's state. Typing draws nothing but this and the open questions. */
export function WorkspaceComposer({ annotationEditor, ...size }: WorkspaceComposerProps) {
  const operations = useWorkspaceOperations()
  const composer = useWorkspace(composerState)
  const placeholder = useWorkspace((state) => composerPlaceholder(composerFlags(state)))
  // Profiles that have not arrived count as an empty list, and unusable ones are filtered out
  // before the model choice sees them.
  const modelProfiles = useWorkspace(({ modelProfiles }) =>
    (modelProfiles ?? []).filter(isUsableImageModelProfile),
  )
  // A draft without a project has an empty `projectId`, so its uploads are queued under the fixed
  // key instead.
  const uploads = useAttachmentUploadQueue(
    composer.projectId || 'desktop-draft',
    operations.uploadComposerFile,
    useWorkspace(areUploadsDisabled),
  )
  // Undefined when the layer editor is disabled; `onLayerEdit` is then undefined too, rather than
  // a handler that does nothing.
  const openLayerEditor = useLayerEditor()
  return (
    <AgentComposerZone
      {...size}
      {...useImageControls()}
      annotationEditor={annotationEditor}
      projectOpen={composer.projectId !== ''}
      text={composer.text}
      onTextChange={operations.editComposerText}
      inputRef={useComposerInput()}
      inputDisabled={composer.inputDisabled}
      placeholder={placeholder}
      onSend={() => void operations.sendComposer()}
      sendDisabled={composer.sendDisabled}
      processing={composer.processing || uploads.busy}
      assets={composer.assets}
      uploads={uploads}
      onRemoveAsset={operations.removeComposerAsset}
      onLayerEdit={
        openLayerEditor &&
        ((asset) => void openLayerEditor({ kind: 'asset', id: asset.id }, asset.url))
      }
      apiBaseUrl={composer.apiBaseUrl}
      modelChoice={composer.modelChoice}
      modelProfiles={modelProfiles}
      onModelChange={operations.chooseModel}
    />
  )
}

/**
 * Typing and sending are blocked separately. Only a retired project disables the input, so a user
 * can keep writing while `sendDisabled` holds the message back.
 */
function composerState(state: WorkspaceState) {
  return {
    projectId: state.projectId,
    text: state.composerText,
    assets: state.composerAssets,
    // Not while the connection is lost: that must not interrupt a sentence.
    inputDisabled: isRetired(state),
    sendDisabled: isSendDisabled(state),
    processing: isComposerProcessing(state),
    apiBaseUrl: state.apiBaseUrl,
    modelChoice: state.modelChoice,
  }
}
