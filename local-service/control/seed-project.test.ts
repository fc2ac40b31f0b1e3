/*
 * Checks, against a running local service, that seeding puts a project into the requested state
 * and that the workflow can go on from there. The tests share one service, but each seeds a
 * project of its own. The table test compares a one-line summary of status, job and image count,
 * while the others go on to finish the job.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type LocalService, startLocalService } from '../start-local-service'
import type { ProjectSeed } from './seed-project'

let service: LocalService

beforeAll(async () => {
  // Port 0 lets the system pick free ports, so the tests can run beside a development service.
  service = await startLocalService({ apiPort: 0, webPort: 0 })
})

afterAll(() => service.close())

// In the "generating" rows the node number is one above the finished images: with 2 done, the job
// is at `generate_images:3`.
it.each<[ProjectSeed, string]>([
  [{ state: 'queued' }, 'not_started, queued at , 0 images'],
  [{ state: 'intake' }, 'not_started, running at parse_brief, 0 images'],
  [{ state: 'designer_choice' }, 'not_started, waiting_input at designer_selection, 0 images'],
  [
    { state: 'questions', questions: ['numbered', 'structured'] },
    'waiting_clarification, waiting_input at ask_clarification, 0 images',
  ],
  [{ state: 'directions' }, 'waiting_direction, succeeded at direction_generate_llm, 0 images'],
  [
    { state: 'generating', finishedImages: 2 },
    'generating, running at generate_images:3, 2 images',
  ],
  [{ state: 'delivered', imageCount: 7 }, 'delivered, succeeded at deliver, 7 images'],
  [{ state: 'delivered_locally' }, 'delivered, succeeded at direction_generate_llm, 0 images'],
  [{ state: 'revising' }, 'delivered, running at revise:1, 4 images'],
  [{ state: 'regenerating' }, 'delivered, running at generate_images:1, 4 images'],
  [
    { state: 'generating', finishedImages: 1, ending: 'insufficient_credits' },
    'failed, failed at generate_images:2, 1 images',
  ],
  [
    { state: 'revising', ending: 'outcome_unknown' },
    'delivered, outcome_unknown at revise:1, 4 images',
  ],
])('puts a project into the state %o', (seed, expected) => {
  const { project, job } = service.control.seedProject(seed)
  const place = `${job?.status} at ${job?.current_node}`
  expect(`${project.status}, ${place}, ${project.variants.length} images`).toBe(expected)
})

it('adds the revision feedback together with the new version', () => {
  const { project } = service.control.seedProject({ state: 'revising' })
  const isRemark = ({ message_type: type }: { message_type: string }) => type === 'user_revision'
  expect(project.messages.some(isRemark)).toBe(false)

  // `project` is a clone from before this call, so finishing the job doesn't change what it is
  // compared with below.
  const revised = service.control.finish(project.id).project
  expect(revised.messages.some(isRemark)).toBe(true)
  expect(revised.variants.at(-1)).toMatchObject({
    source_variant_id: project.variants[0]!.id,
    version_index: 2,
    settlement_status: 'settled',
  })
})

it('generates only the missing images after a retry', async () => {
  const { control, apiUrl } = service
  const { project, job } = control.seedProject({
    state: 'generating',
    finishedImages: 3,
    ending: 'failed',
  })
  // Joins the first cookie's name and value into a `Cookie` header, because the retry goes over
  // HTTP and needs a session.
  const cookie = Object.entries(control.createSession())[0]!.join('=')
  const retry = { method: 'POST', headers: { cookie } }
  expect((await fetch(`${apiUrl}/api/v2/jobs/${job?.id}/retry`, retry)).status).toBe(200)

  const { status, variants } = control.finish(project.id).project
  expect([status, variants.length]).toEqual(['delivered', 4])
  // An unchanged first id shows that the finished images were kept rather than generated again.
  expect(variants[0]?.id).toBe(project.variants[0]?.id)
})
