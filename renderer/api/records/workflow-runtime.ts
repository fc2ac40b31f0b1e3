import * as v from 'valibot'
import { openObject } from '../../../contract/tolerant-schema'
import { ProjectSchema } from './project'
import { WorkflowJobSchema } from './workflow-job'

/** The state of a project's workflow; every call that starts or advances one returns it. */
export const WorkflowRuntimeSchema = openObject({
  project: ProjectSchema,
  job: v.fallback(v.nullable(WorkflowJobSchema), null),
  server_time: v.string(),
})
export type WorkflowRuntime = v.InferOutput<typeof WorkflowRuntimeSchema>

/** Picks the runtime with the newer manifest, so that a late response cannot revert the page. */
export function newerRuntime(
  cached: WorkflowRuntime | undefined,
  received: WorkflowRuntime,
): WorkflowRuntime {
  const cachedManifest = cached?.project.generation_manifest
  const receivedManifest = received.project.generation_manifest
  if (!cached || !cachedManifest || !receivedManifest) return received
  return (cachedManifest.version ?? -1) > (receivedManifest.version ?? -1) ? cached : received
}
