/*
 * Runs the workspace controller against a test host and checks what becomes of text that is sent,
 * rejected, edited or left behind. The host's control decides how a request ends: `failNext`
 * rejects it, `dropNext` loses it, and `holdNext` keeps it waiting until the returned function is
 * called. `controller.stop()` leaves the page and `open` returns to it, while a further
 * `openWorkspace()` stands for a reload that has just the stored work. Many sends are not awaited
 * at once, so that the page can change before the response.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { Control } from '../../../local-service/control/control'
import { desktopClient } from '../../api/client/desktop-client'
import { saveAgentDraft } from '../composer/drafts/agent-draft'
import { createUnsentWorkStore } from '../composer/drafts/unsent-work-store'
import { isProjectLoading, localConversation } from './selectors/project'
import { openWorkspace, startTestHost } from './testing/open-test-workspace'

const BRIEF = '做一组茶礼盒主图，标题用“山野春茶”。'
const BRIEFS = { method: 'POST', path: '/api/v2/projects/from-brief' }
const MESSAGES = { method: 'POST', path: '/api/projects/:id/messages' }

/**
 * Requests with the same key count as one submission, so the tests compare keys to tell a repeat
 * from a new brief.
 */
const idempotencyKey = ({ headers }: ReturnType<Control['requests']>[number]) =>
  headers['idempotency-key']

test('a brief from the home page reaches its directions through two rounds of questions', async () => {
  const { control } = await startTestHost()
  // The first round is answered with text, the second one is skipped.
  control.change({ questions: ['numbered', 'structured'] })
  saveAgentDraft({ brief: BRIEF, targetImageCount: 2 })
  const { operations, until, state, visited } = openWorkspace()

  const { projectId } = await until((current) => current.runtime.project)
  expect(visited).toEqual([`/agent?project_id=${projectId}`])
  expect(state()).toMatchObject({ composerText: '', imageCount: 2 })

  // The job ends on the host first. The refetch then brings the new status to the page without
  // waiting for a poll.
  control.finish(projectId)
  operations.refetchRuntime()
  await until((current) => current.runtime.project?.status === 'waiting_clarification')
  operations.editComposerText('1、用途：主图')
  // Not awaited yet, because the pending message and the waiting line exist just until the
  // response arrives.
  const sent = operations.sendComposer()
  expect(localConversation(state())).toMatchObject({
    pendingMessage: { message: { message_type: 'user_clarification' } },
    waitingMessage: { content_text: '我在结合你的补充生成方向。' },
  })
  await sent
  expect(localConversation(state()).pendingMessage).toBeUndefined()

  control.finish(projectId)
  operations.refetchRuntime()
  await until((current) => current.runtime.job?.status === 'waiting_input')
  await operations.skipClarification()
  control.finish(projectId)
  operations.refetchRuntime()
  const { promptDrafts } = await until((current) => current.runtime.project?.directions?.length)
  // One direction with the two images asked for in the draft gives two prompts.
  expect(Object.values(promptDrafts)).toHaveLength(2)

  const [answer] = control.requests({ path: '/api/v2/projects/:id/clarification/answer' })
  expect(answer?.body).toMatchObject({ answer: '1、用途：主图', content_text: '1、用途：主图' })
})

test('a rejected brief is restored, and a lost response creates only one project', async () => {
  const { control } = await startTestHost()
  const { controller, open, operations, until, state } = openWorkspace()
  await until((current) => current.designers.length)

  // The first attempt fails before a project exists, so the text has to come back to the composer.
  control.failNext({ ...BRIEFS, status: 503, message: '服务繁忙。' })
  operations.editComposerText(BRIEF)
  const rejected = operations.sendComposer()
  // Typed while the first text is pending. The rejected text must be put before it, not replace
  // it.
  operations.editComposerText('要有留白。')
  // The page is left and opened again during the request, so the rejection reaches a page that was
  // opened after the send.
  controller.stop()
  open('/agent')
  await rejected
  expect(state().composerText).toBe(`${BRIEF}\n要有留白。`)
  expect(localConversation(state()).runtimeMessages.at(-1)?.message).toMatchObject({
    message_type: 'designer_error',
    content_text: '我没有成功解析这次需求。服务繁忙。',
  })
  // A second return shows that the failed message was really removed and isn't restored as
  // pending.
  controller.stop()
  open('/agent')
  expect(localConversation(state()).pendingMessage).toBeUndefined()

  // The service handles this request, but its response is lost. The client's repeat must find the
  // project that was already created.
  control.dropNext({ ...BRIEFS, when: 'after' })
  await operations.sendComposer()
  expect(state().runtime.project?.brief_summary).toContain('留白')
  const sent = control.requests(BRIEFS)
  // One rejected request, one with a lost response and its repeat make three. They share a key
  // although the text was extended after the rejection.
  expect(sent).toHaveLength(3)
  expect(new Set(sent.map(idempotencyKey)).size).toBe(1)
  expect(state()).toMatchObject({ composerText: '', toast: undefined })
})

test('late responses affect only their own project, and each project keeps its input', async () => {
  const { control } = await startTestHost()
  const first = control.seedProject({ state: 'directions', project: { name: '茶礼' } }).project.id
  const second = control.seedProject({ state: 'directions' }).project.id
  const { controller, operations, until, state } = openWorkspace(`/agent?project_id=${first}`)
  // Resolves once the project's data is in the store, since the path changes before the runtime
  // does.
  const visit = async (id: string) => {
    controller.visit(`/agent?project_id=${id}`)
    await until((current) => current.runtime.project?.id === id)
  }
  const { runtime } = await until((current) => current.runtime.project)
  const [direction] = runtime.project!.directions!
  const [firstPlan, secondPlan] = direction!.image_plans!
  // The first edit must survive the visits to the other project. The second one is blank, and the
  // plan's own prompt is expected in its place on return.
  operations.editPlanPrompt(direction!.id, firstPlan!, 1, '标题“明前”')
  operations.editPlanPrompt(direction!.id, secondPlan!, 2, ' ')

  // Keeps the message pending while the other project is opened and edited.
  const release = control.holdNext(MESSAGES)
  operations.editComposerText('第一句')
  const sent = operations.sendComposer()
  await visit(second)
  expect(localConversation(state()).pendingMessage).toBeUndefined()
  operations.editComposerText('写到一半')
  release()
  await sent
  // The response belongs to the first project, so neither the open project nor its half-written
  // text may change.
  expect(state().runtime.project?.id).toBe(second)
  expect(state().composerText).toBe('写到一半')

  await visit(first)
  // The user's message is the last but one, because another message follows it.
  expect(state().runtime.project?.messages?.at(-2)?.content_text).toBe('第一句')
  expect(state().promptDrafts).toMatchObject({
    [`${direction!.id}:1`]: '标题“明前”',
    [`${direction!.id}:2`]: secondPlan!.image_prompt,
  })
  control.failNext({ ...MESSAGES, status: 500, message: '服务繁忙。' })
  operations.editComposerText('第二句')
  const rejected = operations.sendComposer()
  // The visit starts before the rejection is awaited, so the error arrives when the second project
  // is already open. The toast therefore names the project that got the text back.
  const visited = visit(second)
  await Promise.all([rejected, visited])
  const toast = { kind: 'error', message: '服务繁忙。内容已放回项目“茶礼”。' }
  expect(state()).toMatchObject({ composerText: '写到一半', toast })
  // The rejected text was kept with its own project and shows there again.
  await visit(first)
  expect(state().composerText).toBe('第二句')
})

test('a message that was not received stays in the composer when a job starts', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project)
  // The client repeats each request once.
  for (let request = 0; request < 2; request += 1) control.dropNext(MESSAGES)
  // Each change of the project restarts the poll.
  for (let poll = 0; poll < 3; poll += 1) {
    // Held until the test ends, so that the polls can't settle what happened to the lost message.
    onTestFinished(control.holdNext({ path: '/api/v2/projects/:id/runtime' }))
  }
  operations.editComposerText('标题大一点')
  // Both the request and its repeat are dropped, so this one send uses up the two drops above.
  await operations.sendComposer()
  await operations.generateImages()
  // Waits for the generation job itself and for the fetch to end, because the text could be lost
  // when the new runtime is applied.
  await until(({ runtime }) => runtime.job?.workflow_name === 'generation_v2' && !runtime.fetching)
  expect(state().composerText).toBe('标题大一点')
})

test('a brief that waits for the designers can be edited, reloaded and sent', async () => {
  await startTestHost()
  saveAgentDraft({ brief: BRIEF, designerId: 'mobai' })
  const first = openWorkspace()
  // Edited without waiting for the designers, while the brief is still held back.
  first.operations.editComposerText(`${BRIEF}要有留白。`)
  // Nothing has been sent by this page. The next workspace has to find the edited text in the
  // stored work.
  first.controller.stop()
  const { operations, state } = openWorkspace()
  await operations.sendComposer()
  expect(state().runtime.project?.messages?.[0]?.content_text).toBe(`${BRIEF}要有留白。`)
})

describe('a second brief from the home page', () => {
  const SECOND = '石榴礼盒'

  /** Sends the second brief while the first one is pending. */
  async function sendBoth() {
    const { control } = await startTestHost()
    const first = openWorkspace()
    const { controller, open, operations, until, unsentWork } = first
    await until((current) => current.designers.length)
    // Keeps the first brief unanswered, so that the second one meets it while it is pending.
    const release = control.holdNext(BRIEFS)
    // Tests that never call `accept` also have to let the held request go.
    onTestFinished(release)
    operations.editComposerText(BRIEF)
    const sent = operations.sendComposer()
    controller.stop()
    // The page is stopped, so the second brief is written straight to the unsent work and to the
    // agent draft, which marks it for sending on the next open.
    unsentWork.setState(({ brief }) => ({ brief: { ...brief, composerText: SECOND } }))
    saveAgentDraft({ brief: SECOND, designerId: 'mobai' })
    open('/agent')
    const briefs = () =>
      control.requests(BRIEFS).map(({ body }) => (body as { brief: string }).brief)
    // Returns once the first brief has reached the host. From here on the list starts with it, and
    // a second entry means that the second brief was sent.
    await vi.waitUntil(() => briefs().length)
    // Releases the response and returns the promise of the first send, so a test can wait until it
    // has been handled.
    function accept() {
      release()
      return sent
    }
    return { ...first, briefs, accept }
  }

  test('is sent once the first one has been accepted', async () => {
    const { accept, briefs, until } = await sendBoth()
    await accept()
    // Waits for the project of the second brief, since the send starts by itself after the first
    // one was accepted.
    await until(({ runtime }) => runtime.project?.messages?.[0]?.content_text === SECOND)
    expect(briefs()).toEqual([BRIEF, SECOND])
  })

  test('waits for a click after a change', async () => {
    const { accept, briefs, operations, state } = await sendBoth()
    // The edit ends the automatic send, so accepting the first brief must leave the list at one
    // entry.
    operations.editComposerText(`${SECOND}主图`)
    await accept()
    expect(briefs()).toEqual([BRIEF])
    await operations.sendComposer()
    expect(briefs()).toEqual([BRIEF, `${SECOND}主图`])
    expect(state().runtime.project?.messages?.[0]?.content_text).toBe(`${SECOND}主图`)
  })

  test('is not sent if it was deleted', async () => {
    const { accept, briefs, controller, open, operations, state } = await sendBoth()
    // The brief is emptied and the page reopened before the first one is accepted, so nothing is
    // left to send.
    operations.editComposerText('')
    controller.stop()
    open('/agent')
    await accept()
    expect(state().runtime.project?.messages?.[0]?.content_text).toBe(BRIEF)
    expect(briefs()).toEqual([BRIEF])
  })

  test('is not sent together with the first one after a reload', async () => {
    const { briefs } = await sendBoth()
    // The new workspace doesn't know the held request. It restores the first text as unsent and
    // joins it with the second one.
    const { controller, until, open, state } = openWorkspace()
    await until((current) => current.designers.length)
    // Opening the page once more must not start the send either.
    controller.stop()
    open('/agent')
    await until((current) => current.designers.length)
    expect(state().composerText).toBe(`${BRIEF}\n${SECOND}`)
    expect(briefs()).toEqual([BRIEF])
  })
})

describe('the page closes before a response', () => {
  const STORAGE_KEY = 'orvanta.desktop.unsent-work.user'

  /** Sends the text, and restores what the page had stored before it got the response. */
  async function sendAndClose(path: string, text: string) {
    const { operations, until } = openWorkspace(path)
    await until((current) => current.designers.length && !isProjectLoading(current))
    operations.editComposerText(text)
    const sent = operations.sendComposer()
    // Read after the send has started and before its response, so the copy still holds the text as
    // pending.
    const stored = localStorage.getItem(STORAGE_KEY)!
    await sent
    // Handling the response has changed the stored work. Writing the copy back makes it look as if
    // the page had closed earlier.
    localStorage.setItem(STORAGE_KEY, stored)
  }

  test('a message returns to the composer, unless the service has received it', async () => {
    const { control } = await startTestHost()
    const { id } = control.seedProject({ state: 'directions' }).project
    const path = `/agent?project_id=${id}`
    // The service never took this message, so the reload has to offer it again.
    control.failNext({ ...MESSAGES, status: 503 })
    await sendAndClose(path, '标题大一点')
    const { until } = openWorkspace(path)
    await until((current) => current.composerText === '标题大一点')

    // This one was received. The reload finds it in the project and must leave the composer empty.
    await sendAndClose(path, '标题小一点')
    const last = openWorkspace(path)
    await last.until((current) => current.runtime.project)
    expect(last.state().composerText).toBe('')
  })

  const CREATED = '项目已按修改前的需求创建。'
  const RESTORED = `${CREATED}修改后的内容已放回输入框。`
  // Changed text or photos are put back into the composer and the toast says so. A changed image
  // count gets the shorter toast, and an unchanged brief gets none.
  test.each([
    { change: 'text', toast: RESTORED, composerText: `${BRIEF}要有留白。` },
    { change: 'photo', toast: RESTORED, composerAssets: [{ file_name: '礼盒.png' }] },
    { change: 'image count', toast: CREATED },
    { change: 'nothing', toast: undefined },
  ])(
    'a brief sent again with another $change opens the project of the first one',
    async ({ change, toast, composerText = '', composerAssets = [] }) => {
      const { control } = await startTestHost()
      await sendAndClose('/agent', BRIEF)
      const { controller, open, operations, until, state } = openWorkspace()
      await until((current) => current.designers.length)
      expect(state().composerText).toBe(BRIEF)

      if (change === 'text') {
        // Leaving and returning after the edit shows that the link to the earlier send outlasts a
        // visit.
        operations.editComposerText(composerText)
        controller.stop()
        open('/agent')
      }
      if (change === 'photo') {
        const photo = { assetType: 'product_image', fileName: '礼盒.png', mimeType: 'image/png' }
        const { asset } = await desktopClient.assets.upload({ ...photo, base64: 'iVBORw0KGgo=' })
        // Sets the uploaded asset directly, without the composer's own upload.
        controller.store.setState({ composerAssets: [asset] })
      }
      if (change === 'image count') operations.changeImageCount(4)
      await operations.sendComposer()
      // The second send reuses the key of the first, so it opens the existing project, whose first
      // message is still the old brief.
      expect(new Set(control.requests(BRIEFS).map(idempotencyKey)).size).toBe(1)
      expect(state().runtime.project?.messages?.[0]?.content_text).toBe(BRIEF)
      expect(state()).toMatchObject({ composerText, composerAssets })
      expect(state().toast?.message).toBe(toast)
    },
  )

  test('a new brief gets its own project once the earlier one was deleted', async () => {
    await startTestHost()
    await sendAndClose('/agent', BRIEF)
    const { controller, open, operations, until, state } = openWorkspace()
    await until((current) => current.designers.length)
    // Emptying the composer and leaving the page gives up the earlier brief. The next text must
    // not open its project.
    operations.editComposerText('')
    controller.stop()
    open('/agent')
    operations.editComposerText('石榴礼盒')
    await operations.sendComposer()
    expect(state().runtime.project?.messages?.[0]?.content_text).toBe('石榴礼盒')
  })
})

test('a brief that fails on another page returns to the home page and is sent from there', async () => {
  const { control } = await startTestHost()
  saveAgentDraft({ brief: BRIEF, designerId: 'mobai', targetImageCount: 3 })
  control.failNext({ path: '/api/v2/projects/from-brief', status: 503, message: '服务繁忙。' })
  const { controller, open, until, toastsElsewhere, unsentWork } = openWorkspace()
  // The response can arrive between two polls of `until`.
  await new Promise<void>((done) => {
    // Resolves at the first store change that lists a pending request. Later calls of `done` have
    // no effect.
    controller.store.subscribe(({ requests }) => requests.length > 0 && done())
  })
  // The page is left while the brief is pending, so its failure has to show as a toast elsewhere.
  controller.stop()
  await until(({ requests }) => requests.length === 0)
  expect(toastsElsewhere).toMatchObject([{ message: '服务繁忙。内容已放回“新建项目”。' }])
  const failed = { composerText: BRIEF, designerId: 'mobai', imageCount: 3 }
  expect(unsentWork.getState().brief).toMatchObject(failed)
  // Also after a restart.
  expect(createUnsentWorkStore('user').getState().brief).toMatchObject(failed)
  // Unsent work is stored per user, so another id starts with an empty brief.
  expect(createUnsentWorkStore('someone else').getState().brief.composerText).toBe('')

  // The same brief is submitted again from the home page, and opening the workspace sends it
  // without a click.
  saveAgentDraft({ brief: BRIEF, designerId: 'mobai', targetImageCount: 3 })
  open('/agent')
  await until((current) => current.runtime.project)
  expect(unsentWork.getState().brief.composerText).toBe('')
})
