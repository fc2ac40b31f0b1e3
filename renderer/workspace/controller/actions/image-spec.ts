/*
 * Turns choices of tier, aspect ratio and typed edges into one image spec, shows it through the
 * store and saves it to the project. The choices meet in `applyImageSpec`, which refuses them
 * while the spec is locked and otherwise starts a save without waiting for it. A save that settles
 * compares the spec it sent with the latest pick and repeats until they match, even if the user
 * has left the project. Writes to the service go through the manifest queue and check the lock
 * again when their turn comes.
 */
import type { ImageResolutionTier } from '../../../../contract/image-sizes'
import type { LocalImageJob } from '../../../../contract/local-images'
import { localJobsKey, runtimeKey } from '../../../api/queries/query-keys'
import type { ImageAspectRatio, ImageSpec } from '../../../api/records/image-spec'
import type { Project } from '../../../api/records/project'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import { patchImageSpec } from '../../../api/workspace-api'
import { supports4k } from '../../composer/models/model-choice'
import { tierDimensions } from '../../image-spec/aspect-ratios'
import { SPEC_EDITABLE_STATUSES } from '../../image-spec/editable-statuses'
import {
  imageSpecOf,
  normalizeImageSpec,
  sameImageSpec,
} from '../../image-spec/normalize-image-spec'
import { isRequestPending } from '../selectors/activity'
import { supportedImageSpec } from '../selectors/image-spec'
import { isImageSpecLocked } from '../selectors/local-images'
import { isRetired } from '../selectors/project'
import { imageSpecState } from '../state/image-spec-state'
import type { Workspace } from '../state/workspace'
import { enqueueManifestWrite } from '../updates/enqueue-manifest-write'
import { rebasePromptEdits } from '../updates/prompt-edit-base'
import { setOpenProject } from '../updates/query-cache'
import { showError } from '../updates/toasts'
import { trackChoice } from '../updates/track-choice'
import { trackRequest } from '../updates/track-request'

/** Adopts the spec that the service stored, unless the user has picked another since `sent`. */
export function adoptImageSpec({ store }: Workspace, sent: ImageSpec, project: Project): void {
  // Compared by identity, so `sent` must be the very object taken from the store; an equal copy
  // would count as a different pick and nothing would be adopted.
  if (store.getState().imageSpec === sent)
    store.setState(imageSpecState(normalizeImageSpec(project)))
}

export function changeResolutionTier(workspace: Workspace, tier: ImageResolutionTier): void {
  const state = workspace.store.getState()
  // An unsupported 4K pick only raises the notice; the current tier and size stay as they are.
  if (tier === '4K' && !supports4k(state.modelChoice, state.capabilities)) {
    workspace.store.setState({ unsupported4kNotice: true })
    return
  }
  chooseImageSpec(workspace, tier, state.imageSpec.image_aspect_ratio)
}

export function changeAspectRatio(workspace: Workspace, ratio: ImageAspectRatio): void {
  const { imageSpec } = workspace.store.getState()
  chooseImageSpec(workspace, imageSpec.image_resolution_tier, ratio)
}

function chooseImageSpec(
  workspace: Workspace,
  tier: ImageResolutionTier,
  ratio: ImageAspectRatio,
): void {
  const { imageSpec } = workspace.store.getState()
  // A custom ratio has no table of sizes, so the edges of the current spec are carried over. A
  // custom width of 1000 thus stays 1000 when the tier changes, while a fixed ratio gets its edges
  // from the new tier.
  const { width, height } =
    ratio === 'custom'
      ? { width: imageSpec.image_width, height: imageSpec.image_height }
      : tierDimensions(tier, ratio)
  workspace.store.setState({ imageSpecTouched: true })
  applyImageSpec(workspace, imageSpecOf(tier, ratio, width, height))
}

/** Shows what the selected model can generate. Returns whether that is less than was chosen. */
export function lowerUnsupportedTier({ store }: Workspace): boolean {
  const state = store.getState()
  const spec = supportedImageSpec(state, state.imageSpec)
  // Relies on `supportedImageSpec` handing back the same object when there is nothing to lower.
  // The lowered spec goes to the store only; the project is not patched here.
  if (spec === state.imageSpec) return false
  store.setState(imageSpecState(spec))
  return true
}

export function editImageEdge(
  { store }: Workspace,
  edge: 'widthInput' | 'heightInput',
  text: string,
): void {
  // Keeps the text a string of at most five digits: "12a3456" becomes "12345". An empty field is
  // allowed while typing, since the edges are turned into a spec only on commit.
  store.setState({ [edge]: text.replace(/\D/g, '').slice(0, 5), imageSpecTouched: true })
}

/** Validates the typed width and height and returns the resulting spec; `patch` also saves it. */
export function commitImageSpec(workspace: Workspace, patch = true): ImageSpec {
  const { imageSpec, widthInput, heightInput } = workspace.store.getState()
  const { image_resolution_tier, image_aspect_ratio } = imageSpec
  // While the spec is locked, the result is the project's own spec and not the typed one, so
  // callers should use the returned value.
  return applyImageSpec(
    workspace,
    imageSpecOf(image_resolution_tier, image_aspect_ratio, widthInput, heightInput),
    patch,
  )
}

function applyImageSpec(workspace: Workspace, spec: ImageSpec, patch = true): ImageSpec {
  const state = workspace.store.getState()
  const { project } = state.runtime
  if (project && isImageSpecLocked(state)) return normalizeImageSpec(project)
  workspace.store.setState(imageSpecState(spec))
  // Not awaited, so the choice shows at once. A failed save is reported inside `saveImageSpec`.
  if (patch) void saveComposerImageSpec(workspace)
  return spec
}

/** Saves the composer's image spec to the project if they differ. */
async function saveComposerImageSpec(workspace: Workspace): Promise<void> {
  const state = workspace.store.getState()
  const { imageSpec, runtime } = state
  const { project } = runtime
  if (!project || isRetired(state) || !SPEC_EDITABLE_STATUSES.includes(project.status)) return
  // Skipping while a save is pending loses nothing, because `saveLatestImageSpec` looks for a
  // newer pick as soon as that save settles.
  if (sameImageSpec(imageSpec, project) || isRequestPending(state, 'patchImageSpec')) return
  await saveLatestImageSpec(workspace, project.id, imageSpec)
}

/** Saves an image spec, and then the one that the user has picked while the request was pending. */
async function saveLatestImageSpec(
  workspace: Workspace,
  projectId: string,
  spec: ImageSpec,
): Promise<void> {
  // Tracking starts before the request, so that picks made during it are noticed. The spec is
  // tracked per project, as the store may belong to another one by the time the request ends.
  const latestSpec = trackChoice(workspace, projectId, spec, (state) => state.imageSpec)
  await saveImageSpec(workspace, projectId, spec)
  const latest = latestSpec()
  if (latest === spec) return
  const state = workspace.store.getState()
  // If the pick is still on screen, the composer path rechecks the project's status and skips a
  // spec that is already saved. Otherwise the pick is sent directly for `projectId`, unless a save
  // started after the user returned is already pending.
  const isShown = workspace.isOpen(projectId) && state.imageSpec === latest
  if (isShown) await saveComposerImageSpec(workspace)
  else if (!isRequestPending({ ...state, projectId }, 'patchImageSpec')) {
    await saveLatestImageSpec(workspace, projectId, latest)
  }
}

/** Returns the updated project, or `undefined` after showing the error. */
export async function saveImageSpec(
  workspace: Workspace,
  projectId: string,
  spec: ImageSpec,
): Promise<Project | undefined> {
  const { store, queryClient } = workspace
  return trackRequest(workspace, 'patchImageSpec', projectId, async () => {
    try {
      // The lock check runs inside the queued write, so it sees the jobs cached when the write's
      // turn comes and not those of the moment of the click.
      return await enqueueManifestWrite(workspace, async () => {
        // Not from the store, where another project may be open by now.
        const cached = queryClient.getQueryData<{ jobs: LocalImageJob[] }>(localJobsKey(projectId))
        const cachedProject = () =>
          queryClient.getQueryData<WorkflowRuntime>(runtimeKey(projectId))?.project
        const { modelChoice } = store.getState()
        const runtime = { project: cachedProject() }
        // Without cached jobs the list counts as empty. The error thrown here is caught below, so
        // the caller gets a toast and `undefined` and no request is sent.
        if (isImageSpecLocked({ localJobs: cached?.jobs ?? [], modelChoice, runtime })) {
          throw new Error('本机任务尚未完成，重试沿用原图片规格。')
        }
        const { project } = await patchImageSpec(projectId, spec)
        // Must be read before `setOpenProject`, which puts the new project in place; the prompt
        // edits are rebased from this older version to the saved one.
        const before = cachedProject()
        setOpenProject(workspace, project)
        if (before) rebasePromptEdits(workspace, before, project)
        return project
      })
    } catch (error) {
      showError(workspace, error)
      return undefined
    }
  })
}
