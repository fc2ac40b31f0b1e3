/*
 * Wraps the service's project, designer, asset, job and generation endpoints in typed functions.
 * Arguments are mapped to snake_case bodies, sent through the API verbs, and the answers are
 * checked against valibot schemas before callers see them. Workflow actions go through
 * postForRuntime, which needs an idempotency key and yields a WorkflowRuntime; project edits go
 * through postForProject or patchForProject and yield the project. No state is kept here, so a
 * caller with a cached runtime passes it in through a callback.
 */
import * as v from 'valibot'
import { listOf } from '../../contract/tolerant-schema'
import { apiGet, apiPatch, apiPost } from './client/api-verbs'
import { parseResponse } from './client/parse-response'
import { prefixedUniqueId } from './prefixed-unique-id'
import type { Designer } from './records/designer'
import { DesignerSchema } from './records/designer'
import type { RoutingEvaluation } from './records/designer-routing'
import { RoutingEvaluationSchema } from './records/designer-routing'
import type { GenerationCapabilities } from './records/generation-capabilities'
import { GenerationCapabilitiesSchema } from './records/generation-capabilities'
import { type ImageCount, type ImageSpec, imageSpecFields } from './records/image-spec'
import type { Project } from './records/project'
import { ProjectSchema } from './records/project'
import type { ProjectAsset } from './records/project-asset'
import { ProjectAssetSchema } from './records/project-asset'
import {
  newerRuntime,
  type WorkflowRuntime,
  WorkflowRuntimeSchema,
} from './records/workflow-runtime'

const ProjectResponseSchema = v.object({ project: ProjectSchema })
type ProjectResponse = v.InferOutput<typeof ProjectResponseSchema>

/**
 * Used for reading a project, where a missing or null project is a normal answer and becomes null.
 * ProjectResponseSchema is for writes, which must return one.
 */
const OptionalProjectResponseSchema = v.object({ project: v.nullish(ProjectSchema, null) })

/**
 * The outer fallback covers a response that is not an object at all, so parsing it with v.parse
 * yields two empty lists instead of throwing.
 */
const HomeDesignersSchema = v.fallback(
  v.object({ favorite_designers: listOf(DesignerSchema), designers: listOf(DesignerSchema) }),
  { favorite_designers: [], designers: [] },
)

export async function fetchProject(projectId: string): Promise<Project | null> {
  const data = await apiGet(`/api/projects/${encodeURIComponent(projectId)}`)
  return parseResponse(OptionalProjectResponseSchema, data).project
}

/**
 * `getCached` is called after the response arrives, because another request may have delivered a
 * newer runtime in the meantime.
 */
export async function fetchWorkflowRuntime(
  projectId: string,
  getCached: () => WorkflowRuntime | undefined = () => undefined,
): Promise<WorkflowRuntime> {
  // Ids are encoded wherever they enter a path, so that one containing a slash stays a single
  // segment: "a/b" becomes "a%2Fb".
  const data = await apiGet(`/api/v2/projects/${encodeURIComponent(projectId)}/runtime`)
  return newerRuntime(getCached(), parseRuntime(data))
}

export function fetchProjectAssets(projectId: string): Promise<ProjectAsset[]> {
  return fetchItems(`/api/projects/${encodeURIComponent(projectId)}/assets`, ProjectAssetSchema)
}

export function fetchDesigners(): Promise<Designer[]> {
  return fetchItems('/api/designers', DesignerSchema)
}

export function fetchRecommendedDesigners(): Promise<Designer[]> {
  return fetchItems('/api/homepage/recommended-designers', DesignerSchema)
}

/**
 * Takes the designer lists from the home response and ignores its projects, which is why the
 * project page is kept to one entry. With no favorites, the general designer list is returned
 * instead, so a non-empty result does not prove that the user has favorites.
 */
export async function fetchFavoriteDesigners(): Promise<Designer[]> {
  const data = await apiGet('/api/home', {
    project_time: 'all',
    project_page: 1,
    project_page_size: 1,
  })
  const { favorite_designers, designers } = v.parse(HomeDesignersSchema, data)
  return favorite_designers.length > 0 ? favorite_designers : designers
}

export async function fetchGenerationCapabilities(): Promise<GenerationCapabilities> {
  return parseResponse(GenerationCapabilitiesSchema, await apiGet('/api/generation-capabilities'))
}

interface BriefRequest {
  designerId: string
  brief: string
  assetIds: string[]
  count: ImageCount
  spec: ImageSpec
  useDesignerDefaultImageSpec: boolean
}

/** The caller reuses the key until the request succeeds, so a retry creates no second project. */
export function postBrief(request: BriefRequest, idempotencyKey: string): Promise<WorkflowRuntime> {
  // A false useDesignerDefaultImageSpec turns into undefined, a value that JSON serialization
  // leaves out of the body. The flag is therefore either true or absent.
  return postForRuntime('/api/v2/projects/from-brief', idempotencyKey, {
    designer_id: request.designerId,
    target_image_count: request.count,
    ...imageSpecFields(request.spec),
    use_designer_default_image_spec: request.useDesignerDefaultImageSpec || undefined,
    asset_ids: request.assetIds,
    brief: request.brief,
  })
}

/**
 * Separate from postBrief because the caller has to hold the key across attempts. The other
 * workflow actions build their key inside the call.
 */
export function newBriefKey(): string {
  return prefixedUniqueId('desktop-brief')
}

/**
 * Resembles BriefRequest, but adds the routing notes and has no flag for the designer's default
 * image spec.
 */
interface RoutingRequest {
  designerId: string
  brief: string
  routingNotes: string
  assetIds: string[]
  count: ImageCount
  spec: ImageSpec
}

/**
 * Posts without an idempotency key and returns an evaluation instead of a runtime.
 */
export async function evaluateDesignerRouting(request: RoutingRequest): Promise<RoutingEvaluation> {
  const data = await apiPost('/api/designer-routing/evaluate', {
    designer_id: request.designerId,
    brief: request.brief,
    routing_notes: request.routingNotes,
    asset_ids: request.assetIds,
    target_image_count: request.count,
    ...imageSpecFields(request.spec),
  })
  return parseResponse(RoutingEvaluationSchema, data)
}

interface DesignerSelectionRequest {
  designerId: string
  directGenerationToken?: string
  manualDirectGeneration: boolean
  useDesignerDefaultImageSpec: boolean
}

/**
 * The key is created inside the call, so calling again after a failure sends a different key,
 * unlike postBrief. An empty token and a false flag are turned into undefined, while the default
 * image model is requested unconditionally.
 */
export function postDesignerSelection(
  projectId: string,
  request: DesignerSelectionRequest,
): Promise<WorkflowRuntime> {
  return postForRuntime(
    `/api/v2/projects/${encodeURIComponent(projectId)}/designer-selection`,
    prefixedUniqueId('desktop-designer-selection'),
    {
      designer_id: request.designerId,
      direct_generation_token: request.directGenerationToken || undefined,
      manual_direct_generation: request.manualDirectGeneration || undefined,
      use_designer_default_image_spec: request.useDesignerDefaultImageSpec || undefined,
      use_designer_default_image_model: true,
    },
  )
}

export function postClarificationAnswer(
  projectId: string,
  text: string,
  assetIds: string[],
  spec: ImageSpec,
): Promise<WorkflowRuntime> {
  // The same text is sent under both answer and content_text.
  return postForRuntime(
    `/api/v2/projects/${encodeURIComponent(projectId)}/clarification/answer`,
    prefixedUniqueId('desktop-clarification'),
    { answer: text, content_text: text, asset_ids: assetIds, ...imageSpecFields(spec) },
  )
}

/**
 * Continues without an answer, but still passes on the current image spec, which forms the whole
 * body.
 */
export function postClarificationSkip(
  projectId: string,
  spec: ImageSpec,
): Promise<WorkflowRuntime> {
  return postForRuntime(
    `/api/v2/projects/${encodeURIComponent(projectId)}/clarification/skip`,
    prefixedUniqueId('desktop-clarification-skip'),
    imageSpecFields(spec),
  )
}

/**
 * Uses the project endpoint rather than the v2 workflow, so the result is a project, and the
 * request carries no idempotency key.
 */
export function postProjectMessage(
  projectId: string,
  text: string,
  assetIds: string[],
): Promise<ProjectResponse> {
  return postForProject(`/api/projects/${encodeURIComponent(projectId)}/messages`, {
    content_text: text,
    asset_ids: assetIds,
  })
}

/**
 * Addressed by job id alone. The returned runtime shows the state after the request, so callers
 * can use it without fetching again.
 */
export function postJobCancel(jobId: string): Promise<WorkflowRuntime> {
  return postForRuntime(
    `/api/v2/jobs/${encodeURIComponent(jobId)}/cancel`,
    prefixedUniqueId('desktop-cancel'),
    {},
  )
}

/**
 * Sends the spec along with the retry, so the caller has to supply the one that should apply now.
 */
export function postJobRetry(jobId: string, spec: ImageSpec): Promise<WorkflowRuntime> {
  return postForRuntime(
    `/api/v2/jobs/${encodeURIComponent(jobId)}/retry`,
    prefixedUniqueId('desktop-workflow-retry'),
    imageSpecFields(spec),
  )
}

/**
 * This function and the next two patch the same project URL. Each sends just its own fields, so a
 * rename does not also send the image count or spec.
 */
export function patchProjectName(projectId: string, name: string): Promise<ProjectResponse> {
  return patchForProject(`/api/projects/${encodeURIComponent(projectId)}`, { name })
}

export function patchImageCount(projectId: string, count: ImageCount): Promise<ProjectResponse> {
  return patchForProject(`/api/projects/${encodeURIComponent(projectId)}`, {
    target_image_count: count,
  })
}

export function patchImageSpec(projectId: string, spec: ImageSpec): Promise<ProjectResponse> {
  return patchForProject(`/api/projects/${encodeURIComponent(projectId)}`, imageSpecFields(spec))
}

/**
 * The prompts are passed through unchanged, so each index must already be in the numbering that
 * the service uses. The manifest hash names the plan version that the edit was based on, and may
 * be undefined.
 */
export function patchPlanPrompts(
  projectId: string,
  directionId: string,
  prompts: { index: number; image_prompt: string }[],
  manifestSha256: string | undefined,
): Promise<ProjectResponse> {
  return patchForProject(`${directionPath(projectId, directionId)}/image-plans`, {
    image_prompts: prompts,
    expected_manifest_sha256: manifestSha256,
  })
}

/**
 * The direction is identified by the path, so the body is an empty object.
 */
export function postDirectionSelection(
  projectId: string,
  directionId: string,
): Promise<ProjectResponse> {
  return postForProject(`${directionPath(projectId, directionId)}/select`, {})
}

/**
 * Uses one idempotency key per manifest, so a retry after a lost response gets the same job. With
 * `replacedJobId`, a new job replaces that one.
 */
export function postGenerate(
  { id, generation_manifest }: Project,
  spec: ImageSpec,
  replacedJobId?: string,
): Promise<WorkflowRuntime> {
  const manifestSha256 = generation_manifest?.sha256
  // For project "p" and hash "abc" the key is "desktop-final-p-abc", and replacing job "j1" makes
  // it "desktop-final-p-abc-j1"; filter(Boolean) removes the absent job id so that no trailing
  // dash or "undefined" appears. Without a manifest there is nothing stable to build on, so the
  // key uses the current time and a later retry gets a different one.
  const key = manifestSha256
    ? ['desktop-final', id, manifestSha256, replacedJobId].filter(Boolean).join('-')
    : `desktop-${id}-${Date.now()}`
  // Sends the hash that went into the key, so that key and body refer to the same manifest. An
  // empty hash counts as none in both places.
  return postForRuntime(`/api/v2/projects/${encodeURIComponent(id)}/generate`, key, {
    ...imageSpecFields(spec),
    expected_manifest_sha256: manifestSha256 || undefined,
  })
}

interface PlanRegenerationRequest {
  projectId: string
  directionId: string
  planIndex: number
  imagePrompt: string
  manifestSha256: string | undefined
  spec: ImageSpec
}

/**
 * The key contains the time as well as the plan's position, so regenerating the same plan again
 * later counts as a new request, even with an unchanged prompt. Ids are encoded in the path but
 * stay raw in the key.
 */
export function postPlanRegeneration(request: PlanRegenerationRequest): Promise<WorkflowRuntime> {
  const { projectId, directionId, planIndex } = request
  return postForRuntime(
    `/api/v2/projects/${encodeURIComponent(projectId)}/directions/${encodeURIComponent(directionId)}/image-plans/${planIndex}/regenerate`,
    `desktop-prompt-regenerate-${projectId}-${directionId}-${planIndex}-${Date.now()}`,
    {
      image_prompt: request.imagePrompt,
      expected_manifest_sha256: request.manifestSha256,
      ...imageSpecFields(request.spec),
    },
  )
}

/**
 * As with plan regeneration, the time in the key lets the same variant be revised repeatedly. The
 * annotation snapshot is optional and travels inside the JSON body as a data URL.
 */
export function postVariantRevision(
  variantId: string,
  feedback: string,
  annotationSnapshot: { readonly data_url: string } | undefined,
): Promise<WorkflowRuntime> {
  return postForRuntime(
    `/api/v2/variants/${encodeURIComponent(variantId)}/revise`,
    `desktop-revise-${variantId}-${Date.now()}`,
    { feedback, annotation_snapshot: annotationSnapshot },
  )
}

/**
 * Describes images made outside the service: how many there are, and which profile and model
 * produced them.
 */
interface LocalCompletionReport {
  imageCount: number
  manifestSha256?: string
  profileName: string
  modelId: string
}

/**
 * Returns the updated project, not a runtime. An empty manifest hash is turned into undefined, as
 * in postGenerate.
 */
export function postLocalCompletion(
  projectId: string,
  report: LocalCompletionReport,
): Promise<ProjectResponse> {
  return postForProject(
    `/api/projects/${encodeURIComponent(projectId)}/local-generation/complete`,
    {
      local_image_count: report.imageCount,
      expected_manifest_sha256: report.manifestSha256 || undefined,
      profile_name: report.profileName,
      model_id: report.modelId,
    },
  )
}

/**
 * The shared end of the workflow actions. The key is a required argument, so a new action cannot
 * forget it, and the response must parse as a runtime or the call rejects.
 */
async function postForRuntime(path: string, key: string, body: unknown): Promise<WorkflowRuntime> {
  return parseRuntime(await apiPost(path, body, { 'Idempotency-Key': key }))
}

/**
 * The counterpart for endpoints that answer with a project. It takes no key, so repeating a call
 * is a new request to the service.
 */
async function postForProject(path: string, body: unknown): Promise<ProjectResponse> {
  return parseResponse(ProjectResponseSchema, await apiPost(path, body))
}

async function patchForProject(path: string, body: unknown): Promise<ProjectResponse> {
  return parseResponse(ProjectResponseSchema, await apiPatch(path, body))
}

/** The `items` of a list response; a response without them is an empty list. */
async function fetchItems<Item>(
  path: string,
  item: v.GenericSchema<unknown, Item>,
): Promise<Item[]> {
  // The request is awaited before safeParse runs, so a failed request still rejects. Just a
  // response of the wrong shape becomes an empty list.
  const list = v.safeParse(v.object({ items: listOf(item) }), await apiGet(path))
  return list.success ? list.output.items : []
}

/**
 * Replaces valibot's issue text with a message fit for the user, who is asked to query again.
 * Reads and workflow actions both pass through here and so fail alike.
 */
function parseRuntime(data: unknown): WorkflowRuntime {
  const runtime = v.safeParse(WorkflowRuntimeSchema, data)
  if (!runtime.success) throw new Error('无法读取 V2 任务状态，请重新查询')
  return runtime.output
}

/**
 * Returns the path without a trailing slash; callers append their own suffix, such as "/select".
 */
function directionPath(projectId: string, directionId: string): string {
  return `/api/projects/${encodeURIComponent(projectId)}/directions/${encodeURIComponent(directionId)}`
}
