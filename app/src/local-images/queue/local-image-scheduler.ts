import { EventEmitter } from 'node:events'
import { dirname, join } from 'node:path'
import type {
  LocalGeneration,
  LocalImageItemStatus,
  LocalImageJob,
  LocalImageJobResult,
  LocalImageKind,
  LocalImageRequest,
  ResumedImageJob,
} from '../../../../contract/local-images'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'
import { userErrorMessage } from '../../user-error-message'
import { readPolicy, userLimit } from './concurrency-policy'
import { createJob } from './create-job'
import { isWithinLimits } from './dispatch-limits'
import { createInputImages, type InputImages } from './input-images'
import { isSettled, jobResult, publicJob } from './job-views'
import { profileFingerprint } from './profile-fingerprint'
import {
  type LocalImageActor,
  type LocalImageJobItem,
  type LocalImageJobRecord,
  type LocalImageSchedulerState,
  ownerKey,
} from './queue-records'
import { openQueueStore, type QueueStore } from './queue-store'
import { type Requeue, requeueItems } from './requeue-items'
import type { LocalImageSchedulerOptions } from './scheduler-options'
import { isFinal, settleAfterRestart, settleFailure, settleSuccess } from './settle-item'
import { waitUntil } from './wait-until'

interface QueuedItem {
  job: LocalImageJobRecord
  item: LocalImageJobItem
}

const DEFAULT_CAPACITY = 32
const DEFAULT_DRAIN_MS = 310_000
const NOT_SAVED = '任务保存失败，请检查本机存储后重启继续'

/**
 * The durable image queue. Writes are deliberately synchronous: an item is recorded as running
 * before its request is sent, so that no request is sent twice after a crash.
 */
export class LocalImageScheduler extends EventEmitter<{
  changed: [job: LocalImageJob, owner: string]
}> {
  readonly #options: LocalImageSchedulerOptions
  readonly #store: QueueStore
  readonly #state: LocalImageSchedulerState
  readonly #inputImages: InputImages | undefined
  #isSaved = true
  /** The message for the user while nothing is dispatched; otherwise empty. */
  #stopReason = ''

  constructor(options: LocalImageSchedulerOptions) {
    super()
    // Every pending wait() adds a listener.
    this.setMaxListeners(0)
    this.#options = options
    const { filePath } = options
    this.#store = openQueueStore(filePath)
    this.#state = this.#store.state
    this.#inputImages =
      filePath === undefined
        ? undefined
        : createInputImages(join(dirname(filePath), 'local-image-inputs'))
    for (const { item } of this.#items()) {
      settleAfterRestart(item, this.#recoverResults(item))
      if (isFinal(item)) this.#inputImages?.remove(item)
    }
    try {
      this.#persist()
    } catch (error) {
      // Safe to continue: the next launch settles the items again, and no item runs unrecorded.
      console.error('Saving the image queue failed:', error)
    }
  }

  get actor(): LocalImageActor | undefined {
    return this.#state.lastActor ?? undefined
  }

  owns(owner: string | undefined): boolean {
    return this.actor !== undefined && ownerKey(this.actor) === owner
  }

  /** Switches the queue's user, pausing the previous user's queued items. */
  setActor(actor: LocalImageActor | undefined, policy?: unknown): void {
    const owner = actor && ownerKey(actor)
    const paused = this.#items('queued').filter(
      ({ job }) => job.owner !== owner && this.owns(job.owner),
    )
    for (const { job, item } of paused) {
      item.status = 'paused'
      job.updatedAt = this.#timestamp()
    }
    for (const job of new Set(paused.map(({ job }) => job))) this.#emitChanged(job)

    const { policies } = this.#state
    const verified = readPolicy(policy, this.#now())
    // Verification repeats every minute. Its time alone is not worth a write: the next change saves it.
    const isChanged =
      owner !== (this.actor && ownerKey(this.actor)) ||
      (owner && verified && policies[owner]?.limit !== verified.limit)
    this.#state.lastActor = actor ?? null
    if (owner && verified) policies[owner] = verified
    if (isChanged || !this.#isSaved) this.#persist()
    this.pump()
  }

  submit(request: LocalImageRequest, kind: LocalImageKind = 'generation'): LocalImageJob {
    const { actor } = this
    if (!actor) throw new Error('请先登录后生成图片。')
    if (this.#stopReason) throw new Error(this.#stopReason)
    const existing = this.#ownedJobs().findLast(
      (job) => job.projectId === request.projectId && job.kind === 'generation',
    )
    if (kind === 'generation' && existing && this.#covers(existing, request)) {
      return publicJob(existing)
    }
    const profile = this.#options.readProfile(request.profileId)
    // A revision without a selected model uses the one that generated the image.
    if (!profile && request.profileId) throw new Error('模型配置已删除，请先选择其他图片模型。')
    if (!profile?.enabled) throw new Error('请先启用本机图片模型。')

    const job = createJob({
      request,
      kind,
      actor,
      profile,
      createdAt: this.#timestamp(),
      nextSequence: () => ++this.#state.sequence,
    })
    this.#state.jobs.push(job)
    try {
      for (const item of job.items) this.#inputImages?.store(item)
      this.#changed(job)
    } catch (error) {
      this.#state.jobs.splice(this.#state.jobs.indexOf(job), 1)
      for (const item of job.items) this.#inputImages?.remove(item)
      throw error
    }
    this.pump()
    return publicJob(job)
  }

  /** Requeues paused items and, for a retry, failed and canceled ones too. */
  resume({ jobId, profileId, request }: ResumedImageJob, requeue: Requeue = {}): LocalImageJob {
    const job = this.#ownedJob(jobId)
    const { readProfile } = this.#options
    const profile = (profileId && readProfile(profileId)) || readProfile(job.profileId)
    if (!profile) throw new Error('此任务的模型配置已删除，请先选择其他本机模型再继续。')
    if (!profile.enabled) throw new Error('请先启用此任务的模型配置。')
    job.profileId = profile.id
    job.fingerprint = profileFingerprint(profile)
    requeueItems(job, { ...requeue, request })
    return this.#changedByUser(job)
  }

  /** Cancels queued and paused items. Running items continue: their requests are already sent. */
  cancel(jobId: string): LocalImageJob {
    const job = this.#ownedJob(jobId)
    for (const item of job.items) {
      if (item.status === 'queued' || item.status === 'paused') item.status = 'canceled'
    }
    return this.#changedByUser(job)
  }

  list(projectId?: string): LocalImageJob[] {
    return this.#ownedJobs()
      .filter((job) => !projectId || job.projectId === projectId)
      .map(publicJob)
  }

  get(jobId: string): LocalImageJob {
    return publicJob(this.#ownedJob(jobId))
  }

  /** Resolves once none of the job's items is queued or running. */
  async wait(jobId: string): Promise<LocalImageJobResult> {
    const job = this.#ownedJob(jobId)
    await waitUntil(this, () => isSettled(job))
    return jobResult(job)
  }

  /** Stops dispatching and waits for the running items. */
  async drain(timeoutMs = DEFAULT_DRAIN_MS): Promise<void> {
    this.#stopReason = '客户端正在退出，任务暂不派发。'
    try {
      this.#persist()
    } catch (error) {
      // The running items must still be awaited.
      console.error('Saving the image queue failed:', error)
    }
    await waitUntil(this, () => this.#items('running').length === 0, timeoutMs)
  }

  /** Undoes `drain`. */
  resumeDispatch(): void {
    this.#stopReason = ''
    this.pump()
  }

  /** Starts as many queued items as the limits allow, in submission order. */
  pump(): void {
    if (this.#stopReason) return
    this.#pauseChangedJobs()
    // Dispatch stops when the paused jobs can't be saved.
    if (this.#stopReason) return
    const { readProfile, capacity = DEFAULT_CAPACITY } = this.#options
    const running = this.#items('running').map(({ job }) => job)
    for (const next of this.#items('queued')) {
      const { job } = next
      if (!this.owns(job.owner)) continue
      const profile = readProfile(job.profileId)!
      const ownerLimit = userLimit(this.#state.policies[job.owner], this.#now())
      // Strict FIFO: a blocked item blocks all later ones.
      if (!isWithinLimits({ job, profile, running, capacity, ownerLimit })) return
      if (!this.#start(next, structuredClone(profile))) return
      running.push(job)
    }
  }

  #start({ job, item }: QueuedItem, profile: ImageModelProfileRecord): boolean {
    item.status = 'running'
    try {
      this.#persist()
    } catch (error) {
      this.#stopReason = `${NOT_SAVED}。`
      item.status = 'paused'
      item.error = `${NOT_SAVED}：${userErrorMessage(error)}`
      this.#emitChanged(job)
      return false
    }
    setImmediate(() => this.#run({ job, item }, profile))
    this.#emitChanged(job)
    return true
  }

  async #run({ job, item }: QueuedItem, profile: ImageModelProfileRecord): Promise<void> {
    const { owner, apiOrigin, kind } = job
    const taskFields = { taskItemId: item.id, taskOwner: owner, taskApiOrigin: apiOrigin }
    try {
      const request = { ...item.input, ...this.#inputImages?.read(item), ...taskFields }
      const { items } = await this.#options.execute(request, kind, profile)
      settleSuccess(item, items)
    } catch (error) {
      settleFailure(item, error, this.#recoverResults(item))
    }
    this.#changedOrStop({ job, item })
    if (isFinal(item)) this.#inputImages?.remove(item)
    this.pump()
  }

  /** Pauses the jobs whose model changed after they were queued. */
  #pauseChangedJobs(): void {
    for (const job of this.#ownedJobs()) {
      const queued = job.items.filter(({ status }) => status === 'queued')
      const [item] = queued
      if (!item) continue
      const profile = this.#options.readProfile(job.profileId)
      if (profile?.enabled && profileFingerprint(profile) === job.fingerprint) continue
      for (const item of queued) {
        item.status = 'paused'
        item.error = '模型配置已变化，请检查后手动继续。'
      }
      this.#changedOrStop({ job, item })
    }
  }

  #changedByUser(job: LocalImageJobRecord): LocalImageJob {
    this.#changed(job)
    this.pump()
    return publicJob(job)
  }

  #changedOrStop({ job, item }: QueuedItem): void {
    try {
      this.#changed(job)
    } catch (error) {
      this.#stopReason = `${NOT_SAVED}。`
      item.error = `任务状态保存失败，已停止派发；请检查本机存储：${userErrorMessage(error)}`
      this.#emitChanged(job)
    }
  }

  #changed(job: LocalImageJobRecord): void {
    job.updatedAt = this.#timestamp()
    this.#persist(job)
    this.#emitChanged(job)
  }

  #emitChanged(job: LocalImageJobRecord): void {
    this.emit('changed', publicJob(job), job.owner)
  }

  #persist(changed?: LocalImageJobRecord): void {
    this.#isSaved = false
    this.#store.save(changed)
    this.#isSaved = true
  }

  /** The items come out in sequence order, since jobs are kept in submission order. */
  #items(status?: LocalImageItemStatus): QueuedItem[] {
    return this.#state.jobs.flatMap((job) =>
      job.items.filter((item) => !status || item.status === status).map((item) => ({ job, item })),
    )
  }

  /** Whether the job makes what is requested, so that a repeated submission starts no second one. */
  #covers(job: LocalImageJobRecord, request: LocalImageRequest): boolean {
    if (!isSettled(job)) return true
    const { status, workflowManifestSha256 } = publicJob(job)
    return (
      // A job with an unknown outcome can never be completed.
      status !== 'outcome_unknown' &&
      job.profileId === this.#options.readProfile(request.profileId)?.id &&
      workflowManifestSha256 === request.workflowManifestSha256 &&
      !job.items.some((item) => item.status === 'succeeded' && this.#isDeleted(item))
    )
  }

  #isDeleted({ id, results }: LocalImageJobItem): boolean {
    const found = this.#options.recoverResults?.(id) ?? results
    return found.length < results.length
  }

  #ownedJobs(): LocalImageJobRecord[] {
    return this.#state.jobs.filter(({ owner }) => this.owns(owner))
  }

  #ownedJob(jobId: string): LocalImageJobRecord {
    const job = this.#ownedJobs().find(({ id }) => id === jobId)
    if (!job) throw new Error('找不到当前账号的本机任务。')
    return job
  }

  #recoverResults(item: LocalImageJobItem): LocalGeneration[] {
    return this.#options.recoverResults?.(item.id) ?? []
  }

  #now(): number {
    return this.#options.now?.() ?? Date.now()
  }

  #timestamp(): string {
    return new Date(this.#now()).toISOString()
  }
}
