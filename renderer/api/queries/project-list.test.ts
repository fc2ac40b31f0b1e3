import { InfiniteQueryObserver, QueryClient } from '@tanstack/react-query'
import { expect, onTestFinished, test } from 'vitest'
import { startTestHost } from '../../workspace/controller/testing/open-test-workspace'
import { listedProjects, PROJECT_LIST_KEY, projectListQuery } from './project-list'

test('a refetch requests one page and keeps the projects of all loaded pages', async () => {
  const { control } = await startTestHost()
  const ids = Array.from({ length: 25 }, (_, index) => {
    const seed = { state: 'queued' as const, hoursAgo: index + 1 }
    return control.seedProject(seed).project.id
  })
  const client = new QueryClient()
  const list = new InfiniteQueryObserver(client, projectListQuery)
  onTestFinished(list.subscribe(() => {}))
  await list.refetch()
  for (let page = 2; page <= 3; page += 1) await list.fetchNextPage()

  control.clearRequests()
  const changed = control.step(ids[15]!).project
  await client.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
  expect(control.requests({ path: '/api/projects' })).toHaveLength(1)
  const listed = listedProjects(list.getCurrentResult().data)
  expect(listed.map(({ id }) => id)).toEqual([changed.id, ...ids.toSpliced(15, 1)])
  expect(listed[0]?.updated_at).toBe(changed.updated_at)

  // Stands in for archiving the project on another device.
  const archived = { id: changed.id, is_archived: true }
  control.seedProject({ state: 'queued', hoursAgo: -1, project: archived })
  await client.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
  const remaining = listedProjects(list.getCurrentResult().data)
  expect(remaining.map(({ id }) => id)).toEqual(ids.toSpliced(15, 1))
})
