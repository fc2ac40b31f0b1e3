/*
 * Connects the scheduler, the execution functions and the saved-image store into the one object
 * that the host calls. A request goes from generate through the submit action into the scheduler,
 * which calls execute back once the item may run. A timer refreshes the identity every minute;
 * drain stops it and resumeDispatch starts a new one, so those two calls belong together in that
 * order.
 */
import { join } from 'node:path'
import type { LocalImageJob } from '../../../contract/local-images'
import type { ImageModels, LocalImageService, RemoteService } from '../host-services'
import { runDetached } from '../run-detached'
import { executeLocalGeneration } from './execution/execute-generation'
import { executeLocalRevision } from './execution/execute-revision'
import { runImageTask } from './execution/image-task'
import { createSavedImageStore } from './execution/saved-images'
import { createIdentityRefresh } from './identity-refresh'
import { createJobActions } from './job-actions'
import { LocalImageScheduler } from './queue/local-image-scheduler'

export interface LocalImageServiceDeps {
  userDataFolder: string
  picturesFolder: Promise<string>
  service: RemoteService
  models: ImageModels
  /** Called for the jobs of the signed-in user only. */
  onJobChanged(job: LocalImageJob): void
}

const REFRESH_INTERVAL_MS = 60_000

/** Generates images on the user's own models: wires up the queue, execution and saved images. */
export function createLocalImageService(deps: LocalImageServiceDeps): LocalImageService {
  const { models, service, userDataFolder } = deps
  const savedImages = createSavedImageStore(deps)
  const scheduler = new LocalImageScheduler({
    filePath: join(userDataFolder, 'local-image-jobs.json'),
    readProfile: models.findProfile,
    recoverResults: savedImages.listByTaskItem,
    execute: (request, kind, profile) => {
      const run = kind === 'revision' ? executeLocalRevision : executeLocalGeneration
      return runImageTask(request, () => run(request, profile, { models, service, savedImages }))
    },
  })
  scheduler.on('changed', (job, owner) => {
    // The queue holds jobs of several users, and an item keeps running after its user has signed
    // out, so its changes are dropped here.
    if (scheduler.owns(owner)) deps.onJobChanged(job)
  })

  const identity = createIdentityRefresh(scheduler, service)
  const refreshDetached = () => {
    savedImages.saveRecords()
    runDetached('Refreshing the image queue identity', identity.refresh)
  }
  function startRefreshing(): NodeJS.Timeout {
    // setInterval waits a full period before its first call, so the first refresh is made
    // directly.
    refreshDetached()
    // unref(): this timer must not keep the process alive.
    return setInterval(refreshDetached, REFRESH_INTERVAL_MS).unref()
  }
  let refreshing = startRefreshing()

  const actions = createJobActions(scheduler, identity.refresh)

  return {
    action: (verb, input) => actions[verb](input ?? {}),

    async generate(request, kind) {
      const job = await actions.submit({ request, kind: kind ?? request.kind })
      const result = await scheduler.wait(job.id)
      // wait also resolves for jobs that failed. If one of four images fails, the job's status is
      // failed and this rejects although three images are saved; jobId lets the caller find them.
      if (result.status === 'succeeded') return result
      const message = '部分图片未完成，已保存成功图片；请在项目中查看任务并继续或重试。'
      throw Object.assign(new Error(message), { jobId: job.id })
    },

    // Images without an owner are listed whoever is signed in.
    listLocalGenerations: (projectId) => ({
      items: savedImages.listByProject(projectId, (owner) => !owner || scheduler.owns(owner)),
    }),

    imageFile: savedImages.findLocalGeneration,
    refresh: identity.refresh,
    logout: identity.logout,
    wakeQueue: () => scheduler.pump(),

    async drain() {
      clearInterval(refreshing)
      await scheduler.drain()
      savedImages.saveRecords()
    },

    resumeDispatch() {
      // Overwrites the old timer's handle, so drain must have cleared that timer before.
      refreshing = startRefreshing()
      scheduler.resumeDispatch()
    },
  }
}
