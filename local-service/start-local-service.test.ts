/*
 * Drives the service from outside, over HTTP, against a data folder that outlives a single
 * instance. Each test begins with an empty folder, a service on free ports and a signed-in cookie,
 * held in shared variables that the helpers read at call time. A restarted service or a replaced
 * cookie therefore takes effect on the next call. The control object finishes workflow steps and
 * injects faults, so the tests need no timers.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { connectControl } from './control/connect-control'
import type { Runtime } from './projects/present-project'
import { type LocalService, startLocalService } from './start-local-service'

let folder: string
let service: LocalService
let cookie: string

// Port 0 keeps instances from clashing. The session comes back as name and value pairs, which are
// joined into one header of the form "a=1; b=2".
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'orvanta-service-'))
  service = await startLocalService({ folder, apiPort: 0, webPort: 0 })
  cookie = Object.entries(service.control.createSession())
    .map((pair) => pair.join('='))
    .join('; ')
})

afterEach(async () => {
  await service.close()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * Closing has to come first, because it writes the records that the next instance opens. The new
 * instance may get another port and has its own control object, so anything destructured from the
 * old service is out of date. The cookie is kept, so the session must survive in the folder as
 * well.
 */
async function restart() {
  await service.close()
  service = await startLocalService({ folder, apiPort: 0, webPort: 0 })
}

/**
 * Returns the data field and turns an error into an exception such as "409 MANIFEST_CHANGED",
 * which the tests match as a substring. An empty key adds no header, since spreading an empty
 * string adds nothing. An undefined body sends none, while {} is sent as JSON.
 */
async function call<Data>(method: string, path: string, body?: unknown, key = ''): Promise<Data> {
  const response = await fetch(service.apiUrl + path, {
    method,
    headers: { cookie, ...(key && { 'Idempotency-Key': key }) },
    body: body === undefined ? undefined : JSON.stringify(body),
  })
  const { data, error } = (await response.json()) as { data: Data; error?: { code: string } }
  if (error) throw new Error(`${response.status} ${error.code}`)
  return data
}

const BRIEF = {
  designer_id: 'qinghe',
  brief: '做一组茶礼盒主图，标题用“山野春茶”。',
  target_image_count: 2,
  image_resolution_tier: '1K',
  image_aspect_ratio: '1:1',
  image_width: 64,
  image_height: 64,
  asset_ids: [],
}

it('takes a brief to delivery, surviving a restart on the way', async () => {
  const { control } = service
  // These settings make the workflow stop twice, first for a designer and then for a
  // clarification. Each finish call below runs up to the next stop, so the answers have to be
  // given in this order.
  control.change({ routing: 'recommend', questions: ['numbered'] })
  const { project } = await call<Runtime>('POST', '/api/v2/projects/from-brief', BRIEF, 'brief-1')
  const path = `/api/v2/projects/${project.id}`
  expect(control.finish(project.id).job).toMatchObject({ wait_reason: 'designer_selection' })
  await call('POST', `${path}/designer-selection`, { designer_id: 'suxiaoman' }, 'designer-1')
  expect(control.finish(project.id).project.status).toBe('waiting_clarification')
  const answer = { answer: '用途：主图', asset_ids: ['attachment'] }
  await call('POST', `${path}/clarification/answer`, answer, 'answer-1')
  const { directions, messages } = control.finish(project.id).project
  // Matching against a one-element array also checks the length: the attachment must be on exactly
  // one message.
  const attached = messages.filter(({ asset_ids }) => asset_ids.includes('attachment'))
  expect(attached).toMatchObject([{ message_type: 'user_clarification' }])
  const direction = directions[0]!

  await call('POST', `/api/projects/${project.id}/directions/${direction.id}/select`, {})
  const planPath = `/api/projects/${project.id}/directions/${direction.id}/image-plans`
  // Read before the plan is edited, so this hash no longer matches once the PATCH has gone
  // through.
  const stale = (await call<Runtime>('GET', `${path}/runtime`)).project.generation_manifest!
  const edited = await call<Pick<Runtime, 'project'>>('PATCH', planPath, {
    image_prompts: [{ index: 1, image_prompt: '标题“明前”' }],
    expected_manifest_sha256: stale.sha256,
  })
  // The hash is part of the key, so the refused attempt and the later valid one count as two
  // separate requests.
  const generate = (sha256: string) =>
    call('POST', `${path}/generate`, { expected_manifest_sha256: sha256 }, `final-${sha256}`)
  await expect(generate(stale.sha256)).rejects.toThrow('409 MANIFEST_CHANGED')

  await restart()
  // The hash was issued before the restart, so accepting it shows that the edited plan was
  // reloaded from the folder.
  await generate(edited.project.generation_manifest!.sha256)
  const delivered = service.control.finish(project.id).project
  expect(delivered).toMatchObject({ status: 'delivered', designer: { name: '苏小满' } })
  expect(delivered.variants).toHaveLength(2)
  const image = await fetch(service.apiUrl + delivered.variants[0]!.image_url, {
    headers: { cookie },
  })
  // A PNG stores its width as a big-endian integer at byte 16, after the 8-byte signature and the
  // 8-byte header of the first chunk. It must equal the image_width of the brief.
  expect(Buffer.from(await image.arrayBuffer()).readUInt32BE(16)).toBe(64)

  const source = { kind: 'variant', id: delivered.variants[0]!.id }
  expect(await call('POST', '/api/v2/layer-documents', { source }, 'layer-1')).toMatchObject({
    document: { project_id: project.id, source_name: '封面主视觉' },
  })
})

it('runs an idempotency key once, even if the first response is lost', async () => {
  const submit = () => call<Runtime>('POST', '/api/v2/projects/from-brief', BRIEF, 'brief-1')
  const path = '/api/v2/projects/from-brief'
  // The two faults differ in what the caller sees: the first is a readable 503 response, the
  // second a lost connection, which fetch reports as "fetch failed". Neither may stop the same key
  // from working afterwards.
  service.control.failNext({ path, status: 503, code: 'BUSY' })
  await expect(submit()).rejects.toThrow('503 BUSY')
  service.control.dropNext({ path, when: 'after' })
  await expect(submit()).rejects.toThrow('fetch failed')

  // Two simultaneous calls and one after the restart must all name the same job. The total of 1
  // then rules out a second project made by any of the attempts.
  const [first, second] = await Promise.all([submit(), submit()])
  await restart()
  expect([second.job?.id, (await submit()).job?.id]).toEqual([first.job?.id, first.job?.id])
  expect(await call('GET', '/api/projects')).toMatchObject({ total: 1 })
})

it('exposes the request log to another process but not to web pages', async () => {
  const control = connectControl(service.apiUrl)
  // Replaces the shared cookie, so the PATCH is refused, yet the log must still hold its headers
  // and body.
  cookie = 'orvanta_session=guessed'
  await expect(call('PATCH', '/api/projects/1', { name: '春茶' })).rejects.toThrow('401')
  expect(await control.requests({ path: '/api/projects/:id' })).toMatchObject([
    { method: 'PATCH', headers: { cookie }, body: { name: '春茶' } },
  ])
  // The Origin header is what sets this request apart from the one made through connectControl.
  const page = await fetch(`${service.apiUrl}/__control/createSession`, {
    method: 'POST',
    headers: { Origin: 'http://elsewhere.example' },
  })
  expect(page.status).toBe(403)
})
