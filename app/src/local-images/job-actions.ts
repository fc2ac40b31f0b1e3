import * as v from 'valibot'
import type { LocalImageJobAction, LocalImageJobVerb } from '../../../contract/local-images'
import { imageKindSchema, imageSpecSchema, localImageRequestSchema } from '../schemas/local-images'
import { parseArgument } from '../schemas/parse-argument'
import { nullishField } from '../schemas/tolerant-fields'
import type { LocalImageScheduler } from './queue/local-image-scheduler'

type JobActions = {
  [Verb in LocalImageJobVerb]: (input: unknown) => Promise<LocalImageJobAction[Verb]['result']>
}

const submitSchema = v.object({
  request: nullishField(localImageRequestSchema),
  kind: nullishField(imageKindSchema),
})
const listSchema = v.object({ projectId: nullishField(v.string()) })
const jobSchema = v.object({
  jobId: v.string(),
  profileId: nullishField(v.string()),
  imageSpec: nullishField(imageSpecSchema),
})

/** The queue actions that pages can call. Those that may start requests verify the user first. */
export function createJobActions(
  scheduler: LocalImageScheduler,
  refreshIdentity: () => Promise<void>,
): JobActions {
  return {
    async submit(input) {
      const { request = parseArgument(localImageRequestSchema, input), kind } = parseArgument(
        submitSchema,
        input,
      )
      await refreshIdentity()
      return scheduler.submit(request, kind)
    },
    async resume(input) {
      const job = parseArgument(jobSchema, input)
      await refreshIdentity()
      return scheduler.resume(job)
    },
    async retry(input) {
      const { imageSpec, ...job } = parseArgument(jobSchema, input)
      await refreshIdentity()
      return scheduler.resume(job, { retry: true, imageSpec })
    },
    list: async (input) => ({ jobs: scheduler.list(parseArgument(listSchema, input).projectId) }),
    get: async (input) => scheduler.get(parseArgument(jobSchema, input).jobId),
    cancel: async (input) => scheduler.cancel(parseArgument(jobSchema, input).jobId),
  }
}
