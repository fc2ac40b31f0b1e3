/*
 * Feeds the composer's view from the store and sends its events back as store operations. The
 * text, assets and model choice live in the store, so the same draft appears whether the composer
 * stands in the conversation or inside the annotation editor. The upload queue is the part added
 * here: it is tied to the project and also counts towards the processing state. The text area's
 * ref comes from context, so other components can focus the same element.
 */
import { useEffect } from 'react'
import type { AnnotationComposerSlot } from '../../annotations/image-annotation-editor'
import { AgentComposerZone } from '../../composer/agent-composer-zone'
import { useAttachmentUploadQueue } from '../../composer/attachments/use-attachment-upload-queue'
import { composerPlaceholder } from '../../composer/composer-placeholder'
import { isUsableImageModelProfile } from '../../composer/models/model-choice'
import {
  areUploadsDisabled,
  composerFlags,
  isComposerProcessing,
  isSendDisabled,
} from '../../controller/selectors/activity'
import { isRetired } from '../../controller/selectors/project'
import type { WorkspaceState } from '../../controller/state/workspace-state'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'
import { useLayerEditor } from '../use-layer-editor'
import { useComposerInput } from './composer-input'
import { useImageControls } from './use-image-controls'

/**
 * The height is controlled from above: the composer reports a change and waits for the new value
 * to come back as a prop.
 */
export interface ComposerSize {
  height: number
  onHeightChange: (height: number) => void
}

/**
 * `annotationEditor` is given when the composer is drawn inside the annotation editor, as
 * `RevisionEditor` does; otherwise it is left out.
 */
export interface WorkspaceComposerProps extends ComposerSize {
  annotationEditor?: AnnotationComposerSlot
}

/** Connects the composer to the store. Typing re-renders only it and the open questions. */
export function WorkspaceComposer({ annotationEditor, ...size }: WorkspaceComposerProps) {
  const operations = useWorkspaceOperations()
  const composer = useWorkspace(composerState)
  const placeholder = useWorkspace((state) => composerPlaceholder(composerFlags(state)))
  // Profiles that are not loaded yet count as an empty list, and those that cannot be used are not
  // offered for choice.
  const modelProfiles = useWorkspace(({ modelProfiles }) =>
    (modelProfiles ?? []).filter(isUsableImageModelProfile),
  )
  // A brief without a project has an empty project id, so its uploads are queued under a fixed
  // draft key instead.
  const uploads = useAttachmentUploadQueue(
    composer.projectId || 'desktop-draft',
    operations.uploadComposerFile,
    useWorkspace(areUploadsDisabled),
  )
  // The result can be falsy; `onLayerEdit` is then falsy as well, rather than a handler that does
  // nothing.
  const openLayerEditor = useLayerEditor()
  const input = useComposerInput()
  // Runs after mounting, when the text area is already attached to the ref. It leaves the focus
  // alone if any element holds it, so a field in which the user is typing is not interrupted.
  useEffect(() => {
    // The previous page's focused element is gone, such as the home page's composer.
    if (document.activeElement !== document.body) return
    // The cursor goes behind the existing text, so that typing continues a draft: 12 characters
    // give the range 12 to 12. A missing text area gives 0, and the calls below are skipped.
    const end = input.current?.value.length ?? 0
    input.current?.setSelectionRange(end, end)
    input.current?.focus()
  }, [input])
  // `useImageControls` is a hook although it is called among the props, so no early return may be
  // placed above this line.
  return (
    <AgentComposerZone
      {...size}
      {...useImageControls()}
      annotationEditor={annotationEditor}
      projectOpen={composer.projectId !== ''}
      text={composer.text}
      onTextChange={operations.editComposerText}
      inputRef={input}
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
 * Works out the flags inside the selector, so the component receives finished answers and needs
 * none of the state behind them.
 */
function composerState(state: WorkspaceState) {
  return {
    projectId: state.projectId,
    text: state.composerText,
    assets: state.composerAssets,
    // Stays enabled while the connection is lost, so that typing is not interrupted.
    inputDisabled: isRetired(state),
    sendDisabled: isSendDisabled(state),
    processing: isComposerProcessing(state),
    apiBaseUrl: state.apiBaseUrl,
    modelChoice: state.modelChoice,
  }
}
