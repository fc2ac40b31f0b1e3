/*
 * Drives the scheduler through its public methods with a fake execute, whose promises the tests
 * settle by hand. A test sets an actor, submits, waits for the expected prompts to run and then
 * finishes or fails them. Where a file path is given, the tests read the queue file directly or
 * open a second queue on it to act as a restart.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { LocalGeneration, LocalImageRequest } from '../../../../contract/local-images'
import { DefiniteFailure } from '../../image-models/definite-failure'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'
import { temporaryFolder } from '../../testing/temporary-folder'
import { LocalImageScheduler } from './local-image-scheduler'
import type { LocalImageSchedulerOptions } from './scheduler-options'

const ANNA = { apiOrigin: 'https://api.example/v1', userId: 7 }
const BERT = { apiOrigin: 'https://api.example/v1', userId: 8 }
/**
 * The capabilities as the service reports them. A limit below 1 is invalid and yields no policy.
 */
const atMost = (limit: number) => ({ max_concurrent_image_requests: limit })
/**
 * The expected count belongs to the whole task: one image found with a count of 2 means that
 * another is still missing.
 */
const savedImage = (expected = 1) => ({ taskExpectedResultCount: expected }) as LocalGeneration

/** A queue whose items run until the test finishes them, keyed by prompt. */
function openQueue(options: Partial<LocalImageSchedulerOptions> = {}) {
  // Model a allows two requests at once and b nine, so a's limit is met first. Requests without a
  // profileId get a. Tests change a model by replacing or deleting its entry here.
  const profiles: Record<string, ImageModelProfileRecord & { enabled: boolean }> = {
    a: profile('a', 2),
    b: profile('b', 9),
  }
  interface RunningItem {
    sourceImage: string | undefined
    finish(): void
    fail(error: Error): void
  }
  // Two items with the same prompt would overwrite each other here, so prompts that run together
  // must differ.
  const running = new Map<string, RunningItem>()
  const scheduler = new LocalImageScheduler({
    readProfile: (id) => profiles[id || 'a'],
    execute: ({ prompts, prompt = '', sourceImageDataUrl: sourceImage }) => {
      const name = prompts?.[0] ?? prompt
      return new Promise<{ items: LocalGeneration[] }>((resolve, reject) =>
        running.set(name, {
          sourceImage,
          finish: () => resolve({ items: [savedImage()] }),
          fail: reject,
        }),
      ).finally(() => running.delete(name))
    },
    ...options,
  })
  // Pass the names in sorted order, since only the actual ones are sorted. The match is exact, so
  // an item too many fails it as well.
  const expectRunning = (...names: string[]) =>
    vi.waitFor(() => expect([...running.keys()].sort()).toEqual(names))
  return { scheduler, profiles, running, expectRunning }
}

/**
 * Of these fields, provider, baseUrl, modelId and encryptedApiKey enter the fingerprint; a new
 * name or limit leaves it unchanged.
 */
function profile(id: string, maxConcurrentRequests: number) {
  return {
    id,
    name: id,
    provider: 'OpenAI Compatible',
    baseUrl: 'http://127.0.0.1',
    modelId: 'flux',
    maxConcurrentRequests,
    enabled: true,
    encryptedApiKey: '',
    apiKeyEncoding: '' as const,
    createdAt: '',
    updatedAt: '',
  }
}

test('starts in order of submission within the limits of machine, user and model', async () => {
  const { scheduler, running, expectRunning } = openQueue({ capacity: 5 })
  const submit = (profileId: string, ...prompts: string[]) =>
    scheduler.submit({ profileId, prompts }, 'prompt_regeneration')
  scheduler.setActor(ANNA, atMost(4))

  submit('a', 'a1', 'a2', 'a3')
  submit('b', 'b1', 'b2', 'b3')
  // Model a is at its limit. Model b is free, but items never overtake each other.
  await expectRunning('a1', 'a2')
  running.get('a1')!.finish()
  // The end of a1 frees a place on model a for a3. Then b1 and b2 follow until Anna has her four,
  // and b3 waits.
  await expectRunning('a2', 'a3', 'b1', 'b2')

  // Anna's running items still count toward capacity; her queued item is paused.
  scheduler.setActor(BERT, atMost(4))
  submit('b', 'c1', 'c2')
  // Anna's four items and c1 fill the capacity of 5, so c2 waits although Bert himself may run
  // four.
  await expectRunning('a2', 'a3', 'b1', 'b2', 'c1')
  expect(scheduler.list()).toHaveLength(1)
  running.get('a3')!.finish()
  // The free place goes to c2. Anna's b3 has a lower sequence number but is paused, so it is
  // passed over.
  await expectRunning('a2', 'b1', 'b2', 'c1', 'c2')

  // Signing in again does not resume paused items. Anna's first job still runs a2; her second runs
  // b1 and b2 and keeps b3 paused.
  scheduler.setActor(ANNA)
  expect(
    scheduler.list().map(({ counts, status }) => [status, counts.running, counts.paused]),
  ).toEqual([
    ['running', 1, 0],
    ['running', 2, 1],
  ])
})

test("the service's concurrency limit expires after its TTL", async () => {
  let now = Date.now()
  const { scheduler, running, expectRunning } = openQueue({ now: () => now })
  scheduler.setActor(ANNA, { ...atMost(2), concurrency_cache_ttl_seconds: 60 })
  // The invalid limit must not replace the valid one, so two items still start.
  scheduler.setActor(ANNA, atMost(0))
  scheduler.submit({ profileId: 'b', prompts: ['1', '2', '3', '4'] })
  await expectRunning('1', '2')
  // The policy holds only while now is less than expiresAt, so it has ended at exactly 60 seconds.
  // The limit falls back to 1, and only one of the two waiting items starts.
  now += 60_000
  running.get('1')!.finish()
  running.get('2')!.finish()
  await expectRunning('3')
})

/**
 * There is one size fewer than prompts, so the third item shows the fallback to an empty size.
 */
const plans = { prompts: ['1', '2', '3'], imagePlanSizes: ['1:1', '16:9'] }
const assets = [{ id: 'project' }]
// Each row holds a title, a request and the expected part of each item's input; an empty list
// means that submit throws. In the first row, the second plan's empty asset list is kept, while
// the third plan has no list and falls back to the project's assets.
test.each<[string, LocalImageRequest, Partial<LocalImageRequest>[]]>([
  [
    'each prompt with its own assets and size',
    { ...plans, projectAssets: assets, imagePlanAssets: [[{ id: 'first' }], []] },
    [
      { prompts: ['1'], imagePlanSizes: ['1:1'], planIndex: 1, projectAssets: [{ id: 'first' }] },
      { prompts: ['2'], imagePlanSizes: ['16:9'], planIndex: 2, projectAssets: [] },
      { prompts: ['3'], imagePlanSizes: [''], planIndex: 3, projectAssets: assets },
    ],
  ],
  [
    'at most the target count',
    { ...plans, targetImageCount: 2 },
    [{ planIndex: 1 }, { planIndex: 2 }],
  ],
  ['at most one item per prompt', { prompts: ['1', '2'], targetImageCount: 5 }, [{}, {}]],
  [
    'a batch as one item',
    { ...plans, regenerationMode: 'direct_batch', targetImageCount: 4 },
    [{ prompts: ['1'], targetImageCount: 4 }],
  ],
  ['nothing without prompts', { prompts: [] }, []],
  ['nothing for a negative count', { ...plans, targetImageCount: -1 }, []],
])('splits a generation into items: %s', (_, request, inputs) => {
  const filePath = join(temporaryFolder(), 'jobs.json')
  const { scheduler } = openQueue({ filePath })
  scheduler.setActor(ANNA)
  const submit = () => scheduler.submit({ ...request, projectId: 'p' })
  if (inputs.length === 0) return expect(submit).toThrow('缺少服务器提案生成的图片提示词。')
  const job = submit()
  // The inputs are read from the file because the public view of a job leaves them out.
  const { items } = JSON.parse(readFileSync(filePath, 'utf8')).jobs[0]
  expect(items).toMatchObject(inputs.map((input) => ({ input: { ...input, profileId: 'a' } })))
  // The first job is still unfinished, so an equal request gets that job back instead of a second
  // one.
  expect(submit()).toMatchObject({ id: job.id })
})

// Saved images count before the error does: two of two make a success even after a failure, and
// one of two leaves the outcome unknown. With no image found, only a DefiniteFailure counts as
// failed, because any other error leaves open whether the service did the work.
test.each([
  ['a definite failure', new DefiniteFailure('rejected'), [], 'failed'],
  ['an indefinite failure', new Error('broken'), [], 'outcome_unknown'],
  [
    'a definite failure after one of two images',
    new DefiniteFailure('rejected'),
    [savedImage(2)],
    'outcome_unknown',
  ],
  ['a failure after all images', new Error('broken'), [savedImage(2), savedImage(2)], 'succeeded'],
])('%s leaves the item %s', async (_, error, found, status) => {
  const folder = temporaryFolder()
  const { scheduler, running, expectRunning } = openQueue({
    filePath: join(folder, 'jobs.json'),
    recoverResults: () => found,
  })
  scheduler.setActor(ANNA)
  const sourceImage = 'data:image/png;base64,AAAA'
  const { id } = scheduler.submit({ prompt: 'x', sourceImageDataUrl: sourceImage }, 'revision')
  await expectRunning('x')
  running.get('x')!.fail(error)
  expect(await scheduler.wait(id)).toMatchObject({ status, items: found })
  // The message is kept even when the recovered images turn the item into a success.
  expect(scheduler.get(id).items[0]!.error).toBe(error.message)

  // Only a retryable item keeps its input image, and never in the queue file.
  const isRetried = status === 'failed'
  expect(readFileSync(join(folder, 'jobs.json'), 'utf8')).not.toContain(sourceImage)
  expect(readdirSync(join(folder, 'local-image-inputs'))).toHaveLength(isRetried ? 1 : 0)
  // Retry restarts a failed item only. Items that succeeded or whose outcome is unknown stay as
  // they are.
  expect(scheduler.resume({ jobId: id }, { retry: true }).status).toBe(
    isRetried ? 'running' : status,
  )
  if (!isRetried) return
  expect(scheduler.get(id).items[0]!.error).toBeUndefined()
  // The image reaches execute again although the queue file does not hold it.
  await vi.waitFor(() => expect(running.get('x')?.sourceImage).toBe(sourceImage))
})

test('changing a model pauses its queued items until the user resumes', async () => {
  const { scheduler, profiles, running, expectRunning } = openQueue()
  scheduler.setActor(ANNA, atMost(2))
  const { id } = scheduler.submit({ prompts: ['1', '2', '3', '4'], size: '10x10' })
  scheduler.submit({ profileId: 'b', prompts: ['b'] }, 'prompt_regeneration')
  await expectRunning('1', '2')
  // Neither field is part of the fingerprint, so nothing pauses. The user's limit of 2 still holds
  // back the third item, although the model would now allow five.
  profiles.a = { ...profiles.a!, name: 'Renamed', maxConcurrentRequests: 5 }
  scheduler.pump()
  expect(scheduler.get(id).counts).toMatchObject({ running: 2, queued: 2 })

  // The key is part of the fingerprint, so both waiting items pause, while the two running ones
  // carry on.
  profiles.a = { ...profiles.a, encryptedApiKey: 'new' }
  scheduler.pump()
  expect(scheduler.get(id).counts).toMatchObject({ running: 2, paused: 2 })
  expect(scheduler.get(id).items[3]!.error).toBe('模型配置已变化，请检查后手动继续。')
  running.get('1')!.finish()
  // Paused items do not block the line: with one of Anna's two places free, the job behind them
  // starts.
  await expectRunning('2', 'b')
  running.get('2')!.finish()
  await expectRunning('b')

  scheduler.cancel(id)
  // Two items succeeded and two were canceled, which makes the job canceled. Without retry, resume
  // leaves canceled items alone.
  expect(scheduler.resume({ jobId: id }).status).toBe('canceled')
  delete profiles.a
  const retry = { retry: true, imageSpec: { size: '20x20' } }
  expect(() => scheduler.resume({ jobId: id }, retry)).toThrow('此任务的模型配置已删除')
  expect(() => scheduler.submit({ profileId: 'a' }, 'revision')).toThrow('请先选择其他图片模型')
  // Naming another profile moves the job to it, so the deleted model no longer matters. Item 4
  // waits because 3 and b use up the user's limit of 2.
  scheduler.resume({ jobId: id, profileId: 'b' }, retry)
  await expectRunning('3', 'b')
  scheduler.setActor(BERT)
  expect(() => scheduler.get(id)).toThrow('找不到当前账号的本机任务。')
})

test('a job reports the size of its images, not that of an item which failed before', async () => {
  const { scheduler, profiles, running, expectRunning } = openQueue()
  scheduler.setActor(ANNA, atMost(1))
  const request = { prompts: ['1', '2'], size: '10x10' }
  const { id } = scheduler.submit(request)
  await expectRunning('1')
  profiles.a = { ...profiles.a!, encryptedApiKey: 'new' }
  // The end of item 1 lets the queue look at item 2, whose fingerprint no longer matches, so it
  // pauses.
  running.get('1')!.fail(new DefiniteFailure('Invalid size'))
  await vi.waitFor(() => expect(scheduler.get(id).counts).toMatchObject({ failed: 1, paused: 1 }))

  // Without retry only the paused item 2 continues, with the new size. Item 1 stays failed with
  // 10x10, and the job must not report that size.
  scheduler.resume({ jobId: id, request: { ...request, size: '20x20' } })
  await expectRunning('2')
  running.get('2')!.finish()
  await vi.waitFor(() => expect(scheduler.get(id).counts.succeeded).toBe(1))
  expect(scheduler.get(id).imageSpec?.size).toBe('20x20')
})

test('a drained queue starts nothing until dispatch resumes', async () => {
  const { scheduler, running, expectRunning } = openQueue()
  scheduler.setActor(ANNA)
  // Without a policy the user's limit is 1, so item 2 is next when item 1 ends and only the drain
  // holds it back.
  scheduler.submit({ prompts: ['1', '2'] })
  await expectRunning('1')
  const drained = scheduler.drain()
  running.get('1')!.finish()
  await drained
  // Gives an unwanted start one turn of the event loop to show up.
  await new Promise(setImmediate)
  expect(running.size).toBe(0)
  scheduler.resumeDispatch()
  await expectRunning('2')
})

test('no request is made for an item whose start could not be written', async () => {
  const filePath = join(temporaryFolder(), 'jobs.json')
  const execute = vi.fn()
  const { scheduler } = openQueue({ filePath, execute })
  scheduler.setActor(ANNA)
  // A folder at the temporary path makes writes of the queue file fail. It is created on the first
  // change, so that the submission is stored but the start is not.
  scheduler.once('changed', () => mkdirSync(`${filePath}.tmp`))
  const job = scheduler.submit({ prompts: ['1'] })
  expect(job.items[0]).toMatchObject({
    status: 'paused',
    error: expect.stringContaining('任务保存失败，请检查本机存储后重启继续：'),
  })
  // After a failed write the queue also refuses new jobs.
  expect(() => scheduler.submit({ prompts: ['2'] }, 'revision')).toThrow('请检查本机存储')
  await new Promise(setImmediate)
  expect(execute).not.toHaveBeenCalled()
})

test('settled jobs leave the queue file and are restored in order after a crash', async () => {
  const folder = temporaryFolder()
  const filePath = join(folder, 'jobs.json')
  const stored = () => JSON.parse(readFileSync(filePath, 'utf8')).jobs
  const { scheduler, running, expectRunning } = openQueue({ filePath })
  scheduler.setActor(ANNA, atMost(3))
  const jobs = ['1', '2', '3'].map((prompt) =>
    scheduler.submit({ prompts: [prompt] }, 'prompt_regeneration'),
  )
  // Model a's limit of 2 holds back the third job, although the user may run three.
  await expectRunning('1', '2')
  running.get('1')!.finish()
  running.get('2')!.fail(new DefiniteFailure('rejected'))
  await expectRunning('3')
  expect(stored()).toMatchObject([{ id: jobs[2]!.id }])
  // The retried job returns to the queue file after it was already recorded as settled. The
  // restored list must show it once, in its later state.
  scheduler.resume({ jobId: jobs[1]!.id }, { retry: true })
  await expectRunning('2', '3')

  // The crash also interrupts an append.
  appendFileSync(join(folder, 'settled-image-jobs.jsonl'), '\n{"id":"')
  // A second queue on the same file acts as the restart. It has to skip the truncated line, and
  // the two items that were running get an unknown outcome.
  const restored = openQueue({ filePath }).scheduler.list()
  expect(restored.map(({ id }) => id)).toEqual(jobs.map(({ id }) => id))
  expect(restored.map(({ status }) => status)).toEqual([
    'succeeded',
    'outcome_unknown',
    'outcome_unknown',
  ])
  // An unknown outcome counts as settled, so both jobs leave the queue file too.
  expect(stored()).toEqual([])
})

test('a job that settled while the queue file could not be written is restored as settled', async () => {
  const filePath = join(temporaryFolder(), 'jobs.json')
  const { scheduler, running, expectRunning } = openQueue({ filePath })
  scheduler.setActor(ANNA)
  const { id } = scheduler.submit({ prompts: ['1'] })
  await expectRunning('1')
  // From here on the queue file keeps showing the job as unfinished, so the restored status has to
  // come from the record of settled jobs.
  mkdirSync(`${filePath}.tmp`)
  running.get('1')!.fail(new DefiniteFailure('rejected'))
  await scheduler.wait(id)
  rmSync(`${filePath}.tmp`, { recursive: true })
  expect(openQueue({ filePath }).scheduler.get(id).status).toBe('failed')
})

test('verifying the same user again writes nothing', () => {
  const filePath = join(temporaryFolder(), 'jobs.json')
  const { scheduler } = openQueue({ filePath })
  scheduler.setActor(ANNA, atMost(2))
  // With the file gone, its return shows that something was written.
  rmSync(filePath)
  scheduler.setActor(ANNA)
  // Neither a missing limit nor an equal one is worth a write; the changed limit below is.
  scheduler.setActor(ANNA, atMost(2))
  expect(existsSync(filePath)).toBe(false)
  scheduler.setActor(ANNA, atMost(3))
  expect(existsSync(filePath)).toBe(true)
})

// The contents are cut-off JSON, jobs that are not an array, and a job whose items are not an
// array.
test.each(['{"jobs":[', '{"jobs":{"1":{}}}', '{"jobs":[{"id":"1","items":7}]}'])(
  'the queue file %s is set aside',
  (content) => {
    const folder = temporaryFolder()
    const filePath = join(folder, 'jobs.json')
    writeFileSync(filePath, content)
    const error = vi.spyOn(console, 'error').mockReturnValue()
    const { scheduler } = openQueue({ filePath })
    expect(error).toHaveBeenLastCalledWith(expect.stringContaining(filePath))
    // The queue starts empty, and the unreadable content is kept under another name instead of
    // being overwritten.
    expect(scheduler.list()).toEqual([])
    expect(readdirSync(folder)).toContainEqual(expect.stringMatching(/^jobs.json.unreadable/))
  },
)
