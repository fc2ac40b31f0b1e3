/*
 * Runs the project list query against a test host while projects are added, changed, archived and
 * deleted between page loads. It checks that `listedProjects` hides the duplicates caused by
 * shifting pages, and that invalidating the key reloads the loaded pages.
 */
import { InfiniteQueryObserver, QueryClient } from '@tanstack/react-query'
import { expect, onTestFinished, test } from 'vitest'
import { startTestHost } from '../../workspace/controller/testing/open-test-workspace'
import { listedProjects, PROJECT_LIST_KEY, projectListQuery } from './project-list'

test('the loaded pages list each project once and show all changes after a refetch', async () => {
  const { control } = await startTestHost()
  const seedProjects = (length: number, hoursAgo: number) =>
    Array.from({ length }, (_, index) => {
      const seed = { state: 'queued' as const, hoursAgo: hoursAgo + index }
      return control.seedProject(seed).project.id
    })
  // Newest first: the ages run from 2 to 26 hours.
  const ids = seedProjects(25, 2)
  const client = new QueryClient()
  const list = new InfiniteQueryObserver(client, projectListQuery)
  // Invalidation refetches only queries that are in use, so the observer stays subscribed until
  // the test ends.
  onTestFinished(list.subscribe(() => {}))
  const listed = () => listedProjects(list.getCurrentResult().data).map(({ id }) => id)
  await list.refetch()
  // A new project pushes the last one of the first page to the second.
  const [created] = seedProjects(1, 1)
  // Page 2 now starts with `ids[9]`, which page 1 already holds. The new project stays unseen,
  // because page 1 is not loaded again.
  for (let page = 2; page <= 3; page += 1) await list.fetchNextPage()
  expect(listed()).toEqual(ids)

  const [archived, changed, deleted] = [ids[2]!, ids[15]!, ids[20]!]
  for (const id of [archived, deleted]) control.deleteProject(id)
  control.seedProject({ state: 'queued', project: { id: archived, is_archived: true } })
  control.step(changed)
  await client.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
  const unchanged = ids.filter((id) => ![archived, changed, deleted].includes(id))
  const remaining = [changed, created, ...unchanged]
  expect(listed()).toEqual(remaining)

  // The projects that are pushed out of the loaded pages are on the next one.
  const all = [...seedProjects(12, -20), ...remaining]
  await client.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
  // Three pages hold 30 projects, one of them the hidden archived one, which leaves 29.
  expect(listed()).toEqual(all.slice(0, 29))
  await list.fetchNextPage()
  expect(listed()).toEqual(all)
})
