/*
 * Runs generations with a user's own model against a test host and checks what follows a failure:
 * retrying a job, switching to another model, and reporting finished images to the service.
 * `control` scripts the service by failing or dropping coming requests and records those that
 * arrive, so many tests prove their point by a request count. Most steps wait with `until`, which
 * resolves with the state once its condition holds, because jobs and reports go on after the
 * operation that started them has returned.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { desktopClient } from '../../../api/client/desktop-client'
import type { DesignDirection } from '../../../api/records/design-direction'
import type { ImageAspectRatio } from '../../../api/records/image-spec'
import { SERVER_MODEL } from '../../composer/models/model-choice'
import { isBusy } from '../selectors/activity'
import { isImageSpecEditable } from '../selectors/image-spec'
import { lacksCredits, remakesImages } from '../selectors/job'
import { localConversation } from '../selectors/project'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'

const MODEL = { path: '/v1/images/generations' }
const REPORT = { path: '/api/projects/:id/local-generation/complete' }

/** Opens a project and selects a model of the user's own. */
async function openWithOwnModel(
  imageCount: number,
  state: 'directions' | 'delivered' = 'directions',
) {
  const { control, service, runtime } = await startTestHost()
  const { id } = control.seedProject({ state, imageCount }).project
  const saveModel = (name: string) =>
    desktopClient.models.save({
      name,
      baseUrl: service.apiUrl,
      modelId: 'poster-image-1',
      enabled: true,
    })
  const own = await saveModel('本机')
  const workspace = openWorkspace(`/agent?project_id=${id}`)
  // The API base URL is needed as well as the project, because the generation request uses it to
  // build the assets of its pages.
  await workspace.until((current) => current.runtime.project && current.apiBaseUrl)
  workspace.operations.chooseModel(own.id)
  function regenerateImage() {
    // The direction is looked up on each call, so the helper works with the project as it is then.
    // Plan numbers start at 1 here, in the index and in the prompt key.
    const { id } = workspace.state().runtime.project!.directions![0] as DesignDirection
    const plan = { directionId: id, planIndex: 1, promptKey: `${id}:1`, imagePrompt: '标题“明前”' }
    return workspace.operations.regeneratePlanPrompt({ ...plan, generationMode: 'single' })
  }
  const folder = runtime.folders.userData
  return { ...workspace, control, folder, id, own, saveModel, regenerateImage }
}

test('a retry takes the saved prompt, keeps the finished images and delivers the project', async () => {
  const { control, own, operations, until, state } = await openWithOwnModel(3)
  // One of the three model requests fails, so the job ends as failed with two finished images that
  // the retry has to keep.
  control.failNext({ ...MODEL, status: 400 })
  await operations.generateImages()
  const { localJobs } = await until(({ localJobs: [job] }) => job?.status === 'failed')
  const finished = localJobs[0]!.items.flatMap(({ results }) => results.map(({ id }) => id))
  expect(finished).toHaveLength(2)

  const rejected = localJobs[0]!.items.findIndex(({ status }) => status === 'failed')
  const direction = state().runtime.project!.directions![0] as DesignDirection
  const plan = direction.image_plans![rejected]!
  // `rejected` counts from 0 and plan numbers from 1, so a failure at index 0 edits plan 1.
  operations.editPlanPrompt(direction.id, plan, rejected + 1, '标题“明前”')
  control.clearRequests()
  const retry = () => operations.runLocalJobAction({ action: 'retry', id: localJobs[0]!.id })
  // The edited prompt is not saved yet, so the retry is refused with a toast and the two finished
  // images stay.
  await retry()
  expect(state().toast?.message).toBe('请先保存提示词，再生成图片。')
  await until(({ localImages }) => localImages.length === 2)
  // Generating with the default model would make the finished images again, whereas the own model
  // can continue its job. The loop ends on the own model, which the retry below needs.
  for (const choice of [SERVER_MODEL, own.id]) {
    operations.chooseModel(choice)
    expect(remakesImages(state())).toBe(choice === SERVER_MODEL)
  }
  // Deliberately not awaited: the retry starts while the prompts are still being saved and must
  // use the new text all the same.
  void operations.savePlanPrompts(direction)
  await retry()

  await until((current) => current.runtime.project?.status === 'delivered')
  const retried = control.requests(MODEL).map(({ body }) => body as { prompt: string })
  // The array must match in length too, so exactly one image was requested again, with the saved
  // prompt.
  expect(retried).toMatchObject([{ prompt: '标题“明前”' }])
  expect(state().localImages.map(({ id }) => id)).toEqual(expect.arrayContaining(finished))
  expect(state().localImages).toHaveLength(3)
})

test.each(['the default model', 'another own model', 'a deleted model'])(
  'a job that its model rejected does not block generating with %s',
  async (model) => {
    const { control, id, own, saveModel, ...workspace } = await openWithOwnModel(1)
    const { operations, until, queryClient } = workspace
    control.failNext({ ...MODEL, status: 401 })
    await operations.generateImages()
    await until(({ localJobs: [job] }) => job?.status === 'failed')

    if (model === 'a deleted model') {
      await desktopClient.models.delete(own.id)
      // The model was deleted through the client and not through the workspace, so the queries are
      // refetched to let the workspace notice it.
      await queryClient.refetchQueries()
    } else {
      const choice = model === 'the default model' ? SERVER_MODEL : (await saveModel('另一个')).id
      operations.chooseModel(choice)
    }
    // The rejected job no longer locks the image size.
    operations.changeAspectRatio('1:1')
    await operations.generateImages()
    // Another own model delivers through the host's queue. In the other two cases the service
    // generates, also after the deletion, so the test finishes the job there.
    if (model === 'another own model') {
      await until((current) => current.runtime.project?.status === 'delivered')
    } else {
      expect(control.finish(id).project).toMatchObject({
        status: 'delivered',
        image_aspect_ratio: '1:1',
      })
    }
  },
)

test('a retry takes the size that the user picks after the model has rejected the first', async () => {
  const { control, operations, until, state } = await openWithOwnModel(1)
  control.failNext({ ...MODEL, status: 400 })
  await operations.generateImages()
  const { localJobs } = await until(({ localJobs: [job] }) => job?.status === 'failed')
  control.clearRequests()
  operations.changeAspectRatio('1:1')
  // The retry is left running to check that it locks the size at once. It also starts before the
  // new size has had time to be saved.
  const retried = operations.runLocalJobAction({ action: 'retry', id: localJobs[0]!.id })
  expect(isImageSpecEditable(state())).toBe(false)
  await retried
  await until((current) => current.runtime.project?.status === 'delivered')
  // The request must carry the square size of the new 1:1 ratio, not the size that the model
  // rejected.
  expect(control.requests(MODEL)).toMatchObject([{ body: { size: '1024x1024' } }])
  expect(state().runtime.project?.image_aspect_ratio).toBe('1:1')
})

test('a retry with the same size works while the service can save nothing', async () => {
  const { control, operations, until } = await openWithOwnModel(1)
  control.failNext({ ...MODEL, status: 400 })
  await operations.generateImages()
  const { localJobs } = await until(({ localJobs: [job] }) => job?.status === 'failed')
  // The failure waits for the next PATCH of the project. An unchanged size must not make the retry
  // depend on such a save.
  control.failNext({ method: 'PATCH', path: '/api/projects/:id', status: 500 })
  await operations.runLocalJobAction({ action: 'retry', id: localJobs[0]!.id })
  await until((current) => current.runtime.project?.status === 'delivered')
})

test('a job that the service has replaced does not block regenerating with its model', async () => {
  const { control, id, own, controller, ...workspace } = await openWithOwnModel(2)
  const { operations, until, regenerateImage } = workspace
  control.failNext({ ...MODEL, status: 400 })
  await operations.generateImages()
  await until(({ localJobs: [job] }) => job?.status === 'failed')
  // The service generates the project after the own model's job has failed, which leaves that job
  // outdated but still in the list.
  operations.chooseModel(SERVER_MODEL)
  await operations.generateImages()
  control.finish(id)
  await until((current) => current.runtime.project?.status === 'delivered')

  operations.chooseModel(own.id)
  control.clearRequests()
  operations.changeAspectRatio('1:1')
  // Leaving the page at once means that the size save has to finish for a project that is no
  // longer open. The outdated job must not lock the spec there either, so one PATCH is expected.
  controller.visit('/agent')
  const change = { method: 'PATCH', path: '/api/projects/:id' }
  await expect.poll(() => control.requests(change), { timeout: 5000 }).toHaveLength(1)
  controller.visit(`/agent?project_id=${id}`)
  await until(({ runtime }) => runtime.project?.image_aspect_ratio === '1:1')

  await regenerateImage()
  // The new image is recognised by its kind, as the project is already delivered and its status
  // would prove nothing.
  await until(({ localImages }) => localImages.some(({ kind }) => kind === 'prompt_regeneration'))
})

test('a retry with another model takes a size that is still being saved', async () => {
  const { control, saveModel, operations, until, state } = await openWithOwnModel(1)
  control.failNext({ ...MODEL, status: 401 })
  await operations.generateImages()
  const { localJobs } = await until(({ localJobs: [job] }) => job?.status === 'failed')
  operations.chooseModel((await saveModel('另一个')).id)
  // The retry follows without waiting for the save, so it has to take the new size into account by
  // itself.
  operations.changeAspectRatio('1:1')
  await operations.runLocalJobAction({ action: 'retry', id: localJobs[0]!.id })
  await until((current) => current.runtime.project?.status === 'delivered')
  expect(state().runtime.project?.image_aspect_ratio).toBe('1:1')
  // A single report shows that the images were accepted with the first one, with no rejection over
  // a size that was not saved yet.
  expect(control.requests(REPORT)).toHaveLength(1)
})

test.each([
  { failure: 'a lost connection' },
  { failure: 'an internal error', status: 500 },
  { failure: 'a rejection', status: 409 },
])('finished images are reported again after $failure', async ({ status }) => {
  const { control, operations, until } = await openWithOwnModel(1)
  // The case without a status loses the connection instead of getting an error response.
  if (status) control.failNext({ ...REPORT, status })
  else control.dropNext(REPORT)
  await operations.generateImages()
  await until(({ runtime }) => runtime.project?.status === 'delivered')
  // The first report fails and the second delivers the project, without any action by the user in
  // between.
  expect(control.requests(REPORT)).toHaveLength(2)
})

test.each([
  { failure: 'two rejections', status: 409 },
  { failure: 'a minute of internal errors', status: 500 },
])('after $failure, a report waits until the project is read again', async ({ status }) => {
  const { control, id, controller, open, operations, until, state } = await openWithOwnModel(1)
  // Three failures are queued: the first two are used up before the report counts as failed, and
  // the third meets the refetch below. The fourth report succeeds.
  for (let report = 0; report < 3; report += 1) control.failNext({ ...REPORT, status })
  await operations.generateImages()
  // The first failure has to be seen before the clock moves, so that the time counts as passed
  // since then.
  await until(({ toast }) => toast?.kind === 'error')
  if (status === 500) {
    // The original function is taken before the spy replaces it; calling `Date.now` inside the
    // mock would call the mock again. Adding 61 seconds steps past the minute without waiting for
    // it.
    const { now } = Date
    const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + 61_000)
    onTestFinished(() => clock.mockRestore())
  }
  await until(({ generationReport }) => generationReport?.failed)
  expect(control.requests(REPORT)).toHaveLength(2)
  // A report that waits must not keep the workspace busy, or the user could not go on.
  expect(isBusy(state())).toBe(false)

  // Reading the project again triggers one more report, the third, which uses up the last queued
  // failure.
  operations.refetchRuntime()
  await expect.poll(() => control.requests(REPORT)).toHaveLength(3)
  await until(({ generationReport }) => generationReport?.failed)
  controller.stop()
  // A newly opened workspace reads the project too, and its report is the fourth and successful
  // one.
  open(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project?.status === 'delivered')
  expect(control.requests(REPORT)).toHaveLength(4)
})

test('a rejected report is sent again only for the size of its images', async () => {
  const { control, operations, until, state } = await openWithOwnModel(1)
  // Both failures are spent by the first report and its repetition, after which the report rests
  // as failed.
  for (let report = 0; report < 2; report += 1) control.failNext({ ...REPORT, status: 409 })
  await operations.generateImages()
  await until(({ generationReport }) => generationReport?.failed)
  const { image_aspect_ratio } = state().runtime.project!
  // The project first moves to 1:1, which the finished images do not have, and then back to their
  // ratio. Waiting for each save makes sure that both sizes really reach the project.
  for (const ratio of ['1:1', image_aspect_ratio] as ImageAspectRatio[]) {
    operations.changeAspectRatio(ratio)
    await until(({ runtime }) => runtime.project?.image_aspect_ratio === ratio)
  }
  await until(({ runtime }) => runtime.project?.status === 'delivered')
  // Two rejected reports and one successful one make three, so the change to 1:1 sent none.
  expect(control.requests(REPORT)).toHaveLength(3)
})

test('images that were deleted before their delivery are generated again', async () => {
  const { control, folder, operations, until } = await openWithOwnModel(1)
  for (let report = 0; report < 2; report += 1) control.failNext({ ...REPORT, status: 409 })
  await operations.generateImages()
  // The images must be listed and the report given up before the files are removed; otherwise the
  // delivery could still succeed with them.
  await until(({ generationReport, localImages }) => generationReport?.failed && localImages.length)
  rmSync(join(folder, 'OrvantaAI'), { recursive: true })
  await until(({ localImages }) => localImages.length === 0)

  await operations.generateImages()
  await until((current) => current.runtime.project?.status === 'delivered')
  // One request comes from the first generation and one from the second, which shows that the
  // missing image was made again and not just reported.
  expect(control.requests(MODEL)).toHaveLength(2)
})

test('the error of a generation that did not start is removed when the next one starts', async () => {
  const { control, operations, state } = await openWithOwnModel(1)
  // Selecting the direction fails, so the generation stops with an error message before any job
  // exists that could carry it.
  control.failNext({ path: '/api/projects/:id/directions/:directionId/select', status: 503 })
  const errors = () => localConversation(state()).runtimeMessages.length
  await operations.generateImages()
  expect(errors()).toBe(1)
  await operations.generateImages()
  // Only the first selection fails. The second generation starts and must clear the message left
  // by the first.
  expect(errors()).toBe(0)
})

test('a regeneration that succeeds after the service lacked credits removes the recharge notice', async () => {
  const { control, own, operations, state, regenerateImage } = await openWithOwnModel(
    1,
    'delivered',
  )
  // The helper has selected the own model, but the lack of credits can come only from the
  // service's regeneration.
  operations.chooseModel(SERVER_MODEL)
  const path = '/api/v2/projects/:id/directions/:directionId/image-plans/:planIndex/regenerate'
  control.failNext({ path, status: 402, code: 'INSUFFICIENT_CREDITS' })
  await regenerateImage()
  expect(lacksCredits(state())).toBe(true)

  operations.chooseModel(own.id)
  await regenerateImage()
  // The notice belongs to the service, yet a success with the own model has to remove it as well.
  expect(lacksCredits(state())).toBe(false)
})

test('a retried regeneration leaves neither its error nor an unanswered request', async () => {
  const { control, operations, until, state, regenerateImage } = await openWithOwnModel(
    2,
    'delivered',
  )
  control.failNext({ ...MODEL, status: 429 })
  await regenerateImage()
  const { localJobs } = await until((current) => current.localJobs[0]?.status === 'failed')
  // The failed regeneration leaves one error in the conversation, which the successful retry has
  // to take away.
  expect(localConversation(state()).runtimeMessages).toHaveLength(1)

  const retry = () => operations.runLocalJobAction({ action: 'retry', id: localJobs[0]!.id })
  const direction = state().runtime.project!.directions![0] as DesignDirection
  // Both plans get unsaved edits, though the job regenerates plan 1 only. This separates an edit
  // that concerns the job from one that does not.
  for (const number of [1, 2]) {
    operations.editPlanPrompt(
      direction.id,
      direction.image_plans![number - 1]!,
      number,
      '标题“谷雨”',
    )
  }
  control.clearRequests()
  await retry()
  expect(state().toast?.message).toBe('请先保存提示词，再生成图片。')
  // Plan 1 returns to the text that `regenerateImage` sent, so the retry is allowed, although plan
  // 2 still has an unsaved edit.
  operations.editPlanPrompt(direction.id, direction.image_plans![0]!, 1, '标题“明前”')
  await retry()
  await until((current) => current.localImages.length === 1)
  const { regenerationMarker, runtimeMessages } = localConversation(state())
  // `toEqual` ignores undefined properties, so this demands that no marker is left, along with an
  // empty message list.
  expect({ regenerationMarker, runtimeMessages }).toEqual({ runtimeMessages: [] })
})
