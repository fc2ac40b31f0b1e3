/*
 * Checks how fetchWorkflowRuntime reads imperfect runtime data, using a stubbed desktop bridge
 * that returns a prepared project. Malformed optional parts are expected to be dropped or
 * defaulted, while an empty project id must fail the whole read.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fetchWorkflowRuntime } from './workspace-api'

afterEach(() => vi.unstubAllGlobals())

function fetchRuntimeWith(project: unknown) {
  // The job is a string instead of an object, so each tolerated case also expects it to read as
  // null.
  const data = { project, job: 'none', server_time: '2026-03-01T08:00:00' }
  const request = async () => ({ ok: true, status: 200, body: { data } })
  vi.stubGlobal('window', { orvantaDesktop: { api: { request } } })
  return fetchWorkflowRuntime('p')
}

test.each([
  ['a list field that is not an array', { messages: 'x' }, { messages: [] }],
  [
    'a null list item',
    { variants: [null, { id: 'v' }] },
    { variants: [{ id: 'v', image_url: '' }] },
  ],
  [
    'a field of the wrong type',
    { name: 7, designer: [] },
    { name: undefined, designer: undefined },
  ],
  ['an unknown status and field', { status: 'paused', tags: [1] }, { status: 'paused', tags: [1] }],
])('tolerates a project with %s', async (_, fields, project) => {
  expect(await fetchRuntimeWith({ id: 'p', ...fields })).toMatchObject({ project, job: null })
})

test('rejects a runtime without a project id', async () => {
  await expect(fetchRuntimeWith({ id: '' })).rejects.toThrow('无法读取 V2 任务状态，请重新查询')
})
