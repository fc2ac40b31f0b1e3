/*
 * Maps HTTP requests to the workflow functions. The shared path for changes finds a record that
 * belongs to the user, lets a workflow function alter a copy, stores the copy with a new update
 * time and answers with the project's runtime. Creating a project, reporting local images and
 * reading the runtime need other input or output and have their own handlers.
 */
import { notFound } from '../http/http-error'
import { jsonBody } from '../http/read-body'
import type { Route, ServiceRequest } from '../http/route'
import type { LayerService } from '../layers/layer-routes'
import { ownProject } from '../projects/own-project'
import { publicProject, runtimeOf } from '../projects/present-project'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'
import { serviceTime } from '../records/service-time'
import { answerQuestions, skipQuestions } from './answer-questions'
import { chooseDesigner } from './choose-designer'
import { cancelJob, retryJob } from './end-job'
import { generateImages } from './generate-images'
import { regenerateImage } from './regenerate-image'
import { reportLocalImages } from './report-local-images'
import { reviseImage } from './revise-image'
import { startFromBrief } from './start-from-brief'

/**
 * The params are path strings, so a handler converts what it needs; a plan index that is not a
 * number becomes NaN and matches no plan.
 */
type Change = (
  record: ProjectRecord,
  body: Record<string, unknown>,
  params: Readonly<Record<string, string>>,
) => void

/** The endpoints that start or continue a workflow. Each responds with the runtime. */
export function workflowRoutes(
  context: ServiceContext,
  { cancelSeparation }: Pick<LayerService, 'cancelSeparation'>,
): Route[] {
  const { records } = context
  const ofProject = (request: ServiceRequest) => ownProject(records, request)
  // A record holds one job, so the id of a job that has since been replaced is not found.
  const ofJob = (request: ServiceRequest) =>
    ownRecord(request, ({ job }) => job?.id === request.params.id, '这个任务')
  // Finds the project through the variant's id; reviseImage then looks the variant up again in the
  // copy it is given.
  const ofVariant = (request: ServiceRequest) =>
    ownRecord(
      request,
      ({ project }) => project.variants.some(({ id }) => id === request.params.id),
      '这张图片',
    )

  // Built apart from the list so that the cancel route below can fall back on its handler.
  const cancelOwnJob = mutationRoute('/api/v2/jobs/:id/cancel', ofJob, cancelJob)

  return [
    {
      method: 'GET',
      pattern: '/api/v2/projects/:id/runtime',
      // Goes through currentRuntime, which may swap in the previous manifest; the changes below
      // call runtimeOf directly.
      handle: (request) => ({ data: currentRuntime(context, ofProject(request)) }),
    },
    {
      method: 'POST',
      pattern: '/api/v2/projects/from-brief',
      // There is no existing record to copy, and startFromBrief stores the new one itself, so
      // mutationRoute does not fit here.
      handle: (request) => ({
        data: runtimeOf(startFromBrief(context, request.userId, jsonBody(request)), context),
      }),
    },
    mutationRoute('/api/v2/projects/:id/designer-selection', ofProject, (record, body) =>
      chooseDesigner(context, record, body),
    ),
    mutationRoute('/api/v2/projects/:id/clarification/answer', ofProject, (record, body) =>
      answerQuestions(context, record, body),
    ),
    mutationRoute('/api/v2/projects/:id/clarification/skip', ofProject, (record, body) =>
      skipQuestions(context, record, body),
    ),
    mutationRoute('/api/v2/projects/:id/generate', ofProject, (record, body) =>
      generateImages(context, record, body),
    ),
    mutationRoute(
      '/api/v2/projects/:id/directions/:directionId/image-plans/:planIndex/regenerate',
      ofProject,
      (record, body, { directionId = '', planIndex }) =>
        regenerateImage(context, record, { directionId, planIndex: Number(planIndex) }, body),
    ),
    mutationRoute('/api/v2/variants/:id/revise', ofVariant, (record, body, { id = '' }) =>
      reviseImage(context, record, id, body),
    ),
    {
      ...cancelOwnJob,
      handle(request) {
        // Layer separations are canceled through the same path and are tried first. When that
        // returns nothing, the id is treated as that of a workflow job.
        const separation = cancelSeparation(request.params.id!)
        return separation ? { data: separation } : cancelOwnJob.handle(request)
      },
    },
    mutationRoute('/api/v2/jobs/:id/retry', ofJob, (record, body) =>
      retryJob(context, record, body),
    ),
    {
      method: 'POST',
      pattern: '/api/projects/:id/local-generation/complete',
      handle(request) {
        // The same copy, change and save as in mutationRoute, but the answer holds the public
        // project in place of the runtime.
        const record = structuredClone(ofProject(request))
        reportLocalImages(context, record, jsonBody(request))
        return { data: { project: publicProject(save(record), context) } }
      },
    },
  ]

  // Hoisted as a function declaration, which lets the code above the return call it.
  function mutationRoute(
    pattern: string,
    find: (request: ServiceRequest) => ProjectRecord,
    change: Change,
  ): Route {
    return {
      method: 'POST',
      pattern,
      handle(request) {
        // Work on a copy, so that a rejected change leaves no partial state.
        const record = structuredClone(find(request))
        change(record, jsonBody(request), request.params)
        return { data: runtimeOf(save(record), context) }
      },
    }
  }

  function save(record: ProjectRecord): ProjectRecord {
    record.project.updated_at = serviceTime(context.now())
    return records.projects.put(record)
  }

  function ownRecord(
    { userId }: ServiceRequest,
    matches: (record: ProjectRecord) => boolean,
    what: string,
  ): ProjectRecord {
    // The owner is part of the search, so another user's job or image gives the same error as one
    // that does not exist.
    const record = records.projects.all().find((one) => one.ownerId === userId && matches(one))
    if (!record) throw notFound(what)
    return record
  }
}

function currentRuntime(context: ServiceContext, record: ProjectRecord) {
  const runtime = runtimeOf(record, context)
  // The flag is cleared only when a previous manifest is served; a project without one leaves it
  // set for a later request.
  if (!context.settings.servePreviousManifestOnce || !record.previousManifest) return runtime
  context.settings.servePreviousManifestOnce = false
  return {
    ...runtime,
    project: { ...runtime.project, generation_manifest: record.previousManifest },
  }
}
