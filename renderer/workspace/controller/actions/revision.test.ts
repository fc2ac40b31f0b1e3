/*
 * Exercises revisions from the composer to the finished job, with a test host standing in for the
 * service. A typical test seeds a delivered project, opens a workspace on its URL, begins a
 * revision of an image and sends it, then reads the store to see where the draft went. The host's
 * `control` fails, drops or holds chosen requests, which puts a failure or a page change at an
 * exact step. Throughout, a sent draft has to leave the composer at once, come back if the
 * revision fails, and disappear again once the revision turns out to have arrived.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { desktopClient } from '../../../api/client/desktop-client'
import type { AnnotationSubmission } from '../../annotations/image-annotation'
import { SERVER_MODEL } from '../../composer/models/model-choice'
import { hasNewerLocalVersion, lacksCredits } from '../selectors/job'
import { localConversation } from '../selectors/project'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'

/**
 * Compared by value in the expectations, so a restored arrow has to come back with its text and
 * coordinates unchanged.
 */
const ARROW = {
  id: '1',
  tool: 'arrow',
  x: 0.2,
  y: 0.2,
  endX: 0.5,
  endY: 0.5,
  text: '调亮',
} as const
const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * Points the model at the test service itself, so `control` can fail, drop or hold its
 * `/v1/images/...` calls too. The id of the saved profile is what `chooseModel` takes.
 */
function saveOwnModel(baseUrl: string) {
  const model = { name: '本机', baseUrl, modelId: 'poster-image-1', apiKey: 'key' }
  return desktopClient.models.save({ ...model, enabled: true })
}

/**
 * `sourceId` has to be the id of the image under revision, because `sendRevision` silently ignores
 * any other. The arrow is in the draft, which is restored on failure, and in the snapshot, whose
 * annotations go into the request's text.
 */
function submissionFor(sourceId: string): AnnotationSubmission {
  const image_rect = { x: 0, y: 0, width: 1, height: 1 }
  return {
    sourceId,
    draft: { feedback: '标题大一点', annotations: [ARROW] },
    annotationSnapshot: { data_url: PIXEL, width: 1, height: 1, image_rect, annotations: [ARROW] },
  }
}

test.each([
  { model: 'server', failure: { path: '/api/v2/variants/:id/revise', status: 500 } },
  {
    model: 'server',
    failure: { path: '/api/v2/variants/:id/revise', status: 402, code: 'INSUFFICIENT_CREDITS' },
  },
  {
    model: 'local',
    failure: { path: '/v1/images/edits', status: 400, message: 'Rejected by our safety system.' },
    advice: '请调整描述或素材后重试',
  },
  {
    model: 'server',
    failure: { path: '/api/v2/variants/:id/revise', status: 503 },
    isElsewhere: true,
  },
])('a revision that fails with $failure restores the draft', async (example) => {
  // A local failure has its own advice because `explainRevisionError` replaces the request's error
  // with a summary of the model's. The other cases expect the general advice to try again later.
  const { model, failure, isElsewhere, advice = '请稍后重试' } = example
  const { control, service } = await startTestHost()
  const { id } = control.seedProject({ state: 'delivered', imageCount: 1 }).project
  const localProfile = await saveOwnModel(service.apiUrl)
  const path = `/agent?project_id=${id}`
  const { controller, open, operations, until, state, toastsElsewhere } = openWorkspace(path)
  // `apiBaseUrl` is awaited as well as the project, because revising a variant with a local model
  // resolves the image's URL against it.
  const { runtime } = await until((current) => current.apiBaseUrl && current.runtime.project)
  operations.chooseModel(model === 'local' ? localProfile.id : model)
  const variant = runtime.project!.variants![0]!
  operations.beginVariantRevision(variant)
  expect(state().composerAssets).toMatchObject([{ id: `revision:variant:${variant.id}` }])

  control.failNext(failure)
  // Left unawaited so that the next expectation sees the store while the request is still under
  // way: `sendRevision` empties the composer before its first await.
  const rejected = operations.sendComposer(submissionFor(variant.id))
  expect(state()).toMatchObject({
    revision: undefined,
    annotations: [],
    composerText: '',
    toast: undefined,
  })
  // Stopping here, before the request settles, makes the failure arrive with no page showing the
  // project. It then has to surface as one toast elsewhere, and the draft has to be there when the
  // project is opened again.
  if (isElsewhere) controller.stop()
  await rejected
  if (isElsewhere) {
    expect(toastsElsewhere).toHaveLength(1)
    open(path)
    await until((current) => current.runtime.project)
  }
  expect(state()).toMatchObject({
    revision: { kind: 'variant', image: { id: variant.id } },
    annotations: [ARROW],
    composerText: '标题大一点',
    composerAssets: [{ id: `revision:variant:${variant.id}` }],
  })
  expect(localConversation(state()).revisionError).toContain(advice)
  // A lack of credits is reported through `lacksCredits` and adds no message to the conversation,
  // whereas each of the other failures adds one.
  const isOutOfCredits = failure.code === 'INSUFFICIENT_CREDITS'
  expect(lacksCredits(state())).toBe(isOutOfCredits)
  expect(localConversation(state()).runtimeMessages).toHaveLength(isOutOfCredits ? 0 : 1)

  // `failNext` affected one request, so the same submission goes through now. Its result shows up
  // in a different place for each model: a local image for the own model, a job in the runtime for
  // the server.
  await operations.sendComposer(submissionFor(variant.id))
  if (model === 'local') {
    const { localImages } = await until((current) => current.localImages.length)
    expect(localImages[0]).toMatchObject({
      kind: 'revision',
      displayPrompt: '按图中批注修改。标题大一点',
    })
  } else {
    expect(state().runtime.job?.workflow_name).toBe('revision_v2')
  }
  // The second sending has to take away the draft and also the error message that the first one
  // left.
  expect(state().revision).toBeUndefined()
  expect(localConversation(state()).runtimeMessages).toEqual([])
})

test.each(['the open page', 'a reloaded page', 'a page opened again', 'a page that sent it again'])(
  'if only the response to a revision was lost, %s does not offer it again',
  async (page) => {
    const { control } = await startTestHost()
    const { id } = control.seedProject({ state: 'delivered', imageCount: 1 }).project
    const path = `/agent?project_id=${id}`
    const first = openWorkspace(path)
    const { runtime } = await first.until((current) => current.runtime.project)
    const variant = runtime.project!.variants![0]!
    first.operations.beginVariantRevision(variant)
    // The client repeats each request once.
    for (let request = 0; request < 2; request += 1) {
      // The revision reaches the service but its answer is lost, for the first request and for the
      // repeat. Dropping the runtime reads as well keeps the page from learning at once that the
      // revision has arrived.
      control.dropNext({ path: '/api/v2/variants/:id/revise', when: 'after' })
      control.dropNext({ path: '/api/v2/projects/:id/runtime' })
    }
    const sent = first.operations.sendComposer(submissionFor(variant.id))
    // Typed after sending, so it belongs to no request yet. It has to survive both the restored
    // draft and its later removal.
    first.operations.editComposerText('再亮一点')
    if (page === 'a page opened again') first.controller.visit('/agent')
    await sent
    first.controller.visit(path)
    // The restored remark comes first and the newer text follows on its own line.
    const restored = { revision: { image: variant }, composerText: '标题大一点\n再亮一点' }
    expect(first.state()).toMatchObject(restored)
    if (page === 'a page that sent it again') {
      // Sends the joined text that the composer holds at this moment, not the remark of the first
      // sending.
      const draft = { feedback: restored.composerText, annotations: [ARROW] }
      await first.operations.sendComposer({ ...submissionFor(variant.id), draft })
    }

    const isReloaded = page === 'a reloaded page'
    if (isReloaded) first.controller.stop()
    const { until, state } = isReloaded ? openWorkspace(path) : first
    // The revision's job in the runtime is the proof that the request arrived. From then on the
    // sent remark and arrows must be gone, while '再亮一点', typed later, stays.
    await until((current) => current.runtime.job?.workflow_name === 'revision_v2')
    expect(state()).toMatchObject({
      revision: undefined,
      annotations: [],
      composerText: '再亮一点',
    })
    // The error shown for the lost response has to go too, since the revision did not fail after
    // all.
    const conversation = { revisionError: '', runtimeMessages: [] }
    expect(localConversation(state())).toMatchObject(conversation)
  },
)

test.each(['a revision', 'an edited revision', 'a message'])(
  'after a reload during the upload of %s, the page notices that it arrives',
  async (input) => {
    const { control, runtime: host } = await startTestHost()
    const { id } = control.seedProject({ state: 'delivered', imageCount: 1 }).project
    const path = `/agent?project_id=${id}`
    const closed = openWorkspace(path)
    const { runtime } = await closed.until((current) => current.runtime.project)
    const variant = runtime.project!.variants![0]!
    let finishUpload = () => {}
    const upload = new Promise<void>((resolve) => {
      finishUpload = resolve
    })
    const call = host.call.bind(host)
    vi.spyOn(host, 'call').mockImplementation(async (channel, args) => {
      // Holds back requests whose arguments contain "POST" and lets reads pass, so the reloaded
      // page can load its project while the upload is still waiting.
      if (JSON.stringify(args).includes('"POST"')) await upload
      return call(channel, args)
    })
    if (input === 'a message') closed.operations.editComposerText('标题大一点')
    else closed.operations.beginVariantRevision(variant)
    // A message is sent without a submission, because `sendComposer` drops a submission when no
    // revision is open.
    const submission = input === 'a message' ? undefined : submissionFor(variant.id)
    void closed.operations.sendComposer(submission)
    closed.controller.stop()

    const { operations, until, state } = openWorkspace(path)
    // The new page cannot know yet whether the input will arrive, so it offers the text again.
    await until(({ composerText }) => composerText === '标题大一点')
    const isEdited = input === 'an edited revision'
    // Edited text is no longer what was sent, so the arrival of the original must neither clear it
    // nor close the revision.
    if (isEdited) operations.editComposerText('标题小一点')
    finishUpload()
    // A revision shows its arrival as a job, a plain message as an entry among the project's
    // messages.
    await until(
      ({ runtime: { project, job } }) =>
        job?.workflow_name === 'revision_v2' ||
        project?.messages?.some((message) => message.content_text === '标题大一点'),
    )
    expect(state().composerText).toBe(isEdited ? '标题小一点' : '')
    expect(state().revision !== undefined).toBe(isEdited)
  },
)

describe('a revision by an own model', () => {
  const OWN_MODEL = { path: '/v1/images/edits' }

  // Returns with the revision of `variant` already begun, so a test can send straight away. The
  // second image, `other`, lets tests switch to a different revision.
  async function openWithOwnModel() {
    const { control, service } = await startTestHost()
    const { id } = control.seedProject({ state: 'delivered', imageCount: 2 }).project
    const own = await saveOwnModel(service.apiUrl)
    const path = `/agent?project_id=${id}`
    const workspace = openWorkspace(path)
    const { operations } = workspace
    const { runtime } = await workspace.until((state) => state.apiBaseUrl && state.runtime.project)
    operations.chooseModel(own.id)
    const [variant, other] = runtime.project!.variants!
    operations.beginVariantRevision(variant!)
    return { ...workspace, control, path, variant: variant!, other: other! }
  }

  // The held request decides how far the revision gets. During the image download `reviseLocal`
  // has not been called, so no job exists and the draft must return. At `/api/me` the job is
  // already with the host and runs on without the page.
  test.each([
    { closesDuring: '/api/variants/:id/image', outcome: 'is not submitted' },
    { closesDuring: '/api/me', outcome: 'succeeds' },
    { closesDuring: '/api/me', outcome: 'fails' },
  ])('that $outcome after the page has closed', async ({ closesDuring, outcome }) => {
    const { control, path, variant, operations } = await openWithOwnModel()
    if (outcome === 'fails') control.failNext({ ...OWN_MODEL, status: 400 })
    // Loading the page may have made the same requests. Without clearing them, the wait below
    // could end before the revision's own request is held.
    control.clearRequests()
    const held = { path: closesDuring }
    const release = control.holdNext(held)
    // Also releases the request when the test fails early or, as in the case that is not
    // submitted, never releases it itself.
    onTestFinished(release)
    void operations.sendComposer(submissionFor(variant.id))
    await vi.waitUntil(() => control.requests(held).length, { timeout: 20_000 })

    const { controller, until, state, unsentWork } = openWorkspace(path)
    // Collects each text the new composer goes through, so that a draft which appears briefly and
    // vanishes is noticed. On success the set may contain nothing but the empty string.
    const texts = new Set<string>()
    controller.store.subscribe(({ composerText }) => texts.add(composerText))
    await until(({ runtime }) => runtime.project)
    if (outcome !== 'is not submitted') release()
    if (outcome === 'succeeds') {
      await until(({ localJobs: [job] }) => job?.status === 'succeeded')
      expect(unsentWork.getState().pending).toEqual({})
      expect([...texts]).toEqual([''])
    } else {
      const restored = { composerText: '标题大一点', revision: { image: variant } }
      await until(({ composerText }) => composerText)
      expect(state()).toMatchObject({ ...restored, annotations: [ARROW] })
    }
  })

  test('that fails after the page has closed leaves newer arrows in place', async () => {
    const { control, path, variant, other, operations } = await openWithOwnModel()
    control.failNext({ ...OWN_MODEL, status: 400 })
    control.clearRequests()
    const identity = { path: '/api/me' }
    const release = control.holdNext(identity)
    onTestFinished(release)
    void operations.sendComposer(submissionFor(variant.id))
    await vi.waitUntil(() => control.requests(identity).length, { timeout: 20_000 })

    const next = openWorkspace(path)
    await next.until(({ runtime }) => runtime.project)
    // The new page is busy with another image when the old revision fails. The failed draft must
    // not replace these arrows; it has to wait with its own image until that is chosen again.
    next.operations.beginVariantRevision(other)
    const annotations = [{ ...ARROW, id: 'newer' }]
    next.operations.editRevision({ feedback: '', annotations })
    release()
    await next.until(({ localJobs: [job] }) => job?.status === 'failed')
    expect(next.state()).toMatchObject({ revision: { image: other }, annotations })
    next.operations.beginVariantRevision(variant)
    expect(next.state()).toMatchObject({ composerText: '标题大一点', annotations: [ARROW] })
  })

  test('that repeats one of the service counts as newer than its failed job', async () => {
    const { control, variant, operations, until, state } = await openWithOwnModel()
    const own = state().modelChoice
    operations.chooseModel(SERVER_MODEL)
    await operations.sendComposer(submissionFor(variant.id))
    control.endJob(state().projectId, 'insufficient_credits')
    await until(lacksCredits)
    // Checked before the local revision exists, so that the later result can be put down to that
    // revision alone.
    expect(hasNewerLocalVersion(state())).toBe(false)

    operations.chooseModel(own)
    // The service accepted the first revision, which took it out of the composer, so it has to be
    // begun again.
    operations.beginVariantRevision(variant)
    await operations.sendComposer(submissionFor(variant.id))
    await until(hasNewerLocalVersion)
  })

  test('that succeeds after the service lacked credits removes the recharge notice', async () => {
    const { control, variant, operations, state } = await openWithOwnModel()
    const own = state().modelChoice
    operations.chooseModel(SERVER_MODEL)
    const rejection = { status: 402, code: 'INSUFFICIENT_CREDITS' }
    control.failNext({ path: '/api/v2/variants/:id/revise', ...rejection })
    await operations.sendComposer(submissionFor(variant.id))
    expect(lacksCredits(state())).toBe(true)

    operations.chooseModel(own)
    // Needs no new `beginVariantRevision`, because the rejected request put the revision back. The
    // notice goes once the local revision succeeds, not when it starts.
    await operations.sendComposer(submissionFor(variant.id))
    expect(lacksCredits(state())).toBe(false)
  })

  test("with an unknown outcome shows the model's error and warns about a second call", async () => {
    const { control, variant, operations, state } = await openWithOwnModel()
    // The model's service handles the call but its answer is lost, so the job cannot tell whether
    // an image was made. That puts the warning in front of the usual summary.
    control.dropNext({ ...OWN_MODEL, when: 'after' })
    await operations.sendComposer(submissionFor(variant.id))
    expect(localConversation(state()).revisionError).toBe(
      '请先确认模型服务端的结果，避免重复调用。任务暂时未能完成，请稍后重试。',
    )
  })

  test('that the user cancels returns to the composer without an error', async () => {
    const { control, variant, operations, until, state } = await openWithOwnModel()
    // With one image request allowed at a time and a held generation occupying it, the revision
    // stays queued for as long as the test needs to cancel it.
    control.change({ capabilities: { max_concurrent_image_requests: 1 } })
    onTestFinished(control.holdNext({ path: '/v1/images/generations' }))
    // Belongs to another project, so the queued job found in the open project is the revision.
    const running = { projectId: 'other', profileId: state().modelChoice, prompts: ['海报'] }
    await desktopClient.images.submitJob(running, 'generation')
    const sent = operations.sendComposer(submissionFor(variant.id))
    const { localJobs } = await until(({ localJobs: [job] }) => job?.status === 'queued')
    await operations.runLocalJobAction({ action: 'cancel', id: localJobs[0]!.id })
    // Cancelling ends the request as a failure, which `sendComposer` handles itself. Only after
    // this await have the draft and the cleared error settled.
    await sent
    expect(state()).toMatchObject({ composerText: '标题大一点', annotations: [ARROW] })
    expect(localConversation(state())).toMatchObject({ revisionError: '', runtimeMessages: [] })
  })

  test.each(['waits', 'is closed', 'is sent again', 'gives way to another image', 'is edited'])(
    'that fails and %s in the composer while it is retried',
    async (draft) => {
      const { control, variant, other, ...workspace } = await openWithOwnModel()
      const { operations, until, state } = workspace
      control.failNext({ ...OWN_MODEL, status: 400 })
      await operations.sendComposer(submissionFor(variant.id))
      const { localJobs } = await until(({ localJobs: [job] }) => job?.status === 'failed')

      if (draft === 'is closed') operations.closeRevision()
      if (draft === 'is sent again') {
        control.failNext({ ...OWN_MODEL, status: 400 })
        await operations.sendComposer(submissionFor(variant.id))
      }
      if (draft === 'gives way to another image') operations.beginVariantRevision(other)
      if (draft === 'is edited') operations.editComposerText('标题小一点')
      // The id was read before the draft changed, so the first job is retried even where a second
      // sending has failed since.
      await operations.runLocalJobAction({ action: 'retry', id: localJobs[0]!.id })
      await until(({ localJobs: [job] }) => job?.status === 'succeeded')

      // Choosing the image again brings back any draft still kept for it. The successful retry has
      // to remove the draft in whichever place it was, unless its text was edited meanwhile.
      operations.beginVariantRevision(variant)
      const isEdited = draft === 'is edited'
      expect(state()).toMatchObject({
        composerText: isEdited ? '标题小一点' : '',
        annotations: isEdited ? [ARROW] : [],
      })
    },
  )
})

test('unsent remarks and arrows stay with their image', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'delivered', imageCount: 2 }).project
  const { controller, operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  const { runtime } = await until((current) => current.runtime.project)
  const [first, second] = runtime.project!.variants!

  // Typed with no image chosen, so it becomes the remark for the image that is chosen next.
  operations.editComposerText('整体亮一些')
  operations.beginVariantRevision(first!)
  expect(state().composerText).toBe('整体亮一些')
  operations.editRevision({ feedback: '标题大一点', annotations: [ARROW] })
  // Switching stores the first image's remark and arrows under its id and starts the second with
  // an empty draft.
  operations.beginVariantRevision(second!)
  const revision = { image: { id: second!.id } }
  expect(state()).toMatchObject({ revision, composerText: '', annotations: [] })
  operations.beginVariantRevision(first!)
  expect(state()).toMatchObject({ composerText: '标题大一点', annotations: [ARROW] })

  // Looking at the conversation discards nothing.
  operations.closeRevision()
  // The remark stays visible in the composer, whereas the arrows have no place without their image
  // and wait for it to be chosen again.
  expect(state()).toMatchObject({ composerText: '标题大一点', annotations: [] })
  operations.beginVariantRevision(first!)
  expect(state()).toMatchObject({ composerText: '标题大一点', annotations: [ARROW] })

  const other = control.seedProject({ state: 'delivered', imageCount: 1 }).project.id
  controller.visit(`/agent?project_id=${other}`)
  expect(state()).toMatchObject({ revision: undefined, composerText: '', annotations: [] })
  // Going back has to reopen the revision itself, not just its text.
  controller.visit(`/agent?project_id=${id}`)
  expect(state()).toMatchObject({
    revision: { image: { id: first!.id } },
    composerText: '标题大一点',
    annotations: [ARROW],
  })
})

test('a revision is not sent before its project has loaded', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'delivered', imageCount: 1 }).project
  const path = `/agent?project_id=${id}`
  const { controller, operations, until } = openWorkspace(path)
  const { runtime } = await until((current) => current.runtime.project)
  operations.beginVariantRevision(runtime.project!.variants![0]!)
  operations.editComposerText('标题大一点')
  controller.stop()
  const reloaded = openWorkspace(path)
  // Sent right after opening, with no wait for the project. The text has to stay in the composer
  // rather than go out as a message or a brief.
  await reloaded.operations.sendComposer()
  expect(reloaded.state().composerText).toBe('标题大一点')
})

// With a limit of 2, one used round still allows another (1 < 2), while two used rounds refuse it
// (2 >= 2).
test.each([
  { used: 1, error: undefined },
  { used: 2, error: '已达到最大修改轮数（2轮），请新建委托继续。' },
])('enforces a limit of two revisions after $used', async ({ used, error }) => {
  const { control } = await startTestHost()
  const project = { max_revision_rounds: 2, revision_count: used }
  const { id } = control.seedProject({ state: 'delivered', imageCount: 1, project }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  const { runtime } = await until((current) => current.runtime.project)

  operations.beginVariantRevision(runtime.project!.variants![0]!)
  expect(state().revision === undefined).toBe(error !== undefined)
  // Where the revision is allowed, the expected text is undefined, which means that the
  // conversation has no message.
  expect(localConversation(state()).runtimeMessages[0]?.message.content_text).toBe(error)
})
