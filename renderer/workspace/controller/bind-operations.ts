import { refetchRuntime } from './answers'
import { chooseModel, removeComposerAsset, uploadComposerFile } from './composer'
import { downloadAllArtworks, revealLocalImage, saveArtwork } from './downloads'
import { generateImages } from './generation'
import { changeImageCount, commitImageCount, toggleAutoImageCount } from './image-count'
import { cancelWorkflowJob, retryWorkflowJob } from './jobs'
import { runLocalJobAction } from './local-jobs'
import { skipClarification } from './messages'
import { editPlanPrompt, savePlanPrompts } from './prompts'
import { regeneratePlanPrompt } from './regeneration'
import { beginRevision, closeRevision, editRevision } from './revision'
import { chooseDesigner, editRoutingExtra, rerunDesignerRouting } from './routing'
import { sendComposer } from './send-composer'
import {
  changeAspectRatio,
  changeResolutionTier,
  commitImageSpec,
  editImageEdge,
} from './specification'
import type { Workspace } from './workspace'
import type { WorkspaceOperations } from './workspace-operations'

export function bindOperations(workspace: Workspace): WorkspaceOperations {
  const { store } = workspace
  return {
    editComposerText: (composerText) => store.setState({ composerText }),
    sendComposer: (submission) => sendComposer(workspace, submission),
    uploadComposerFile: (file) => uploadComposerFile(workspace, file),
    removeComposerAsset: (id) => removeComposerAsset(workspace, id),
    chooseModel: (choice) => chooseModel(workspace, choice),
    closeNotice: () => store.setState({ notice: undefined }),

    chooseDesigner: (recommendation, mode) => chooseDesigner(workspace, recommendation, mode),
    editRoutingExtra: (text) => editRoutingExtra(workspace, text),
    rerunDesignerRouting: () => rerunDesignerRouting(workspace),
    skipClarification: () => skipClarification(workspace),

    refetchRuntime: () => refetchRuntime(workspace, store.getState().projectId),
    cancelWorkflowJob: () => cancelWorkflowJob(workspace),
    retryWorkflowJob: () => retryWorkflowJob(workspace),

    changeResolutionTier: (tier) => changeResolutionTier(workspace, tier),
    closeUnsupported4kNotice: () => store.setState({ unsupported4kNotice: false }),
    changeAspectRatio: (ratio) => changeAspectRatio(workspace, ratio),
    editImageWidth: (text) => editImageEdge(workspace, 'widthInput', text),
    editImageHeight: (text) => editImageEdge(workspace, 'heightInput', text),
    commitImageSize: () => void commitImageSpec(workspace),
    changeImageCount: (count) => changeImageCount(workspace, count),
    commitImageCount: (count) => commitImageCount(workspace, count),
    toggleAutoImageCount: (checked) => toggleAutoImageCount(workspace, checked),

    editPlanPrompt: (directionId, plan, position, text) =>
      editPlanPrompt(workspace, directionId, plan, position, text),
    savePlanPrompts: (direction) => savePlanPrompts(workspace, direction),
    generateImages: (directionId) => generateImages(workspace, directionId),
    beginPromptRegeneration: (key) =>
      store.setState(({ editablePromptKeys }) => ({
        editablePromptKeys: { ...editablePromptKeys, [key]: true },
      })),
    regeneratePlanPrompt: (request) => regeneratePlanPrompt(workspace, request),
    runLocalJobAction: (request) => runLocalJobAction(workspace, request),

    beginVariantRevision: (image) => beginRevision(workspace, { kind: 'variant', image }),
    beginLocalRevision: (image) => beginRevision(workspace, { kind: 'local', image }),
    editRevision: (draft) => editRevision(workspace, draft),
    closeRevision: () => closeRevision(workspace),

    downloadAllArtworks: () => downloadAllArtworks(workspace),
    saveArtwork: (id) => saveArtwork(workspace, id),
    revealLocalImage: (id) => revealLocalImage(workspace, id),
  }
}
