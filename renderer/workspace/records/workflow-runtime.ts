import type { Project } from './project'
import type { WorkflowJob } from './workflow-job'

/** Where a project's workflow stands; the answer of every call that starts or moves one. */
export interface WorkflowRuntime {
  project: Project
  job: WorkflowJob | null
  server_time: string
}

export function isWorkflowRuntime(value: unknown): value is WorkflowRuntime {
  const runtime = value as Partial<WorkflowRuntime> | null | undefined
  return Boolean(runtime?.project?.id) && typeof runtime?.server_time === 'string'
}

/** A late answer never takes the page back to an older manifest. */
export function newerRuntime(
  held: WorkflowRuntime | undefined,
  arrived: WorkflowRuntime,
): WorkflowRuntime {
  const heldManifest = held?.project.generation_manifest
  const arrivedManifest = arrived.project.generation_manifest
  if (!held || !heldManifest || !arrivedManifest) return arrived
  return (heldManifest.version ?? -1) > (arrivedManifest.version ?? -1) ? held : arrived
}
