/*
 * Builds the object through which the page acts on one workspace. Most entries are actions with
 * the workspace already filled in as first argument; the rest are small store updates or calls
 * that need a fixed argument or the current project. The page therefore never has to pass the
 * workspace along, and `WorkspaceOperations` follows from the returned object, so a new entry is
 * typed without a second declaration.
 */
import type { LocalGeneration } from '../../../contract/local-images'
import type { ImageVariant } from '../../api/records/image-variant'
import { chooseDesigner, editRoutingExtra, rerunDesignerRouting } from './actions/choose-designer'
import {
  chooseModel,
  editComposerText,
  removeComposerAsset,
  uploadComposerFile,
} from './actions/composer'
import { downloadAllArtworks, revealLocalImage, saveArtwork } from './actions/downloads'
import { generateImages } from './actions/generation'
import { changeImageCount, commitImageCount, toggleAutoImageCount } from './actions/image-count'
import {
  changeAspectRatio,
  changeResolutionTier,
  commitImageSpec,
  editImageEdge,
} from './actions/image-spec'
import { runLocalJobAction } from './actions/local-jobs'
import { skipClarification } from './actions/messages'
import { editPlanPrompt, savePlanPrompts } from './actions/prompts'
import { regeneratePlanPrompt } from './actions/regeneration'
import { beginRevision, closeRevision, editRevision } from './actions/revision'
import { sendComposer } from './actions/send-composer'
import { cancelWorkflowJob, retryWorkflowJob } from './actions/workflow-jobs'
import type { Workspace } from './state/workspace'
import { refetchRuntime } from './updates/query-cache'

/** What the user can do in the workspace. Errors are shown on the page instead of thrown. */
export type WorkspaceOperations = ReturnType<typeof bindOperations>

/**
 * The returned functions hold on to this workspace. Another workspace needs its own call.
 */
export function bindOperations(workspace: Workspace) {
  // Drops the first parameter of an action and keeps the types of the others.
  // `cancelWorkflowJob(workspace)` becomes a function without arguments, and an action that takes
  // a workspace and an id becomes one that takes the id. The result is passed through unchanged,
  // so a promise can still be awaited.
  const bind =
    <Args extends unknown[], Result>(action: (workspace: Workspace, ...args: Args) => Result) =>
    (...args: Args) =>
      action(workspace, ...args)
  const { store } = workspace
  return {
    editComposerText: bind(editComposerText),
    sendComposer: bind(sendComposer),
    /**
     * This operation rejects on failure, so that the upload queue can name the failed file.
     */
    uploadComposerFile: bind(uploadComposerFile),
    removeComposerAsset: bind(removeComposerAsset),
    chooseModel: bind(chooseModel),
    // Writes only `toast`; the store merges the change into the rest of the state.
    closeToast: () => store.setState({ toast: undefined }),

    chooseDesigner: bind(chooseDesigner),
    editRoutingExtra: bind(editRoutingExtra),
    rerunDesignerRouting: bind(rerunDesignerRouting),
    skipClarification: bind(skipClarification),

    // The project id is read at the moment of the call. Read while binding, it would stay at the
    // project shown then.
    refetchRuntime: () => refetchRuntime(workspace, store.getState().projectId),
    cancelWorkflowJob: bind(cancelWorkflowJob),
    retryWorkflowJob: bind(retryWorkflowJob),

    changeResolutionTier: bind(changeResolutionTier),
    closeUnsupported4kNotice: () => store.setState({ unsupported4kNotice: false }),
    changeAspectRatio: bind(changeAspectRatio),
    // Width and height share one action; the field name tells it which of the two inputs the text
    // belongs to.
    editImageWidth: (text: string) => editImageEdge(workspace, 'widthInput', text),
    editImageHeight: (text: string) => editImageEdge(workspace, 'heightInput', text),
    // `void` discards what the commit returns, so callers such as event handlers get nothing to
    // handle.
    commitImageSize: () => void commitImageSpec(workspace),
    changeImageCount: bind(changeImageCount),
    commitImageCount: bind(commitImageCount),
    toggleAutoImageCount: bind(toggleAutoImageCount),

    editPlanPrompt: bind(editPlanPrompt),
    savePlanPrompts: bind(savePlanPrompts),
    generateImages: bind(generateImages),
    // Adds the key to a copy of the record, so other prompts opened for editing stay open and
    // subscribers see a new object. Doing it twice for one key changes nothing further.
    beginPromptRegeneration: (key: string) =>
      store.setState(({ editablePromptKeys }) => ({
        editablePromptKeys: { ...editablePromptKeys, [key]: true },
      })),
    regeneratePlanPrompt: bind(regeneratePlanPrompt),
    runLocalJobAction: bind(runLocalJobAction),

    // Variants of the service and local images have different record types. The `kind` tag added
    // here lets `beginRevision` tell them apart.
    beginVariantRevision: (image: ImageVariant) =>
      beginRevision(workspace, { kind: 'variant', image }),
    beginLocalRevision: (image: LocalGeneration) =>
      beginRevision(workspace, { kind: 'local', image }),
    editRevision: bind(editRevision),
    closeRevision: bind(closeRevision),

    downloadAllArtworks: bind(downloadAllArtworks),
    saveArtwork: bind(saveArtwork),
    revealLocalImage: bind(revealLocalImage),
  }
}
