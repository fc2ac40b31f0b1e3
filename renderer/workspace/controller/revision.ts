/*
 * Carries a revision of one picture from its opening to the answer. The target, the arrows and the
 * remark live in the store as `revision`, `annotations` and `composerText`, so the picture's
 * editor and the composer work on the same draft. Sending copies that draft into a `Revision`,
 * empties the composer and takes one of two ways: the service for its own variants under the
 * server model, the host's image model for everything else. Both ways run inside `whileUnderWay`,
 * and a failure on either hands the copied input back to the composer.
 */
import { desktopClient } from '../../api/client/desktop-client'
import { errorMessageText } from '../../api/client/error-message-text'
import { localImagesKey } from '../../api/queries/query-keys'
import type { ImageSpec } from '../../api/records/image-spec'
import type { ImageVariant } from '../../api/records/image-variant'
import { postVariantRevision } from '../../api/workspace-api'
import { resolveMediaUrl } from '../../images/media-url'
import {
  type AnnotationDraft,
  type AnnotationSnapshot,
  type AnnotationSubmission,
  hasNote,
  type ImageAnnotation,
} from '../annotations/image-annotation'
import { SERVER_MODEL } from '../composer/model-choice'
import {
  annotationDisplayText,
  annotationFeedbackText,
  localRevisionPrompt,
  REMARK_FOR_NOTES_ALONE,
} from '../revision-texts/revision-texts'
import { acceptRuntime } from './answers'
import { returnInput } from './composer'
import {
  addErrorMessage,
  changeConversation,
  NO_SENT_ROWS,
  sentMessage,
  waitingMessage,
} from './conversation-rows'
import { chosenProfileId, localModelFields } from './local-request'
import { showNotice } from './notices'
import { whileUnderWay } from './requests'
import { revisionSourceAsset, withoutRevision } from './revision-source'
import { localRevisions } from './select-local-images'
import { isRetired } from './select-project'
import { showServerFailure } from './server-failure'
import { commitImageSpec } from './specification'
import type { Workspace } from './workspace'
import type { RevisionTarget, SentInput, WorkspaceState } from './workspace-state'

/**
 * The two ways of revising are counted apart: the server model by the project's `revision_count`,
 * a local model by the local revisions in the state. With a limit of 3, three local revisions
 * refuse a fourth, yet a `revision_count` of 1 still lets the server model go on.
 */
export function beginRevision(workspace: Workspace, revision: RevisionTarget): void {
  const state = workspace.store.getState()
  const { project } = state.runtime
  if (!project || isRetired(state)) return
  // The project's own limit goes before the general one. If neither is a number, the check below
  // lets any number of rounds through.
  const limit = project.max_revision_rounds ?? state.capabilities.max_revision_rounds
  const used =
    state.modelChoice === SERVER_MODEL
      ? (project.revision_count ?? 0)
      : localRevisions(state).length
  if (typeof limit === 'number' && used >= limit) {
    const text = `已达到最大修改轮数（${limit}轮），请新建委托继续。`
    addErrorMessage(workspace, project.id, text)
    return
  }
  // Arrows point at places in one picture, so those of an earlier target must not stay.
  // `composerText` is left as it is, and what was typed before becomes the remark.
  workspace.store.setState({
    revision,
    annotations: [],
    composerAssets: [revisionSourceAsset(revision)],
  })
  changeConversation(workspace, project.id, { revisionError: '' })
  showNotice(workspace, 'info', '可直接在图上批注，也可以补充整体修改意见。')
}

/**
 * The remark goes into the composer's own text, which is why `sendRevision` can do without a
 * submission and read the draft from the state.
 */
export function editRevision({ store }: Workspace, draft: AnnotationDraft): void {
  store.setState({ composerText: draft.feedback, annotations: draft.annotations })
}

export function closeRevision({ store }: Workspace): void {
  store.setState(withoutRevision)
}

/** The remark and the arrows of one revision, and the picture that shows them. */
interface Revision {
  readonly projectId: string
  readonly target: RevisionTarget
  /**
   * Trimmed; "" when the arrows alone say what to change.
   */
  readonly remark: string
  /**
   * Only the arrows that have a note.
   */
  readonly arrows: readonly ImageAnnotation[]
  /**
   * Present whenever `arrows` isn't empty; `sendRevision` stops otherwise.
   */
  readonly snapshot: AnnotationSnapshot | undefined
  /**
   * Read on the local way only; the service gets none with its request.
   */
  readonly spec: ImageSpec
  /** For the composer, should the revision fail. */
  readonly sent: SentInput
}

export async function sendRevision(
  workspace: Workspace,
  target: RevisionTarget,
  submission: AnnotationSubmission | undefined,
): Promise<void> {
  // The project is fixed here: the user may open another one during the waits below, and the rows
  // and errors must still go to this one.
  const { projectId, composerText, annotations } = workspace.store.getState()
  const draft = submission?.draft ?? { feedback: composerText, annotations }
  const remark = draft.feedback.trim()
  const arrows = draft.annotations.filter(hasNote)
  const snapshot = submission?.annotationSnapshot
  // A submission made on another picture than the target is dropped, since its arrows would point
  // at the wrong places.
  if (submission && submission.sourceId !== target.image.id) return
  // Noted arrows need the snapshot, and without them there must be a remark. So "" with one noted
  // arrow and a snapshot is sent, "brighter" without arrows is sent, and a noted arrow without a
  // snapshot is not.
  if (arrows.length > 0 ? !snapshot : !remark) return

  const spec = commitImageSpec(workspace)
  const source = revisionSourceAsset(target)
  // Keeps all annotations, also those without a note, so that a failure brings back the whole
  // draft. It must be complete before the state is emptied below.
  const sent = { text: remark, assets: [source], revision: target, annotations: draft.annotations }
  const revision = { projectId, target, remark, arrows, snapshot, spec, sent }
  // A picture of this machine goes to the local model even while the server model is chosen.
  const onServer =
    target.kind === 'variant' && workspace.store.getState().modelChoice === SERVER_MODEL
  changeConversation(workspace, projectId, {
    pendingMessage: sentMessage(
      'desktop-user',
      'user_revision',
      annotationDisplayText(remark, arrows),
      [source],
    ),
    waitingMessage: waitingMessage('desktop-designer', waitingText(arrows.length > 0, onServer)),
    revisionError: '',
  })
  workspace.store.setState((state) => ({ ...withoutRevision(state), composerText: '' }))
  if (onServer) await reviseVariantOnServer(workspace, target.image, revision)
  else await reviseWithLocalModel(workspace, revision)
}

async function reviseVariantOnServer(
  workspace: Workspace,
  variant: ImageVariant,
  { projectId, remark, arrows, snapshot, sent }: Revision,
): Promise<void> {
  // `lacksCredits` reads this flag, so one left from an earlier attempt would still count during
  // this one.
  changeConversation(workspace, projectId, { insufficientCredits: false })
  await whileUnderWay(workspace, 'reviseVariantOnServer', projectId, async () => {
    try {
      const feedback = annotationFeedbackText(
        remark || REMARK_FOR_NOTES_ALONE,
        snapshot?.annotations ?? arrows,
      )
      const runtime = await postVariantRevision(variant.id, feedback, snapshot)
      changeConversation(workspace, projectId, { waitingMessage: undefined })
      acceptRuntime(workspace, runtime)
    } catch (error) {
      giveBack(workspace, projectId, sent, error)
      showServerFailure(workspace, projectId, error, '服务器图片模型修改失败：')
    }
  })
}

async function reviseWithLocalModel(workspace: Workspace, revision: Revision): Promise<void> {
  const { projectId, sent } = revision
  await whileUnderWay(workspace, 'reviseWithLocalModel', projectId, async () => {
    try {
      // Fetched inside the `try`, so a picture that can't be loaded ends like a failed revision,
      // with the input given back.
      const source = await sourceFields(workspace.store.getState(), revision.target)
      // The order of the spreads matters: for a local picture, the `profileId` in `source` wins
      // over one from `localModelFields`.
      await desktopClient.images.reviseLocal({
        ...localModelFields(workspace.store.getState().modelChoice, revision.spec),
        ...source,
        ...revisionTexts(revision),
        annotationSnapshot: revision.snapshot && { ...revision.snapshot },
      })
      changeConversation(workspace, projectId, NO_SENT_ROWS)
      showNotice(workspace, 'success', '修改图已保存到本地。')
    } catch (error) {
      giveBack(workspace, projectId, sent, error)
      const text = `本机图片模型修改失败：${errorMessageText(error)}`
      addErrorMessage(workspace, projectId, text)
    }
    // Runs after a failure too. The request stays listed until this has settled, so `isBusy` holds
    // for the shown project until the list of images has been refreshed.
    await workspace.queryClient.invalidateQueries({ queryKey: localImagesKey(projectId) })
  })
}

/** The host has the pictures of this machine; those of the service go along with the request. */
async function sourceFields(
  { projectId, apiBaseUrl, modelChoice }: WorkspaceState,
  target: RevisionTarget,
) {
  if (target.kind === 'local') {
    const { image } = target
    // The service has no part in pictures of this machine: the model that made one revises it.
    const profileId = chosenProfileId(modelChoice) ?? image.profileId
    return { profileId, projectId: image.projectId, sourceImageId: image.id }
  }
  const address = resolveMediaUrl(target.image.image_url, apiBaseUrl)
  const { dataUrl, mimeType } = await desktopClient.media.imageToDataUrl(address)
  // There is no `profileId` here, so the fields from `localModelFields` stand as they are.
  return {
    projectId,
    planIndex: target.image.direction_image_index ?? undefined,
    sourceImageId: target.image.id,
    sourceImageDataUrl: dataUrl,
    sourceImageFileName: '候选图.png',
    sourceImageMimeType: mimeType,
  }
}

function revisionTexts({ remark, arrows, snapshot }: Revision) {
  const displayPrompt = annotationDisplayText(remark, arrows)
  // Without arrows the remark goes out as typed; `localRevisionPrompt` is needed only to put the
  // notes into words.
  if (arrows.length === 0) return { prompt: remark, displayPrompt }
  const annotations = snapshot?.annotations ?? arrows
  return { prompt: localRevisionPrompt(remark, annotations, Boolean(snapshot)), displayPrompt }
}

/**
 * Undoes what `sendRevision` showed in advance: the input returns to the composer, and the sent
 * rows go in the same change that sets the error.
 */
function giveBack(workspace: Workspace, projectId: string, sent: SentInput, error: unknown): void {
  returnInput(workspace, projectId, sent)
  changeConversation(workspace, projectId, {
    ...NO_SENT_ROWS,
    revisionError: errorMessageText(error),
  })
}

function waitingText(hasArrows: boolean, onServer: boolean): string {
  if (!hasArrows) return '我在处理你的修改意见。'
  const goal = onServer ? '合并进新版本' : '合并进本机图片模型'
  return `我在读取原图和批注截图，把位置修改意见${goal}。`
}
