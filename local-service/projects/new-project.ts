/*
 * Builds the record for a new project, filling in defaults for whatever the caller leaves out. The
 * record and the project inside it get the same generated id, and both timestamps come from a
 * single clock reading, so they start out equal unless the details say otherwise.
 */
import { newId } from '../records/new-id'
import type { ServiceContext } from '../records/service-context'
import { serviceTime } from '../records/service-time'
import type { Project } from './project'
import type { ProjectRecord } from './project-record'

/**
 * Name, designer and status have no default, so the type makes callers supply them.
 */
type NewProject = Partial<Project> & Pick<Project, 'name' | 'designer_id' | 'status'>

/** An empty project with the given details; the caller stores it. */
export function newProject(
  { now }: ServiceContext,
  ownerId: string,
  details: NewProject,
): ProjectRecord {
  const id = newId('project')
  const time = serviceTime(now())
  // The details are spread last so that they override the defaults, as project_kind does for
  // layer-edit projects.
  return {
    id,
    ownerId,
    brief: '',
    briefAssetIds: [],
    job: null,
    intake: { designerChosen: false, questionRounds: 0, questionsSkipped: false, direct: null },
    project: {
      id,
      brief_summary: '',
      project_kind: 'designer',
      directions: [],
      selected_direction_id: null,
      variants: [],
      messages: [],
      generation_manifest: null,
      target_image_count: 'auto',
      resolved_target_image_count: null,
      target_image_count_limit: null,
      image_resolution_tier: '1K',
      image_aspect_ratio: 'auto',
      image_width: null,
      image_height: null,
      workflow_retired: false,
      max_revision_rounds: null,
      revision_count: 0,
      layer_document_id: null,
      is_archived: false,
      created_at: time,
      updated_at: time,
      ...details,
    },
  }
}

/**
 * Needs at least one designer in the context: with an empty list, reading the id throws.
 */
export function newLayerEditProject(context: ServiceContext, ownerId: string): ProjectRecord {
  return newProject(context, ownerId, {
    name: '图层编辑项目',
    designer_id: context.designers[0]!.id,
    status: 'draft',
    project_kind: 'layer_edit',
  })
}
