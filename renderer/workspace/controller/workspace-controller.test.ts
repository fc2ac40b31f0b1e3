import { expect, test } from 'vitest'
import type { Control } from '../../../local-service/control/control'
import { saveAgentDraft } from '../composer/drafts/agent-draft'
import { createUnsentWorkStore } from '../composer/drafts/unsent-work-store'
import { localConversation } from './selectors/project'
import { openWorkspace, startTestHost } from './testing/open-test-workspace'

const BRIEF = '做一组茶礼盒主图，标题用“山野春茶”。'
const MESSAGES = { method: 'POST', path: '/api/projects/:id/messages' }

const idempotencyKey = ({ headers }: ReturnType<Control['requests']>[number]) =>
  headers['idempotency-key']

test('a brief from the home page reaches its directions through two rounds of questions', async () => {
  const { control } = await startTestHost()
  control.change({ questions: ['numbered', 'structured'] })
  saveAgentDraft({ brief: BRIEF, targetImageCount: 2 })
  const { operations, until, state, visited } = openWorkspace()

  const { projectId } = await until((current) => current.runtime.project)
  expect(visited).toEqual([`/agent?project_id=${projectId}`])
  expect(state()).toMatchObject({ composerText: '', imageCount: 2 })

  control.finish(projectId)
  operations.refetchRuntime()
  await until((current) => current.runtime.project?.status === 'waiting_clarification')
  operations.editComposerText('1、用途：主图')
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
  expect(Object.values(promptDrafts)).toHaveLength(2)

  const [answer] = control.requests({ path: '/api/v2/projects/:id/clarification/answer' })
  expect(answer?.body).toMatchObject({ answer: '1、用途：主图', content_text: '1、用途：主图' })
})

test('a rejected brief is restored, and a lost response creates only one project', async () => {
  const { control } = await startTestHost()
  const { operations, until, state } = openWorkspace()
  await until((current) => current.designers.length)
  const briefs = { method: 'POST', path: '/api/v2/projects/from-brief' }

  control.failNext({ ...briefs, status: 503, message: '服务繁忙。' })
  operations.editComposerText(BRIEF)
  const rejected = operations.sendComposer()
  operations.editComposerText('要有留白。')
  await rejected
  expect(state().composerText).toBe(`${BRIEF}\n要有留白。`)
  expect(localConversation(state()).runtimeMessages.at(-1)?.message).toMatchObject({
    message_type: 'designer_error',
    content_text: '我没有成功解析这次需求。服务繁忙。',
  })

  control.dropNext({ ...briefs, when: 'after' })
  await operations.sendComposer()
  expect(state().runtime.project?.brief_summary).toContain('留白')
  const sent = control.requests(briefs)
  expect(sent).toHaveLength(3)
  expect(new Set(sent.map(idempotencyKey)).size).toBe(1)
})

test('late responses affect only their own project, and each project keeps its input', async () => {
  const { control } = await startTestHost()
  const first = control.seedProject({ state: 'directions', project: { name: '茶礼' } }).project.id
  const second = control.seedProject({ state: 'directions' }).project.id
  const { controller, operations, until, state } = openWorkspace(`/agent?project_id=${first}`)
  const visit = async (id: string) => {
    controller.visit(`/agent?project_id=${id}`)
    await until((current) => current.runtime.project?.id === id)
  }
  const { runtime } = await until((current) => current.runtime.project)
  const [direction] = runtime.project!.directions!
  operations.editPlanPrompt(direction!.id, direction!.image_plans![0]!, 1, '标题“明前”')

  const release = control.holdNext(MESSAGES)
  operations.editComposerText('第一句')
  const sent = operations.sendComposer()
  await visit(second)
  expect(localConversation(state()).pendingMessage).toBeUndefined()
  operations.editComposerText('写到一半')
  release()
  await sent
  expect(state().runtime.project?.id).toBe(second)
  expect(state().composerText).toBe('写到一半')

  await visit(first)
  expect(state().runtime.project?.messages?.at(-2)?.content_text).toBe('第一句')
  expect(state().promptDrafts[`${direction!.id}:1`]).toBe('标题“明前”')
  control.failNext({ ...MESSAGES, status: 500, message: '服务繁忙。' })
  operations.editComposerText('第二句')
  const rejected = operations.sendComposer()
  const visited = visit(second)
  await Promise.all([rejected, visited])
  const toast = { kind: 'error', message: '服务繁忙。内容已放回项目“茶礼”。' }
  expect(state()).toMatchObject({ composerText: '写到一半', toast })
  await visit(first)
  expect(state().composerText).toBe('第二句')
})

test('a brief that fails on another page returns to the home page and is sent from there', async () => {
  const { control } = await startTestHost()
  saveAgentDraft({ brief: BRIEF, designerId: 'mobai', targetImageCount: 3 })
  control.failNext({ path: '/api/v2/projects/from-brief', status: 503, message: '服务繁忙。' })
  const { controller, open, until, toastsElsewhere, unsentWork } = openWorkspace()
  await until(({ requests }) => requests.length)
  controller.stop()
  await until(({ requests }) => requests.length === 0)
  expect(toastsElsewhere).toMatchObject([{ message: '服务繁忙。内容已放回“新建项目”。' }])
  const failed = { composerText: BRIEF, designerId: 'mobai', imageCount: 3 }
  expect(unsentWork.getState().brief).toMatchObject(failed)
  // Also after a restart.
  expect(createUnsentWorkStore('user').getState().brief).toMatchObject(failed)
  expect(createUnsentWorkStore('someone else').getState().brief.composerText).toBe('')

  saveAgentDraft({ brief: BRIEF, designerId: 'mobai', targetImageCount: 3 })
  open('/agent')
  await until((current) => current.runtime.project)
  expect(unsentWork.getState().brief.composerText).toBe('')
})
