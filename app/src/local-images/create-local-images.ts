/*
 * Connects the queue of local image jobs to the code that makes the images and to the store that
 * keeps them, and offers the whole as one object. A submitted job goes to the scheduler, which
 * calls back into `execute` with the model profile; job changes come out through its `changed`
 * event. The user's identity is refreshed once at creation, then on a timer, and also before a
 * submit, resume or retry reaches the scheduler.
 */
import { join } from 'node:path'
import type {
  LocalImageJob,
  LocalImageJobAction,
  LocalImageJobVerb,
} from '../../../contract/local-images'
import type { ImageModels, LocalImages, RemoteService } from '../host-services'
import { runDetached } from '../run-detached'
import { executeLocalGeneration } from './execute-generation'
import { executeLocalRevision } from './execute-revision'
import { createIdentityRefresh } from './identity-refresh'
import { runImageTask } from './image-task'
import { LocalImageScheduler } from './local-image-scheduler'
import { createSavedImages } from './saved-images'

export interface LocalImagesDeps {
  userDataFolder: string
  picturesFolder: string
  service: RemoteService
  models: ImageModels
  /** Called for the jobs of the signed-in user only. */
  onJobChanged(job: LocalImageJob): void
}

/**
 * Maps each verb of the contract to a handler with matching input and result, so a verb added
 * there fails to compile until it is handled here.
 */
type JobActions = {
  [Verb in LocalImageJobVerb]: (
    input: LocalImageJobAction[Verb]['input'],
  ) => Promise<LocalImageJobAction[Verb]['result']>
}

const REFRESH_INTERVAL_MS = 60_000

/** Images made on the user's own models: their queue, their makers and the saved pictures. */
export function createLocalImages(deps: LocalImagesDeps): LocalImages {
  const { models, service, userDataFolder } = deps
  const savedImages = createSavedImages(deps)
  const scheduler = new LocalImageScheduler({
    filePath: join(userDataFolder, 'local-image-jobs.json'),
    readProfile: models.findProfile,
    recoverResults: savedImages.ofTaskItem,
    // Prompt regenerations take the generation path too. The maker must run inside `runImageTask`,
    // since sending a model request throws outside a task.
    execute: (request, kind, profile) => {
      const make = kind === 'revision' ? executeLocalRevision : executeLocalGeneration
      return runImageTask(request, () => make(request, profile, { models, service, savedImages }))
    },
  })
  scheduler.on('changed', (job, owner) => {
    if (scheduler.owns(owner)) deps.onJobChanged(job)
  })

  const identity = createIdentityRefresh(scheduler, service)
  const refreshDetached = () => runDetached("Refresh of the local images' user", identity.refresh)
  function startRefreshing(): NodeJS.Timeout {
    refreshDetached()
    // The window keeps the application alive, not this.
    return setInterval(refreshDetached, REFRESH_INTERVAL_MS).unref()
  }
  let refreshing = startRefreshing()

  const actions: JobActions = {
    async submit({ request, kind }) {
      await identity.refresh()
      return scheduler.submit(request, kind)
    },
    async resume(input) {
      await identity.refresh()
      return scheduler.resume(input)
    },
    async retry({ imageSpec, ...input }) {
      await identity.refresh()
      return scheduler.resume(input, { retry: true, imageSpec })
    },
    list: async ({ projectId }) => ({ jobs: scheduler.list(projectId) }),
    get: async ({ jobId }) => scheduler.get(jobId),
    cancel: async ({ jobId }) => scheduler.cancel(jobId),
  }

  return {
    async action(verb, input) {
      // Accepts own keys only: a name such as `toString` would otherwise find an inherited
      // function and call it.
      if (!Object.hasOwn(actions, verb)) throw new Error('不支持的本机任务操作。')
      return actions[verb](input)
    },

    // Waits for the whole job. Any final status but `succeeded` rejects, with the job's id on the
    // error so that the caller can find the job again.
    async generate(request, kind) {
      const job = await actions.submit({ request, kind: kind ?? request.kind })
      const result = await scheduler.wait(job.id)
      if (result.status === 'succeeded') return result
      const message = '部分图片未完成，已保存成功图片；请在项目中查看任务并继续或重试。'
      throw Object.assign(new Error(message), { jobId: job.id })
    },

    // Images stored without an owner are listed for whoever is signed in.
    listLocalGenerations: (projectId) => ({
      items: savedImages.ofProject(projectId, (owner) => !owner || scheduler.owns(owner)),
    }),

    imageFile: savedImages.find,
    refresh: identity.refresh,
    logout: identity.logout,
    wakeQueue: () => scheduler.pump(),

    // Stops the timer first, so that no timed refresh starts while the queue drains.
    drain() {
      clearInterval(refreshing)
      return scheduler.drain()
    },

    // Call this after `drain`: `refreshing` holds a single timer, and a new one replaces its
    // handle.
    goOn() {
      refreshing = startRefreshing()
      scheduler.goOn()
    },
  }
}
