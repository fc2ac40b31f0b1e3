/*
 * Tests image generation from the operation call to the delivered images, on a test host whose
 * service is steered through `control`. A typical case seeds a project, opens a workspace on it,
 * waits for the runtime, calls operations and then ends the job by hand. The workspace has to
 * refetch or wait before it sees such a change, which is why many checks follow an `until`. The
 * cases cover the order of the requests, retried and replaced jobs, own models, lost responses and
 * several windows on one project.
 */
import { expect, test } from 'vitest'
import type { Control } from '../../../../local-service/control/control'
import type { JobEnding } from '../../../../local-service/workflow/end-job'
import { desktopClient } from '../../../api/client/desktop-client'
import type { DesignDirection } from '../../../api/records/design-direction'
import { patchPlanPrompts } from '../../../api/workspace-api'
import { SERVER_MODEL } from '../../composer/models/model-choice'
import { isImageSpecEditable } from '../selectors/image-spec'
import { isGenerationUncertain, jobErrorText, lacksCredits, remakesImages } from '../selectors/job'
import { isLocalBusy } from '../selectors/local-images'
import { localConversation } from '../selectors/project'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'

const WRITES = ['POST', 'PATCH']

/**
 * Leaves out reads, so that fetches in the background can't disturb the expected sequence.
 */
const writes = (control: Control) =>
  control.requests().filter(({ method }) => WRITES.includes(method))

/**
 * Stores an enabled model of the user's own. The tests pass the address of the test service as
 * `baseUrl`, so its image requests end up there and can be made to fail.
 */
const saveModel = (baseUrl: string) =>
  desktopClient.models.save({
    name: '本机',
    baseUrl,
    modelId: 'poster-image-1',
    apiKey: 'key',
    enabled: true,
  })

test('generating needs saved prompts, then selects the direction, saves the spec and starts the job', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions', imageCount: 2 }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  const { runtime } = await until((current) => current.runtime.project)
  const direction = runtime.project?.directions?.[0] as DesignDirection
  const sha = () => state().runtime.project?.generation_manifest?.sha256

  operations.editPlanPrompt(direction.id, direction.image_plans![0]!, 1, '标题“明前”')
  // The call isn't awaited, because the unsaved prompt stops it before its first request, and the
  // toast is there when the next line runs.
  operations.generateImages()
  expect(state().toast?.message).toBe('请先保存提示词，再生成图片。')

  // The user's own size change must not make the prompt edit conflict.
  operations.changeAspectRatio('1:1')
  const before = sha()
  // A new hash shows that the size change has reached the service. The prompt edit was begun under
  // the old hash, which is the situation that must not end in a conflict.
  await until(() => sha() !== before)
  await operations.savePlanPrompts(direction)
  expect(state().toast).toEqual({ kind: 'success', message: '提示词已保存。' })

  // Forgets the writes made so far, so that the list below holds only those of `generateImages`.
  control.clearRequests()
  await operations.generateImages()
  expect(writes(control).map(({ method, path }) => `${method} ${path}`)).toEqual([
    `POST /api/projects/${id}/directions/${direction.id}/select`,
    `PATCH /api/projects/${id}`,
    `POST /api/v2/projects/${id}/generate`,
  ])
  const generate = writes(control)[2]
  // The key is made from the project id and the manifest hash, so generating an unchanged manifest
  // again repeats the key. The retry tests below build on that.
  expect(generate?.headers['idempotency-key']).toBe(`desktop-final-${id}-${sha()}`)
  expect(generate?.body).toMatchObject({ expected_manifest_sha256: sha(), image_width: 1024 })

  // `finish` changes only the service. Without the refetch, the workspace would have no prompt to
  // load the two variants.
  control.finish(id)
  operations.refetchRuntime()
  await until((current) => current.runtime.project?.variants?.length === 2)
  expect(localConversation(state()).pendingMessage).toBeUndefined()
})

test('generating again retries the stopped job, unless the prompts changed', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const { operations, until } = openWorkspace(`/agent?project_id=${id}`)
  const { runtime } = await until((current) => current.runtime.project)
  const direction = runtime.project?.directions?.[0] as DesignDirection
  // Ends the job and waits until the workspace shows the new status. Otherwise the next
  // `generateImages` could still act on the job as it was before it stopped.
  const endJob = async (ending: JobEnding) => {
    const { job } = control.endJob(id, ending)
    operations.refetchRuntime()
    await until((current) => current.runtime.job?.status === job?.status)
    return job?.id
  }
  await operations.generateImages()
  const first = await endJob('canceled')
  await operations.generateImages()
  // Nothing has changed between the two calls, so the stopped job is retried and keeps its id.
  expect(await endJob('canceled')).toBe(first)

  // A saved prompt edit changes the manifest, so the canceled job no longer matches and a new one
  // has to start.
  operations.editPlanPrompt(direction.id, direction.image_plans![0]!, 1, '标题“明前”')
  await operations.savePlanPrompts(direction)
  await operations.generateImages()
  // Moves the job on by three steps, so that it fails partway and not right at the start.
  for (let steps = 0; steps < 3; steps += 1) control.step(id)
  const second = await endJob('failed')
  expect(second).not.toBe(first)

  // A size change after a failure travels with the retry request and isn't saved to the project
  // first. The job therefore keeps the id in `second` and still delivers all four images in 1:1.
  operations.changeAspectRatio('1:1')
  await operations.generateImages()
  expect(control.finish(id)).toMatchObject({
    job: { id: second, status: 'succeeded' },
    project: { image_aspect_ratio: '1:1', variants: { length: 4 } },
  })
})

// The first two values are endings of a job that did start. With 'rejected', the generate request
// itself is refused with status 402, so there is no job to end.
test.each(['failed', 'insufficient_credits', 'rejected'] as const)(
  "after a generation of the service that ends with '%s', an own model's delivery leaves nothing to retry or pay",
  async (ending) => {
    const { control, service } = await startTestHost()
    const { id } = control.seedProject({ state: 'directions', imageCount: 1 }).project
    const own = await saveModel(service.apiUrl)
    const { operations, until } = openWorkspace(`/agent?project_id=${id}`)
    await until((current) => current.runtime.project && current.apiBaseUrl)
    const isRejected = ending === 'rejected'
    const rejection = { path: '/api/v2/projects/:id/generate', code: 'INSUFFICIENT_CREDITS' }
    if (isRejected) control.failNext({ ...rejection, status: 402 })
    await operations.generateImages()
    if (!isRejected) control.endJob(id, ending)
    operations.refetchRuntime()
    // Waits until the failure is visible, so that the empty result at the end proves that the
    // delivery has cleared it.
    await until((current) => jobErrorText(current) || lacksCredits(current))

    operations.chooseModel(own.id)
    await operations.generateImages()
    const delivered = await until((current) => current.runtime.project?.status === 'delivered')
    expect([jobErrorText(delivered), lacksCredits(delivered)]).toEqual(['', false])
  },
)

test.each(['outcome_unknown', 'failed_permanently'] as const)(
  "a generation that ended with '%s' is replaced after a warning, whatever images it made",
  async (ending) => {
    const { control } = await startTestHost()
    const { id } = control.seedProject({ state: 'directions', imageCount: 2 }).project
    const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
    await until((current) => current.runtime.project)
    // `Set.add` returns the set, so its size below is the number of different jobs so far. A round
    // that reused an old job would leave the size too small.
    const jobIds = new Set<string | undefined>()
    for (const jobs of [1, 2, 3]) {
      // In the first round nothing has run yet, so neither warning applies. From the second round
      // on, the images would be made anew, and the outcome is uncertain only after
      // 'outcome_unknown'.
      expect([remakesImages(state()), isGenerationUncertain(state())]).toEqual([
        jobs > 1,
        jobs > 1 && ending === 'outcome_unknown',
      ])
      await operations.generateImages()
      expect(state().runtime.job?.status).toBe('queued')
      expect(jobIds.add(state().runtime.job?.id).size).toBe(jobs)
      // One image was finished.
      for (let steps = 0; steps < 2; steps += 1) control.step(id)
      // The job stops with one image done. The next round must still start a new job instead of
      // continuing this one.
      control.endJob(id, ending)
      operations.refetchRuntime()
      await until(({ runtime }) => runtime.project?.status === 'failed')
      expect(isImageSpecEditable(state())).toBe(true)
    }
  },
)

test('a change back to an earlier size starts a new job', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project)
  const jobIds: (string | undefined)[] = []
  // The first three rounds each change the size, and the third returns to that of the first. The
  // fourth sets the same ratio again and changes nothing.
  for (const ratio of ['1:1', '3:4', '1:1', '1:1'] as const) {
    operations.changeAspectRatio(ratio)
    await operations.generateImages()
    jobIds.push(state().runtime.job?.id)
    control.endJob(id, 'canceled')
    operations.refetchRuntime()
    await until(({ runtime }) => runtime.job?.status === 'canceled')
  }
  // Four rounds make three jobs: the return to 1:1 doesn't bring back the first job, while the
  // unchanged fourth round retries the third one.
  expect(new Set(jobIds).size).toBe(3)
  expect(jobIds[3]).toBe(jobIds[2])
})

test('a job that a message has started is shown', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const [open, other] = [1, 2].map(() => openWorkspace(`/agent?project_id=${id}`))
  for (const { until } of [open!, other!]) await until(({ runtime }) => runtime.project)
  const message = { path: '/api/projects/:id/messages' }
  // Holds the first window's message back, so that the second window can start the job while the
  // message is still under way.
  const release = control.holdNext(message)
  open!.operations.editComposerText('再试一次')
  const sent = open!.operations.sendComposer()
  // The message must have reached the host before the other window generates, or the order of the
  // two requests would be left to chance.
  await expect.poll(() => control.requests(message)).toHaveLength(1)
  await other!.operations.generateImages()
  release()
  await sent
  // This window never called `generateImages` itself, so it can know of the queued job only from
  // the service.
  await open!.until(({ runtime }) => runtime.job?.status === 'queued')
})

test('prompts edited against an outdated manifest are rejected once and the draft is kept', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  const { runtime } = await until((current) => current.runtime.project)
  const manifest = runtime.project?.generation_manifest
  const direction = runtime.project?.directions?.[0] as DesignDirection
  operations.editPlanPrompt(direction.id, direction.image_plans![0]!, 1, '标题“明前”')
  // This edit goes straight to the API and concerns another prompt than the draft. The workspace
  // isn't told, so the manifest it holds is now outdated.
  const elsewhere = [{ index: 2, image_prompt: '标题“谷雨”' }]
  await patchPlanPrompts(id, direction.id, elsewhere, manifest?.sha256)

  // The save is refused, but the workspace then holds the current manifest. The user's draft for
  // prompt 1 survives, and prompt 2 shows the text saved elsewhere.
  await operations.savePlanPrompts(direction)
  expect(state().toast?.kind).toBe('error')
  expect(state().runtime.project?.generation_manifest?.sha256).not.toBe(manifest?.sha256)
  expect(state().promptDrafts).toMatchObject({
    [`${direction.id}:1`]: '标题“明前”',
    [`${direction.id}:2`]: '标题“谷雨”',
  })
  // The same draft goes through now, since it is sent against the manifest that the refusal
  // brought in.
  await operations.savePlanPrompts(direction)
  expect(state().toast?.kind).toBe('success')
})

test('a local generation is reported to the service once, with all its images', async () => {
  const { control, service } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const profile = await saveModel(service.apiUrl)
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project && current.apiBaseUrl)
  operations.chooseModel(profile.id)
  // The promise is kept and awaited later, so that the busy phase in between can be observed.
  const generated = operations.generateImages()
  await until(isLocalBusy)
  await generated
  await until((current) => current.runtime.project?.status === 'delivered')

  expect(state().localImages).toHaveLength(4)
  const reports = control.requests({ path: '/api/projects/:id/local-generation/complete' })
  // One report covers all four images. A report for each image would make this list longer.
  expect(reports.map(({ body }) => body)).toEqual([
    {
      local_image_count: 4,
      expected_manifest_sha256: state().runtime.project?.generation_manifest?.sha256,
      profile_name: '本机',
      model_id: 'poster-image-1',
    },
  ])
})

test('a local job with an unknown outcome blocks neither a retry nor the server model', async () => {
  const { control, service } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions', imageCount: 2 }).project
  const profile = await saveModel(service.apiUrl)
  const { operations, until, state, queryClient } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project && current.apiBaseUrl)
  operations.chooseModel(profile.id)
  for (const tries of [1, 2]) {
    // Drops the connection to the model during the generation, which leaves the local job without
    // a known outcome.
    control.dropNext({ path: '/v1/images/generations' })
    await operations.generateImages()
    // The first try is found at index 0 and the second at index 1, so trying again adds a new
    // local job.
    await until(({ localJobs }) => localJobs[tries - 1]?.status === 'outcome_unknown')
  }
  // Loads everything afresh, so that the count below isn't taken from outdated data.
  await queryClient.refetchQueries()
  expect(state().localImages).toHaveLength(2)
  operations.chooseModel(SERVER_MODEL)
  // Neither the two uncertain jobs nor their local images may count as a reason to turn the server
  // model away.
  await operations.generateImages()
  expect(control.finish(id).project.status).toBe('delivered')
})

test('a failed regeneration marks its waiting row as failed', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'delivered' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  const { runtime } = await until((current) => current.runtime.project)
  const direction = runtime.project?.directions?.[0] as DesignDirection
  // Regenerates a single image of the plan. The prompt key joins the direction id and the plan
  // index, in the same form as the keys of the prompt drafts.
  await operations.regeneratePlanPrompt({
    directionId: direction.id,
    planIndex: 1,
    promptKey: `${direction.id}:1`,
    imagePrompt: '标题“明前”',
    generationMode: 'single',
  })
  // The marker has to be pending first, so that the later 'failed' can only come from the end of
  // the job.
  expect(localConversation(state()).regenerationMarker?.status).toBe('pending')
  control.endJob(id, 'failed')
  operations.refetchRuntime()
  await until((current) => localConversation(current).regenerationMarker?.status === 'failed')
})

const GENERATE = { path: '/api/v2/projects/:id/generate' }

test('generateImages does nothing while an earlier call is pending', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const { operations, until } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project)

  // The second call begins before the first has finished and must return without a request of its
  // own.
  await Promise.all([operations.generateImages(), operations.generateImages()])
  expect(control.requests(GENERATE)).toHaveLength(1)
})

test('the error of a lost response closes when the job turns out to run', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project)
  const errors = () => localConversation(state()).runtimeMessages
  // Two responses are dropped, because the client retries once by itself.
  for (let count = 0; count < 2; count += 1) control.dropNext({ ...GENERATE, when: 'after' })

  // The service handles the request, but both responses get lost. The call therefore ends with an
  // error message although a job exists.
  await operations.generateImages()
  expect(errors()).toHaveLength(1)
  // No refetch is requested here. The workspace has to find the running job by itself, and the
  // message must go once it does.
  await until((current) => current.runtime.job?.status === 'queued')
  expect(errors()).toEqual([])
})

test('generating what another window already generates shows the running job', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const windows = [1, 2].map(() => openWorkspace(`/agent?project_id=${id}`))
  for (const { until } of windows) await until((current) => current.runtime.project)

  // The windows take turns, and the second isn't told that the first has started a job. It must
  // end up showing that job without posting a second generate request.
  for (const { operations } of windows) await operations.generateImages()
  await windows[1]!.until((current) => current.runtime.job?.status === 'queued')
  expect(control.requests(GENERATE)).toHaveLength(1)
})

test('no job is started for a project that the user left while it was being prepared', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const otherId = control.seedProject({ state: 'directions' }).project.id
  const { controller, operations, until } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project)

  // Not awaited, so that the user can leave while the direction is still being saved.
  const generating = operations.generateImages()
  controller.visit(`/agent?project_id=${otherId}`)
  await generating
  // The preparation may finish, but the open project is a different one by then, so the generate
  // request is never sent.
  expect(control.requests(GENERATE)).toEqual([])
})
