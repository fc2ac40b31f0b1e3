/*
 * Tests what a designer choice sends to the server and what it leaves in the workspace state. Each
 * test starts a host, seeds a project in `designer_choice`, opens the workspace on it and waits
 * for the routing evaluation before acting. The checks then compare the requests the host
 * recorded, the resulting state, or both. Errors come from the host's `failNext` and `dropNext`,
 * or from a mocked `apiRequest` where the order of events matters.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { desktopClient } from '../../../api/client/desktop-client'
import { localConversation } from '../selectors/project'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'

const SELECTION = { path: '/api/v2/projects/:id/designer-selection' }

test.each([
  {
    routing: 'recommend' as const,
    choose: 'recommendation',
    sent: { designer_id: 'suxiaoman', use_designer_default_image_spec: true },
    spec: { image_resolution_tier: '1K', image_aspect_ratio: '4:5' },
  },
  {
    // "current" means the project's designer, not the page's default one.
    routing: 'recommend' as const,
    choose: 'current',
    sent: { designer_id: 'mobai', use_designer_default_image_spec: true },
  },
  {
    routing: 'eligible' as const,
    choose: 'direct',
    sent: { designer_id: 'mobai', direct_generation_token: 'direct-generation-92' },
  },
  {
    routing: 'routing_unavailable' as const,
    choose: 'direct',
    sent: { designer_id: 'mobai', manual_direct_generation: true },
  },
])('$routing: the user chooses $choose', async ({ routing, choose, sent, spec }) => {
  const { control } = await startTestHost()
  // The seeded designer differs from the recommended one, so the body shows which of the two was
  // sent.
  const seed = { state: 'designer_choice' as const, routing, designerId: 'mobai' }
  const { id } = control.seedProject(seed).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  const waiting = await until(
    (current) => current.designers[0] && localConversation(current).routing.evaluation,
  )
  // Taken from the earlier snapshot, because a successful choice removes the evaluation from the
  // state.
  const { evaluation } = localConversation(waiting).routing

  // Stays undefined for "current" and "direct", which makes `chooseDesigner` fall back to the
  // project's designer, "mobai".
  const recommendation = choose === 'recommendation' ? evaluation?.recommendations?.[0] : undefined
  await operations.chooseDesigner(recommendation, choose === 'direct' ? 'direct' : 'proposal')
  const [request] = control.requests(SELECTION)
  expect(request?.body).toMatchObject(sent)
  expect(localConversation(state()).routing.evaluation).toBeUndefined()
  expect(state().runtime.job?.status).not.toBe('waiting_input')
  // Only the recommendation case lists a spec: taking that designer also brings 1K and 4:5 into
  // the composer.
  if (spec) expect(state().imageSpec).toMatchObject(spec)
})

test('routing notes accumulate, and a rejected selection can be retried', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'designer_choice' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => localConversation(current).routing.evaluation)

  // Three reruns but two requests: the blank note sends nothing, and the third note is joined to
  // the first with a newline.
  for (const preference of ['擅长插画', '  ', '不使用人物']) {
    operations.editRoutingExtra(preference)
    await operations.rerunDesignerRouting()
  }
  const evaluations = control.requests({ path: '/api/designer-routing/evaluate' })
  expect(evaluations.map(({ body }) => body)).toMatchObject([
    { routing_notes: '擅长插画', brief: state().runtime.project?.brief_summary },
    { routing_notes: '擅长插画\n不使用人物' },
  ])

  control.failNext({ ...SELECTION, status: 500 })
  await operations.chooseDesigner()
  expect(state().toast?.kind).toBe('error')
  // The empty object matches any evaluation, so this checks that one is still there to choose
  // from.
  expect(localConversation(state()).routing).toMatchObject({ pending: false, evaluation: {} })
})

test('a rejected token leaves the other ways to continue', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'designer_choice', routing: 'eligible' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => localConversation(current).routing.evaluation)
  const token = () => localConversation(state()).routing.evaluation?.direct_generation_token
  // The order matters. The token must outlive the 500, which the second pass checks before it
  // fails with 409; after the 409 the token is gone.
  for (const status of [500, 409]) {
    expect(token()).toBeDefined()
    control.failNext({ ...SELECTION, status })
    await operations.chooseDesigner(undefined, 'direct')
  }
  expect(token()).toBeUndefined()
  await operations.chooseDesigner(undefined, 'direct')
  // With no token left, the same "direct" choice is sent as a manual one.
  expect(control.requests(SELECTION).at(-1)?.body).toMatchObject({ manual_direct_generation: true })
})

test('a selection whose response was lost is neither offered again nor shown as failed', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'designer_choice' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => localConversation(current).routing.evaluation)
  // Two responses are dropped, because the client retries once by itself.
  for (let count = 0; count < 2; count += 1) control.dropNext({ ...SELECTION, when: 'after' })
  // The host has carried out the selection although no response arrives, so the outcome can only
  // be learned from the project's later state.
  await operations.chooseDesigner()
  await until((current) => current.runtime.job?.status === 'running')
  await until((current) => !localConversation(current).routing.evaluation)
  expect(state().toast).toBeUndefined()
  expect(localConversation(state()).pendingMessage).toBeUndefined()
})

test('a lost response shows no error once a poll has shown the selection', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'designer_choice' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => localConversation(current).routing.evaluation)
  // Keeps the real function, so that the mock can still deliver the selection to the host.
  const send = desktopClient.apiRequest
  const request = vi.spyOn(desktopClient, 'apiRequest')
  // Runs even when the test fails, since the client object is shared with the other tests.
  onTestFinished(() => request.mockRestore())
  // Replaces one call only; later calls go through to the real function.
  request.mockImplementationOnce(async (selection) => {
    await send(selection)
    operations.refetchRuntime()
    // Holds the error back until the state shows the running job. Throwing earlier would test an
    // unknown outcome instead of one already known to have succeeded.
    await until(({ runtime }) => runtime.job?.status === 'running')
    throw new Error('fetch failed')
  })
  await operations.chooseDesigner()
  expect(state().toast).toBeUndefined()
  expect(localConversation(state()).pendingMessage).toBeUndefined()
})
