/*
 * Derives the parts of a local image request from a project, an image spec and a model choice,
 * without touching the store or the service. Prompts and sizes come from the generation manifest
 * where it has the pages; otherwise they come from the image plans of the selected direction, or
 * of the first direction if the selected one is not found. A size that is not planned is passed on
 * as an empty string, not as an error.
 */
import type { LocalImageRequest } from '../../../../contract/local-images'
import type { DesignDirection } from '../../../api/records/design-direction'
import type { ManifestPage } from '../../../api/records/generation-manifest'
import type { ImageSpec } from '../../../api/records/image-spec'
import type { Project } from '../../../api/records/project'
import type { ProjectAsset } from '../../../api/records/project-asset'
import {
  directionText,
  isDirectDirection,
  planGenerationPrompt,
  trimmedPlanField,
} from '../../../api/records/read-image-plan'
import { resolveMediaUrl } from '../../../images/media-url'
import { type ModelChoice, SERVER_MODEL } from '../../composer/models/model-choice'
import { planNumber } from '../../directions/prompt-key'
import { clampImageCount } from '../../image-spec/clamp-image-values'
import { localSpecFields } from '../../image-spec/normalize-image-spec'
import { projectImageCount } from '../../image-spec/project-image-count'

/** One image to generate; `size` may be "". */
interface LocalPrompt {
  readonly prompt: string
  readonly size: string
}

/** The selected local profile; `undefined` for the server model. */
export function selectedProfileId(choice: ModelChoice): string | undefined {
  return choice === SERVER_MODEL ? undefined : choice
}

/** The fields common to every local image request. */
export function localModelFields(choice: ModelChoice, spec: ImageSpec): LocalImageRequest {
  return { profileId: selectedProfileId(choice), ...localSpecFields(spec) }
}

/** The prompt and size of each of the project's images, limited to `count`. */
export function localGenerationPrompts(project: Project, count?: number): LocalPrompt[] {
  const limit = clampImageCount(count, projectImageCount(project))
  const pages = project.generation_manifest?.pages ?? []
  // A manifest with no pages counts as none, so the directions below are used.
  if (pages.length > 0) {
    return pages.slice(0, limit).map((page) => ({ prompt: page.prompt, size: pageSize(page) }))
  }
  const direction = selectedDirection(project) ?? project.directions?.[0]
  if (!direction) return []
  const text = directionText(direction)
  const plans = direction.image_plans ?? []
  // Without plans the direction's own text makes a single prompt, whatever the limit is.
  if (plans.length === 0) return text ? [{ prompt: text, size: '' }] : []
  // Empty prompts are dropped before the limit applies: with a limit of 2, the prompts "", "a" and
  // "b" give "a" and "b".
  const prompts = plans
    .map((plan) => ({
      prompt: planGenerationPrompt(plan, text),
      size: trimmedPlanField(plan, 'size'),
    }))
    .filter(({ prompt }) => prompt !== '')
  const [first] = prompts
  // A direct direction repeats its first non-empty prompt: with a limit of 4 and two plans, the
  // result is four copies of the first.
  if (first && isDirectDirection(direction)) return Array.from({ length: limit }, () => first)
  return prompts.slice(0, limit)
}

/** The planned size of one image, or "". */
export function planImageSize(project: Project, planIndex: number): string {
  const page = manifestPage(project, planIndex)
  // An existing page decides the size even if it has none; the plans are not consulted then.
  if (page) return pageSize(page)
  const plans = (selectedDirection(project) ?? project.directions?.[0])?.image_plans ?? []
  const plan = plans.find((candidate, index) => planNumber(candidate, index + 1) === planIndex)
  return trimmedPlanField(plan, 'size')
}

export function selectedDirection(project: Project): DesignDirection | undefined {
  return project.directions?.find(({ id }) => id === project.selected_direction_id)
}

export function manifestPage(project: Project, planIndex: number): ManifestPage | undefined {
  // Pages are matched by their own `index`, not by their position in the array.
  return project.generation_manifest?.pages.find((page) => page.index === planIndex)
}

/** A manifest page's reference images, as the assets that the host expects. */
export function pageAssets(page: ManifestPage, apiBaseUrl: string): ProjectAsset[] {
  // The spread comes first so that the fields below override the reference's own. An empty file
  // name or type is replaced as well as a missing one.
  return page.reference_assets.map((reference) => ({
    ...reference,
    id: reference.asset_id,
    url: resolveMediaUrl(reference.content_path, apiBaseUrl),
    file_name: reference.file_name || 'reference.png',
    mime_type: reference.mime_type || 'image/png',
  }))
}

function pageSize(page: ManifestPage): string {
  // An empty plan size falls through to the size of the page's image spec.
  return page.image_plan_size || page.image_spec?.size || ''
}
