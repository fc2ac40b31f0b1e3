/*
 * Sends the workspace's requests to the service and hands back its answers as the workspace's
 * records. Calls that start or move a workflow run through `postWithKey`, which adds an
 * idempotency key and lets only a readable runtime out; `fetchWorkflowRuntime` makes the same
 * check and then weighs the answer against the runtime already held. Messages, patches, direction
 * selection and local completion go without a key and answer with the project alone. The module
 * keeps no state: the brief's key and the held runtime belong to the caller.
 */
import { apiGet, apiPatch, apiPost } from '../../shell/desktop-client/api-verbs'
import type { Designer } from './designer'
import type { RoutingEvaluation } from './designer-routing'
import type { GenerationCapabilities } from './generation-capabilities'
import { type ImageCount, type ImageSpec, imageSpecFields } from './image-spec'
import { prefixedUniqueId } from './prefixed-unique-id'
import type { Project } from './project'
import type { ProjectAsset } from './project-asset'
import { isWorkflowRuntime, newerRuntime, type WorkflowRuntime } from './workflow-runtime'

/**
 * Has neither `job` nor `server_time`, so it can't stand in for a `WorkflowRuntime` or be passed
 * to `newerRuntime`.
 */
interface ProjectAnswer {
  project: Project
}

/**
 * Where the project's workflow stands. `held` is asked when the answer is here, since another
 * request may have brought a newer runtime meanwhile.
 */
export async function fetchWorkflowRuntime(
  projectId: string,
  held: () => WorkflowRuntime | undefined = () => undefined,
): Promise<WorkflowRuntime> {
  const answer = await apiGet<unknown>(`/api/v2/projects/${part(projectId)}/runtime`)
  // With manifest version 5 held and version 4 arriving, the held runtime is returned whole, its
  // job included. On equal versions, or if either side lacks a manifest, the answer wins. An
  // unreadable answer throws even when a runtime is held.
  return newerRuntime(held(), workflowRuntime(answer))
}

export async function fetchProjectAssets(projectId: string): Promise<ProjectAsset[]> {
  const answer = await apiGet<{ items?: ProjectAsset[] } | null>(
    `/api/projects/${part(projectId)}/assets`,
  )
  // An answer of null or without `items` counts as an empty list, so callers can iterate without a
  // check. A failed request still rejects.
  return answer?.items ?? []
}

export async function fetchDesigners(): Promise<Designer[]> {
  const answer = await apiGet<{ items?: Designer[] } | null>('/api/designers')
  return answer?.items ?? []
}

export function fetchGenerationCapabilities(): Promise<GenerationCapabilities> {
  return apiGet<GenerationCapabilities>('/api/generation-capabilities')
}

interface BriefRequest {
  designerId: string
  brief: string
  assetIds: string[]
  count: ImageCount
  spec: ImageSpec
  useDesignerDefaultImageSpec: boolean
}

/** The caller keeps the key until a brief succeeds, so that a repeat makes no second project. */
export function postBrief(request: BriefRequest, idempotencyKey: string): Promise<WorkflowRuntime> {
  // The spread puts only the four image fields into the body, whatever else the spec object
  // carries. A false `useDesignerDefaultImageSpec` becomes undefined, and JSON text leaves out a
  // property that is undefined.
  return postWithKey('/api/v2/projects/from-brief', idempotencyKey, {
    designer_id: request.designerId,
    target_image_count: request.count,
    ...imageSpecFields(request.spec),
    use_designer_default_image_spec: request.useDesignerDefaultImageSpec || undefined,
    asset_ids: request.assetIds,
    brief: request.brief,
  })
}

/**
 * Separate from `postBrief` because the key must outlive a failed call; the other calls with a key
 * build theirs themselves.
 */
export function newBriefKey(): string {
  return prefixedUniqueId('desktop-brief')
}

interface RoutingRequest {
  designerId: string
  brief: string
  routingNotes: string
  assetIds: string[]
  count: ImageCount
  spec: ImageSpec
}

/**
 * Carries no idempotency key and returns the evaluation itself, not a runtime.
 */
export function postRoutingEvaluation(request: RoutingRequest): Promise<RoutingEvaluation> {
  return apiPost<RoutingEvaluation>('/api/designer-routing/evaluate', {
    designer_id: request.designerId,
    brief: request.brief,
    routing_notes: request.routingNotes,
    asset_ids: request.assetIds,
    target_image_count: request.count,
    ...imageSpecFields(request.spec),
  })
}

interface DesignerSelectionRequest {
  designerId: string
  directGenerationToken?: string
  manualDirectGeneration: boolean
  useDesignerDefaultImageSpec: boolean
}

export function postDesignerSelection(
  projectId: string,
  request: DesignerSelectionRequest,
): Promise<WorkflowRuntime> {
  // The key is made inside the call, so calling again is a new request to the service, not a
  // repeat of the last one. An empty token and a false flag both become undefined, while the
  // designer's default image model is asked for every time.
  return postWithKey(
    `/api/v2/projects/${part(projectId)}/designer-selection`,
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
  // The same text goes out under two names, `answer` and `content_text`; a change to one must
  // reach the other.
  return postWithKey(
    `/api/v2/projects/${part(projectId)}/clarification/answer`,
    prefixedUniqueId('desktop-clarification'),
    { answer: text, content_text: text, asset_ids: assetIds, ...imageSpecFields(spec) },
  )
}

export function postClarificationSkip(
  projectId: string,
  spec: ImageSpec,
): Promise<WorkflowRuntime> {
  return postWithKey(
    `/api/v2/projects/${part(projectId)}/clarification/skip`,
    prefixedUniqueId('desktop-clarification-skip'),
    imageSpecFields(spec),
  )
}

export function postProjectMessage(
  projectId: string,
  text: string,
  assetIds: string[],
): Promise<ProjectAnswer> {
  return apiPost<ProjectAnswer>(`/api/projects/${part(projectId)}/messages`, {
    content_text: text,
    asset_ids: assetIds,
  })
}

export function postJobCancel(jobId: string): Promise<WorkflowRuntime> {
  // The body is an empty object because the path already names the job.
  return postWithKey(`/api/v2/jobs/${part(jobId)}/cancel`, prefixedUniqueId('desktop-cancel'), {})
}

export function postJobRetry(jobId: string, spec: ImageSpec): Promise<WorkflowRuntime> {
  return postWithKey(
    `/api/v2/jobs/${part(jobId)}/retry`,
    prefixedUniqueId('desktop-workflow-retry'),
    imageSpecFields(spec),
  )
}

export function patchImageCount(projectId: string, count: ImageCount): Promise<ProjectAnswer> {
  // Sends the count alone, either a number or "auto", and leaves the image spec unmentioned.
  return apiPatch<ProjectAnswer>(`/api/projects/${part(projectId)}`, { target_image_count: count })
}

/**
 * For "auto" the edges are sent as null, which JSON keeps, unlike undefined.
 */
export function patchImageSpec(projectId: string, spec: ImageSpec): Promise<ProjectAnswer> {
  return apiPatch<ProjectAnswer>(`/api/projects/${part(projectId)}`, imageSpecFields(spec))
}

/**
 * `index` and `image_prompt` already have the names used in the request, so the list is passed on
 * unchanged. The hash tells the service which manifest the edits were based on.
 */
export function patchPlanPrompts(
  projectId: string,
  directionId: string,
  prompts: { index: number; image_prompt: string }[],
  manifestSha256: string | undefined,
): Promise<ProjectAnswer> {
  return apiPatch<ProjectAnswer>(`${directionPath(projectId, directionId)}/image-plans`, {
    image_prompts: prompts,
    expected_manifest_sha256: manifestSha256,
  })
}

export function postDirectionSelection(
  projectId: string,
  directionId: string,
): Promise<ProjectAnswer> {
  return apiPost<ProjectAnswer>(`${directionPath(projectId, directionId)}/select`, {})
}

/** One key for each manifest: a click repeated after a lost answer reaches the same job. */
export function postGenerate(
  projectId: string,
  spec: ImageSpec,
  manifestSha256: string | undefined,
): Promise<WorkflowRuntime> {
  // The same project and hash always give the same key, and another hash gives another key.
  // Without a hash the time takes its place, so calls in different milliseconds count as separate
  // requests. An empty hash is treated as none, here and in the body.
  const key = manifestSha256
    ? `desktop-final-${projectId}-${manifestSha256}`
    : `desktop-${projectId}-${Date.now()}`
  return postWithKey(`/api/v2/projects/${part(projectId)}/generate`, key, {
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

export function postPlanRegeneration(request: PlanRegenerationRequest): Promise<WorkflowRuntime> {
  const { projectId, directionId, planIndex } = request
  // Written out because `directionPath` lacks the `/v2` segment. The time in the key lets the same
  // plan be regenerated again; a key from ids alone would repeat on the second request.
  return postWithKey(
    `/api/v2/projects/${part(projectId)}/directions/${part(directionId)}/image-plans/${planIndex}/regenerate`,
    `desktop-prompt-regenerate-${projectId}-${directionId}-${planIndex}-${Date.now()}`,
    {
      image_prompt: request.imagePrompt,
      expected_manifest_sha256: request.manifestSha256,
      ...imageSpecFields(request.spec),
    },
  )
}

export function postVariantRevision(
  variantId: string,
  feedback: string,
  annotationSnapshot: { readonly data_url: string } | undefined,
): Promise<WorkflowRuntime> {
  // The variant's id and the time form the key, so one variant can be revised repeatedly. Without
  // a snapshot `annotation_snapshot` is undefined.
  return postWithKey(
    `/api/v2/variants/${part(variantId)}/revise`,
    `desktop-revise-${variantId}-${Date.now()}`,
    { feedback, annotation_snapshot: annotationSnapshot },
  )
}

interface LocalCompletionReport {
  imageCount: number
  manifestSha256?: string
  profileName: string
  modelId: string
}

export function postLocalCompletion(
  projectId: string,
  report: LocalCompletionReport,
): Promise<ProjectAnswer> {
  return apiPost<ProjectAnswer>(`/api/projects/${part(projectId)}/local-generation/complete`, {
    local_image_count: report.imageCount,
    expected_manifest_sha256: report.manifestSha256 || undefined,
    profile_name: report.profileName,
    model_id: report.modelId,
  })
}

async function postWithKey(path: string, key: string, body: unknown): Promise<WorkflowRuntime> {
  // A rejected request passes through to the caller; only an answer that arrived reaches the
  // check.
  return workflowRuntime(await apiPost<unknown>(path, body, { 'Idempotency-Key': key }))
}

/**
 * Requires a project with a non-empty id and a text `server_time`; a null `job` passes. The
 * message, meant for the user, says that the task status can't be read and should be queried
 * again.
 */
function workflowRuntime(answer: unknown): WorkflowRuntime {
  if (!isWorkflowRuntime(answer)) throw new Error('无法读取 V2 任务状态，请重新查询')
  return answer
}

/**
 * Encodes both ids, so callers append only a fixed ending.
 */
function directionPath(projectId: string, directionId: string): string {
  return `/api/projects/${part(projectId)}/directions/${part(directionId)}`
}

/**
 * Keeps an id within one path segment: "a/b" becomes "a%2Fb". As a `const` it is set only once the
 * module has run to here, so the functions above may use it when called, but not while the module
 * loads.
 */
const part = encodeURIComponent
