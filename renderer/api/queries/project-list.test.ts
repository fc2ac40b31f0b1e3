import { expect, test } from 'vitest'
import type { Project } from '../records/project'
import { uniqueProjects } from './project-list'

test('a project that moved to another page between two fetches is listed once', () => {
  const page = (...ids: string[]) => {
    const items = ids.map((id) => ({ id }) as Project)
    return { items, page: 1, page_size: 2, total: 3, total_pages: 2 }
  }
  const pages = { pages: [page('a', 'b'), page('b', 'c')], pageParams: [1, 2] }
  expect(uniqueProjects(pages).map(({ id }) => id)).toEqual(['a', 'b', 'c'])
})
