import { InfiniteQueryObserver, QueryClient } from '@tanstack/react-query'
import { expect, onTestFinished, test } from 'vitest'
import { startTestHost } from '../../workspace/controller/testing/open-test-workspace'
import { listedProjects, PROJECT_LIST_KEY, projectListQuery } from './project-list'

test('a refetch requests only changed pages and keeps the projects of all loaded ones', async () => {
  const { control } = await startTestHost()
  const seedProjects = (length: number, hoursAgo: number) =>
    Array.from({ length }, (_, index) => {
      const seed = { state: 'queued' as const, hoursAgo: hoursAgo + index }
      return control.seedProject(seed).project.id
    })
  const ids = seedProjects(25, 1)
  const client = new QueryClient()
  const list = new InfiniteQueryObserver(client, projectListQuery)
  onTestFinished(list.subscribe(() => {}))
  await list.refetch()
  for (let page = 2; page <= 3; page += 1) await list.fetchNextPage()

  control.clearRequests()
  const changed = control.step(ids[15]!).project
  await client.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
  expect(control.requests({ path: '/api/projects' })).toHaveLength(1)
  const listed = () => listedProjects(list.getCurrentResult().data)
  const remaining = ids.toSpliced(15, 1)
  expect(listed().map(({ id }) => id)).toEqual([changed.id, ...remaining])
  expect(listed()[0]?.updated_at).toBe(changed.updated_at)

  // On another device, the project is archived and more than a page of new ones are created.
  const archived = { id: changed.id, is_archived: true }
  control.seedProject({ state: 'queued', hoursAgo: -1, project: archived })
  const added = seedProjects(12, -20)
  await client.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
  expect(listed().map(({ id }) => id)).toEqual([...added, ...remaining])

  // One of the deleted projects was on the first page, the other on the last.
  const deleted = [added[3]!, remaining[20]!]
  for (const id of deleted) control.deleteProject(id)
  for (let refetch = 0; refetch < 2; refetch += 1) {
    await client.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
    expect(listed().map(({ id }) => id)).toEqual(
      [...added, ...remaining].filter((id) => !deleted.includes(id)),
    )
  }
})
