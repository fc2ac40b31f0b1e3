/*
 * Keeps the image specification shown in the composer and the one stored with the project in step.
 * Choices and typed edges become a specification, which goes into the store and is then saved in
 * the background if the project's status allows it. In the other direction, an arriving project
 * replaces the shown specification unless the user has chosen one for that project. An unfinished
 * manifest job blocks both applying and saving.
 */
import type { ImageResolutionTier } from '../../../contract/image-sizes'
import type { LocalImageJob } from '../../../contract/local-images'
import { localJobsKey } from '../../api/queries/query-keys'
import type { ImageAspectRatio, ImageSpec } from '../../api/records/image-spec'
import type { Project } from '../../api/records/project'
import { patchImageSpec } from '../../api/workspace-api'
import { supports4k } from '../composer/model-choice'
import { tierDimensions } from '../image-spec/aspect-ratios'
import { SPEC_EDITABLE_STATUSES } from '../image-spec/editable-statuses'
import { imageSpecOf, normalizeImageSpec, sameImageSpec } from '../image-spec/normalize-image-spec'
import { acceptProject } from './answers'
import { changeManifest } from './change-manifest'
import { showFailure } from './notices'
import { moveEditBase } from './prompts'
import { whileUnderWay } from './requests'
import { isUnderWay } from './select-activity'
import { hasUnfinishedManifestJob } from './select-local-images'
import { isRetired } from './select-project'
import type { Workspace } from './workspace'
import type { WorkspaceState } from './workspace-state'

type ShownImageSpec = Pick<WorkspaceState, 'imageSpec' | 'widthInput' | 'heightInput'>

export function shownImageSpec(spec: ImageSpec): ShownImageSpec {
  return {
    imageSpec: spec,
    widthInput: String(spec.image_width ?? ''),
    heightInput: String(spec.image_height ?? ''),
  }
}

/** The specification follows another project at once, and the same one until the user chooses. */
export function imageSpecFollowing(
  state: WorkspaceState,
  project: Project,
): Partial<WorkspaceState> {
  if (state.imageSpecTouched && state.imageSpecProjectId === project.id) return {}
  return {
    ...shownImageSpec(normalizeImageSpec(project)),
    imageSpecTouched: false,
    imageSpecProjectId: project.id,
  }
}

/** Shows what the service made of the specification sent, unless another one came meanwhile. */
export function adoptImageSpec({ store }: Workspace, sent: ImageSpec, project: Project): void {
  // The comparison is by identity: even an equal specification chosen again after sending counts
  // as another one and is left alone.
  if (store.getState().imageSpec === sent)
    store.setState(shownImageSpec(normalizeImageSpec(project)))
}

export function changeResolutionTier(workspace: Workspace, tier: ImageResolutionTier): void {
  const state = workspace.store.getState()
  // An unsupported tier only raises the notice; the specification shown stays as it was.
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
  // A custom ratio has no dimensions to look up, so it carries over the edges of the current
  // specification.
  const { width, height } =
    ratio === 'custom'
      ? { width: imageSpec.image_width, height: imageSpec.image_height }
      : tierDimensions(tier, ratio)
  // Once this is set, a newer state of the same project no longer replaces the choice through
  // imageSpecFollowing.
  workspace.store.setState({ imageSpecTouched: true })
  applyImageSpec(workspace, imageSpecOf(tier, ratio, width, height))
}

export function editImageEdge(
  { store }: Workspace,
  edge: 'widthInput' | 'heightInput',
  text: string,
): void {
  // Other characters are removed before the cut to five: "12a3456" becomes "123456" and then
  // "12345". The specification itself changes only when commitImageSpec reads the inputs.
  store.setState({ [edge]: text.replace(/\D/g, '').slice(0, 5), imageSpecTouched: true })
}

/** The specification as the composer shows it now, the typed edges included. */
export function commitImageSpec(workspace: Workspace, patch = true): ImageSpec {
  const { imageSpec, widthInput, heightInput } = workspace.store.getState()
  const { image_resolution_tier, image_aspect_ratio } = imageSpec
  return applyImageSpec(
    workspace,
    imageSpecOf(image_resolution_tier, image_aspect_ratio, widthInput, heightInput),
    patch,
  )
}

function applyImageSpec(workspace: Workspace, spec: ImageSpec, patch = true): ImageSpec {
  const state = workspace.store.getState()
  const { project } = state.runtime
  // The store stays untouched here and the project's own specification is returned, so callers
  // must go on with the result rather than with what they passed in.
  if (project && hasUnfinishedManifestJob(state.localJobs)) return normalizeImageSpec(project)
  workspace.store.setState(shownImageSpec(spec))
  // Saving is not awaited; the caller has the specification before the service answers.
  if (patch) void saveShownImageSpec(workspace)
  return spec
}

/** Brings the project in step with the composer. */
async function saveShownImageSpec(workspace: Workspace): Promise<void> {
  const { store } = workspace
  const state = store.getState()
  const { imageSpec, runtime } = state
  const { project } = runtime
  if (!project || isRetired(state) || !SPEC_EDITABLE_STATUSES.includes(project.status)) return
  // A choice made during a save needs no second request from here, because the save in progress
  // compares the store again when it ends.
  if (sameImageSpec(imageSpec, project) || isUnderWay(state, 'patchImageSpec')) return
  await saveImageSpec(workspace, project.id, imageSpec)
  // The user may have gone on choosing meanwhile.
  if (store.getState().imageSpec !== imageSpec) await saveShownImageSpec(workspace)
}

/** The project as it then stands; none when the service refused, which the user has been told. */
export async function saveImageSpec(
  workspace: Workspace,
  projectId: string,
  spec: ImageSpec,
): Promise<Project | undefined> {
  const { store, queryClient } = workspace
  return whileUnderWay(workspace, 'patchImageSpec', projectId, async () => {
    try {
      return await changeManifest(workspace, async () => {
        // The jobs are read from the query cache once the change begins, not from the workspace
        // state. With nothing cached the list is empty and the patch goes ahead.
        const held = queryClient.getQueryData<{ jobs: LocalImageJob[] }>(localJobsKey(projectId))
        if (hasUnfinishedManifestJob(held?.jobs ?? [])) {
          // The catch below shows this like a refusal by the service, and the caller gets
          // undefined.
          throw new Error('本机任务尚未完成，重试沿用原图片规格。')
        }
        const { project } = await patchImageSpec(projectId, spec)
        // The earlier project has to be read before the answer is accepted, as moveEditBase needs
        // both the old and the new one.
        const before = store.getState().runtime.project
        acceptProject(workspace, project)
        if (before) moveEditBase(workspace, before, project)
        return project
      })
    } catch (error) {
      showFailure(workspace, error)
      return undefined
    }
  })
}
