/*
 * Maps the project endpoints onto the operations that carry them out. Reads answer from the stored
 * records, while changes to an existing project share mutationRoute, which checks ownership, edits
 * a copy and stores it only if the change succeeds. Storing here updates the collection in memory;
 * writing the file is a separate save.
 */
import { jsonBody } from '../http/read-body'
import type { Route, ServiceRequest } from '../http/route'
import type { ServiceContext } from '../records/service-context'
import { serviceTime } from '../records/service-time'
import { editProject } from './edit-project'
import { editPrompts } from './edit-prompts'
import { newLayerEditProject } from './new-project'
import { ownProject } from './own-project'
import { postMessage } from './post-message'
import { publicProject } from './present-project'
import type { ProjectRecord } from './project-record'
import { selectDirection } from './select-direction'

/** The endpoints that read projects or change them without a workflow. */
export function projectRoutes(context: ServiceContext): Route[] {
  const { records, now } = context
  return [
    { method: 'GET', pattern: '/api/projects', handle: listProjects },
    {
      method: 'GET',
      pattern: '/api/projects/:id',
      handle: (request) => ({
        data: { project: publicProject(ownProject(records, request), context) },
      }),
    },
    mutationRoute('PATCH', '/api/projects/:id', (record, body) =>
      editProject(context, record, body),
    ),
    mutationRoute('POST', '/api/projects/:id/messages', (record, body) =>
      postMessage(context, record, body),
    ),
    mutationRoute(
      'PATCH',
      '/api/projects/:id/directions/:directionId/image-plans',
      (record, body, { directionId = '' }) => editPrompts(records, record, directionId, body),
    ),
    mutationRoute(
      'POST',
      '/api/projects/:id/directions/:directionId/select',
      (record, _body, { directionId = '' }) => selectDirection(context, record, directionId),
    ),
    {
      method: 'POST',
      pattern: '/api/v2/layer-projects',
      // Doesn't go through mutationRoute, since there is no stored project to copy yet. The put
      // call returns the record it stored, which is then presented.
      handle: ({ userId }) => ({
        data: { project: publicProject(records.projects.put(newLayerProject(userId)), context) },
      }),
    },
  ]

  /** A layer-edit project; its document is created with its first image. */
  function newLayerProject(userId: string): ProjectRecord {
    return newLayerEditProject(context, userId)
  }

  function listProjects({ userId, query }: ServiceRequest) {
    // A missing, non-numeric or zero value falls back to the default, and a negative one becomes
    // 1. A page_size of 500 is cut to 100.
    const page = Math.max(1, Number(query.get('page')) || 1)
    const pageSize = Math.min(100, Math.max(1, Number(query.get('page_size')) || 10))
    // Filtering makes a new array, so the sort doesn't reorder the collection. Comparing
    // updated_at as text works because serviceTime puts the largest unit first in a fixed layout;
    // the latest change comes first.
    const own = records.projects
      .all()
      .filter(({ ownerId }) => ownerId === userId)
      .sort((a, b) => b.project.updated_at.localeCompare(a.project.updated_at))
    // With 24 projects, page 3 and a page size of 10, the slice from 20 to 30 holds the last 4,
    // and total_pages is 3. A page past the end has no items.
    return {
      data: {
        items: own.slice((page - 1) * pageSize, page * pageSize).map(listedProject),
        page,
        page_size: pageSize,
        total: own.length,
        total_pages: Math.ceil(own.length / pageSize),
      },
    }
  }

  // Builds a route around a callback that edits the record in place and rejects a request by
  // throwing.
  function mutationRoute(
    method: 'POST' | 'PATCH',
    pattern: string,
    change: (
      record: ProjectRecord,
      body: Record<string, unknown>,
      params: Readonly<Record<string, string>>,
    ) => void,
  ): Route {
    return {
      method,
      pattern,
      handle(request) {
        // Work on a copy, so that a rejected change leaves no partial state.
        const record = structuredClone(ownProject(records, request))
        // The callback has to finish synchronously: its result isn't awaited, so later
        // asynchronous edits would come after the copy is stored.
        change(record, jsonBody(request), request.params)
        record.project.updated_at = serviceTime(now())
        // Reached only if the change didn't throw; the copy replaces the stored record under the
        // same id.
        records.projects.put(record)
        return { data: { project: publicProject(record, context) } }
      },
    }
  }
}

/** The project as a list entry, without the fields that only an open project needs. */
function listedProject({ project }: ProjectRecord) {
  // The rest pattern keeps whatever isn't named, so a field added to Project also appears in lists
  // unless it is left out here.
  const { messages, directions, variants, generation_manifest, ...listed } = project
  return listed
}
