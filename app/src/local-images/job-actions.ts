/*
 * Validates what pages send and passes it to the scheduler. `submit`, `resume` and `retry` wait
 * for the identity refresh, so that the queue's user is up to date before a job is touched; `get`,
 * `cancel` and `list` skip it. Submissions still under way are tracked in a set that `list` waits
 * for.
 */
import * as v from 'valibot'
import type {
  LocalImageJob,
  LocalImageJobAction,
  LocalImageJobVerb,
} from '../../../contract/local-images'
import { ImageKindSchema, ImageSpecSchema, LocalImageRequestSchema } from '../schemas/local-images'
import { parseArgument } from '../schemas/parse-argument'
import { nullishField } from '../schemas/tolerant-fields'
import type { LocalImageScheduler } from './queue/local-image-scheduler'

type JobActions = {
  [Verb in LocalImageJobVerb]: (input: unknown) => Promise<LocalImageJobAction[Verb]['result']>
}

const SubmitSchema = v.object({
  request: nullishField(LocalImageRequestSchema),
  kind: nullishField(ImageKindSchema),
})
const ListSchema = v.object({ projectId: nullishField(v.string()) })
const JobSchema = v.object({
  jobId: v.string(),
  profileId: nullishField(v.string()),
  request: nullishField(LocalImageRequestSchema),
  imageSpec: nullishField(ImageSpecSchema),
})

/** The queue actions that pages can call. Those that may start requests verify the user first. */
export function createJobActions(
  scheduler: LocalImageScheduler,
  refreshIdentity: () => Promise<void>,
): JobActions {
  // Holds a submission until its job is queued or has failed.
  const submissions = new Set<Promise<LocalImageJob>>()
  return {
    async submit(input) {
      // A bare request has no `request` field, so the default parses the input itself: `{ prompts:
      // ['a'], kind: 'prompt_regeneration' }` works like the wrapped form. The default is not
      // evaluated when `request` is present, and `kind` is read from the top level either way.
      const { request = parseArgument(LocalImageRequestSchema, input), kind } = parseArgument(
        SubmitSchema,
        input,
      )
      const submission = refreshIdentity().then(() => scheduler.submit(request, kind))
      submissions.add(submission)
      return submission.finally(() => submissions.delete(submission))
    },
    async resume(input) {
      const job = parseArgument(JobSchema, input)
      await refreshIdentity()
      return scheduler.resume(job)
    },
    async retry(input) {
      // `imageSpec` is taken out of the job and handed over as an option of the retry.
      const { imageSpec, ...job } = parseArgument(JobSchema, input)
      await refreshIdentity()
      return scheduler.resume(job, { retry: true, imageSpec })
    },
    async list(input) {
      const { projectId } = parseArgument(ListSchema, input)
      // A page that reloads in the meantime must not conclude that no job was submitted.
      await Promise.allSettled(submissions)
      return { jobs: scheduler.list(projectId) }
    },
    get: async (input) => scheduler.get(parseArgument(JobSchema, input).jobId),
    cancel: async (input) => scheduler.cancel(parseArgument(JobSchema, input).jobId),
  }
}
