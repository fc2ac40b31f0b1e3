/*
 * Takes a revision of one image from choosing the image to storing the result or restoring the
 * draft. Beginning a revision moves the image's stored draft into the composer, and sending takes
 * it out, shows provisional messages and passes one `Revision` to the server or to a local model.
 * Both routes run inside `trackRequest` and `sendInput`, and both hand the sent input back to the
 * composer when the request fails. The project id is fixed at sending, so results reach the right
 * conversation even if the user has moved on.
 */
import { desktopClient } from '../../../api/client/desktop-client'
import { errorMessageText } from '../../../api/client/error-message-text'
import { localImagesKey } from '../../../api/queries/query-keys'
import type { ImageSpec } from '../../../api/records/image-spec'
import type { ImageVariant } from '../../../api/records/image-variant'
import { postVariantRevision } from '../../../api/workspace-api'
import { resolveMediaUrl } from '../../../images/media-url'
import {
  type AnnotationDraft,
  type AnnotationSnapshot,
  type AnnotationSubmission,
  hasNote,
  type ImageAnnotation,
} from '../../annotations/image-annotation'
import { joinTexts, type RevisionTarget, type SentInput } from '../../composer/drafts/unsent-work'
import { SERVER_MODEL } from '../../composer/models/model-choice'
import { classifyModelError } from '../../conversation/classify-model-error'
import {
  annotationDisplayText,
  annotationFeedbackText,
  DEFAULT_REMARK,
  localRevisionPrompt,
} from '../../revision-texts/revision-texts'
import { localRevisions } from '../selectors/local-images'
import { isRetired } from '../selectors/project'
import type { Workspace } from '../state/workspace'
import type { WorkspaceState } from '../state/workspace-state'
import {
  addErrorMessage,
  clearErrorMessages,
  createUserMessage,
  createWaitingMessage,
  NO_PENDING_MESSAGES,
  updateConversation,
} from '../updates/conversation'
import { acceptRuntime } from '../updates/query-cache'
import { restoreInput, sendInput } from '../updates/restore-input'
import {
  revisionSourceAsset,
  withClosedRevision,
  withoutRevision,
} from '../updates/revision-source'
import { showServerError } from '../updates/server-error'
import { showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'
import { commitImageSpec } from './image-spec'
import { localModelFields, selectedProfileId } from './local-request'

/**
 * Does nothing without a project or when it is retired. Otherwise it checks the limit, then swaps
 * the composer's draft for that of the chosen image in a single store update.
 */
export function beginRevision(workspace: Workspace, revision: RevisionTarget): void {
  const state = workspace.store.getState()
  const { project } = state.runtime
  if (!project || isRetired(state)) return
  // The project's own limit goes before the general one. A limit of 0 is kept by `??` and blocks
  // every revision, whereas a missing limit fails the `typeof` check below and allows any number.
  const limit = project.max_revision_rounds ?? state.capabilities?.max_revision_rounds
  // Rounds are counted separately: the server's from the project's counter, those of own models
  // from the local revisions. Using up one therefore leaves the other open.
  const used =
    state.modelChoice === SERVER_MODEL
      ? (project.revision_count ?? 0)
      : localRevisions(state).length
  if (typeof limit === 'number' && used >= limit) {
    const text = `已达到最大修改轮数（${limit}轮），请新建委托继续。`
    addErrorMessage(workspace, project.id, text)
    // The artwork may cover the conversation.
    showToast(workspace, 'error', text)
    return
  }
  workspace.store.setState((current) => {
    // Closing comes first so that the arrows and remark of the image being left are stored before
    // they are replaced. Choosing the same image again works for the same reason: its draft is
    // stored and then read back.
    const closed = withClosedRevision(current)
    // A remark typed without an image is meant for the one chosen now.
    const typed = current.revision ? '' : current.composerText
    // Takes the draft out of the stored ones as it enters the composer, so that no second,
    // outdated copy remains. It has to read from `closed`, because `current` lacks the draft
    // stored just now.
    const { [revision.image.id]: draft, ...revisionDrafts } = closed.revisionDrafts
    return {
      revision,
      revisionDrafts,
      annotations: draft?.annotations ?? [],
      composerText: joinTexts(draft?.feedback ?? '', typed),
      composerAssets: [revisionSourceAsset(revision), ...closed.composerAssets],
    }
  })
  updateConversation(workspace, project.id, { revisionError: '' })
  showToast(workspace, 'info', '可直接在图上批注，也可以补充整体修改意见。')
}

/**
 * Writes to the same two fields that the composer uses, so a revision sent without a submission
 * picks up the editor's latest state.
 */
export function editRevision({ store }: Workspace, draft: AnnotationDraft): void {
  store.setState({ composerText: draft.feedback, annotations: draft.annotations })
}

/** Keeps the arrows for when the image is revised again, and the remark in the composer. */
export function closeRevision({ store }: Workspace): void {
  // The empty text keeps the remark out of the stored draft. If it were stored, `beginRevision`
  // would join it with the same remark still standing in the composer.
  store.setState((state) => ({
    ...withClosedRevision({ ...state, composerText: '' }),
    toast: undefined,
  }))
}

/** One revision request: the remark, the annotated arrows and their snapshot. */
interface Revision {
  readonly projectId: string
  readonly target: RevisionTarget
  /**
   * Trimmed, and possibly empty if there are arrows.
   */
  readonly remark: string
  /**
   * Just the arrows with a note; `sent.annotations` keeps the others as well.
   */
  readonly arrows: readonly ImageAnnotation[]
  /**
   * Present whenever there are arrows, since `sendRevision` refuses to send them without it.
   */
  readonly snapshot: AnnotationSnapshot | undefined
  readonly spec: ImageSpec
  /** Restored to the composer if the revision fails. */
  readonly sent: SentInput
}

/**
 * Uses the editor's submission if there is one, and otherwise what the composer holds. Input that
 * cannot be sent is ignored before anything changes, so it stays where it is.
 */
export async function sendRevision(
  workspace: Workspace,
  target: RevisionTarget,
  submission: AnnotationSubmission | undefined,
): Promise<void> {
  const { projectId, composerText, annotations } = workspace.store.getState()
  const draft = submission?.draft ?? { feedback: composerText, annotations }
  const remark = draft.feedback.trim()
  const arrows = draft.annotations.filter(hasNote)
  const snapshot = submission?.annotationSnapshot
  // A submission made for another image would place its arrows on the wrong picture.
  if (submission && submission.sourceId !== target.image.id) return
  // Arrows need their snapshot, and without arrows there must be a remark. One arrow with no
  // snapshot is refused, as is a remark of spaces with no arrows; one arrow with a snapshot and no
  // remark is sent.
  if (arrows.length > 0 ? !snapshot : !remark) return

  const spec = commitImageSpec(workspace)
  const source = revisionSourceAsset(target)
  // Built before the composer is emptied below, because it is the copy that a failure restores. It
  // holds all annotations, so arrows still without a note come back too.
  const sent = {
    composerText: remark,
    composerAssets: [source],
    revision: target,
    annotations: draft.annotations,
  }
  const revision = { projectId, target, remark, arrows, snapshot, spec, sent }
  // A local image goes to a local model even while the server model is chosen, since the server
  // route takes variants only.
  const onServer =
    target.kind === 'variant' && workspace.store.getState().modelChoice === SERVER_MODEL
  updateConversation(workspace, projectId, {
    pendingMessage: createUserMessage(
      'desktop-user',
      'user_revision',
      annotationDisplayText(remark, arrows),
      [source],
    ),
    waitingMessage: createWaitingMessage(
      'desktop-designer',
      waitingText(arrows.length > 0, onServer),
    ),
    revisionError: '',
  })
  // Happens before the first request, so the user can type the next remark during the wait without
  // it mixing with the one being sent.
  workspace.store.setState((state) => ({
    ...withoutRevision(state),
    composerText: '',
    toast: undefined,
  }))
  if (onServer) await reviseVariantOnServer(workspace, target.image, revision)
  else await reviseWithLocalModel(workspace, revision)
}

async function reviseVariantOnServer(
  workspace: Workspace,
  variant: ImageVariant,
  { projectId, remark, arrows, snapshot, sent }: Revision,
): Promise<void> {
  updateConversation(workspace, projectId, { insufficientCredits: false })
  await trackRequest(workspace, 'reviseVariantOnServer', projectId, async () => {
    try {
      // Arrows may come without a remark, in which case the default one stands in. The snapshot's
      // annotations are preferred so that the text matches the picture sent with it.
      const feedback = annotationFeedbackText(
        remark || DEFAULT_REMARK,
        snapshot?.annotations ?? arrows,
      )
      const runtime = await sendInput(workspace, sent, () =>
        postVariantRevision(variant.id, feedback, snapshot),
      )
      updateConversation(workspace, projectId, { waitingMessage: undefined })
      acceptRuntime(workspace, runtime)
    } catch (error) {
      restoreRevisionDraft(workspace, projectId, sent, error)
      showServerError(workspace, projectId, error, '服务器图片模型修改失败：')
    }
  })
}

async function reviseWithLocalModel(workspace: Workspace, revision: Revision): Promise<void> {
  const { projectId, sent } = revision
  // Taken before any work, so that a job created by this call is not older. `explainRevisionError`
  // uses it to pass over earlier jobs.
  const startedAt = Date.now()
  await trackRequest(workspace, 'reviseWithLocalModel', projectId, async () => {
    try {
      // An unchanged repeat keeps the time of the first sending: sent at 1000 and again at 5000,
      // it stays 1000, so a retry of the first job still counts for this draft. An edited one
      // starts at 5000.
      const localJobsSince = firstSentAt(workspace, revision) ?? startedAt
      await sendInput(workspace, { ...sent, localJobsSince }, async () => {
        // The image is loaded before the job is submitted, so a page closed in between leaves no
        // job behind.
        const source = await sourceFields(workspace.store.getState(), revision.target)
        // `source` is spread after the model's fields so that the profile chosen for a local image
        // takes effect.
        await desktopClient.images.reviseLocal({
          ...localModelFields(workspace.store.getState().modelChoice, revision.spec),
          ...source,
          ...revisionTexts(revision),
          annotationSnapshot: revision.snapshot && { ...revision.snapshot },
        })
      })
      updateConversation(workspace, projectId, {
        ...NO_PENDING_MESSAGES,
        insufficientCredits: false,
      })
      clearErrorMessages(workspace, projectId)
      showToast(workspace, 'success', '修改图已保存到本地。')
    } catch (error) {
      restoreRevisionDraft(workspace, projectId, sent, error)
      const text = `本机图片模型修改失败：${errorMessageText(error)}`
      addErrorMessage(workspace, projectId, text)
      // Has to come last, because it replaces or removes the errors set by the two calls above.
      await explainRevisionError(workspace, projectId, startedAt)
    }
    // Runs after a failure as well as after a success.
    await workspace.queryClient.invalidateQueries({ queryKey: localImagesKey(projectId) })
  })
}

/**
 * Replaces the annotation editor's error with the model's own, or removes it if the user canceled
 * the job. The request's error only refers to the job's card, which the editor covers.
 */
async function explainRevisionError(
  workspace: Workspace,
  projectId: string,
  startedAt: number,
): Promise<void> {
  const { jobs } = await desktopClient.images.listJobs(projectId)
  const job = jobs.findLast(
    ({ kind, createdAt }) => kind === 'revision' && Date.parse(createdAt) >= startedAt,
  )
  // Cancelling is no error, so both messages go, while the draft restored earlier stays in the
  // composer.
  if (job?.status === 'canceled') {
    updateConversation(workspace, projectId, { revisionError: '' })
    clearErrorMessages(workspace, projectId)
    return
  }
  // No job exists if, for instance, loading the source image failed. The request's own error then
  // stays in the editor.
  const error = job?.items[0]?.error
  // A paused job is continued from its card, to which the request's error refers.
  if (!error || job.status === 'paused') return
  const { summary } = classifyModelError(error, true)
  // The model may already have made the image, so the user is told to check before causing a
  // second call.
  const isOutcomeUnknown = job.status === 'outcome_unknown'
  const warning = isOutcomeUnknown ? '请先确认模型服务端的结果，避免重复调用。' : ''
  updateConversation(workspace, projectId, { revisionError: warning + summary })
}

/** When this revision was first sent, if it has failed since and the user sends it unchanged. */
function firstSentAt({ unsentWork }: Workspace, { projectId, sent }: Revision): number | undefined {
  // Looks at the failed input still pending for the project. A different remark, image or arrow
  // means a new revision, for which the caller uses the current time.
  const failed = unsentWork.getState().pending[projectId]
  // Compares by content because the restored objects need not be the same ones. The source asset
  // is left out, as it follows from the image.
  const content = ({ composerText, revision, annotations }: SentInput) =>
    JSON.stringify([composerText, revision?.image.id, annotations])
  return failed && content(failed) === content(sent) ? failed.localJobsSince : undefined
}

/** The request fields for the source image: a local image by id, a server variant as data. */
async function sourceFields(
  { projectId, apiBaseUrl, modelChoice }: WorkspaceState,
  target: RevisionTarget,
) {
  // Takes the project and plan index from the image itself, not from the open project.
  if (target.kind === 'local') {
    const { image } = target
    // The server model cannot revise a local image, so fall back to the model that generated it.
    const profileId = selectedProfileId(modelChoice) ?? image.profileId
    const { projectId, planIndex, id } = image
    return { profileId, projectId, planIndex, sourceImageId: id }
  }
  // The media URL is resolved against the API's base URL, which therefore has to be known before a
  // variant can be sent to a local model.
  const imageUrl = resolveMediaUrl(target.image.image_url, apiBaseUrl)
  const { dataUrl, mimeType } = await desktopClient.media.imageToDataUrl(imageUrl)
  return {
    projectId,
    planIndex: target.image.direction_image_index ?? undefined,
    sourceImageId: target.image.id,
    sourceImageDataUrl: dataUrl,
    sourceImageFileName: '候选图.png',
    sourceImageMimeType: mimeType,
  }
}

/**
 * Yields two texts: `prompt` for the model and `displayPrompt` for the user. With the remark
 * '标题大一点' and an arrow, the latter reads '按图中批注修改。标题大一点'; without arrows the prompt is the remark
 * alone.
 */
function revisionTexts({ remark, arrows, snapshot }: Revision) {
  const displayPrompt = annotationDisplayText(remark, arrows)
  if (arrows.length === 0) return { prompt: remark, displayPrompt }
  const annotations = snapshot?.annotations ?? arrows
  return { prompt: localRevisionPrompt(remark, annotations, Boolean(snapshot)), displayPrompt }
}

/**
 * Shared by both routes. It puts the input back, then removes the provisional messages and shows
 * the error in the annotation editor, which may cover the conversation.
 */
function restoreRevisionDraft(
  workspace: Workspace,
  projectId: string,
  sent: SentInput,
  error: unknown,
): void {
  restoreInput(workspace, projectId, sent, errorMessageText(error))
  updateConversation(workspace, projectId, {
    ...NO_PENDING_MESSAGES,
    revisionError: errorMessageText(error),
  })
}

function waitingText(hasArrows: boolean, onServer: boolean): string {
  if (!hasArrows) return '我在处理你的修改意见。'
  const destination = onServer ? '合并进新版本' : '合并进本机图片模型'
  return `我在读取原图和批注截图，把位置修改意见${destination}。`
}
