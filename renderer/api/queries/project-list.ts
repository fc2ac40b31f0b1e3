/*
 * Loads the project list page by page as an infinite query. `fetchProjectPage` fills the gaps in a
 * reply so that `getNextPageParam` has numbers to compare, and `listedProjects` flattens the
 * loaded pages for display. `patchProjectInPages` edits the cached pages without a request.
 */
import { type InfiniteData, infiniteQueryOptions, useInfiniteQuery } from '@tanstack/react-query'
import * as v from 'valibot'
import { listOf, maybeNumber } from '../../../contract/tolerant-schema'
import { apiGet } from '../client/api-verbs'
import type { Project } from '../records/project'
import { ProjectSchema } from '../records/project'

const PROJECT_PAGE_SIZE = 10

export const PROJECT_LIST_KEY = ['desktop-projects']

/**
 * A malformed reply becomes an empty page. It has no `total_pages`, so the requested page counts
 * as the last one and loading stops there.
 */
const ProjectPageSchema = v.fallback(
  v.object({
    items: listOf(ProjectSchema),
    page: maybeNumber,
    page_size: maybeNumber,
    total: maybeNumber,
    total_pages: maybeNumber,
  }),
  { items: [] },
)

interface ProjectPage {
  items: Project[]
  page: number
  page_size: number
  total: number
  total_pages: number
}

export type ProjectPages = InfiniteData<ProjectPage, number>

export const projectListQuery = infiniteQueryOptions({
  queryKey: PROJECT_LIST_KEY,
  queryFn: ({ pageParam }) => fetchProjectPage(pageParam),
  initialPageParam: 1,
  // After page 2 of 3 this gives 3; after page 3 it gives undefined, which means that there is no
  // next page.
  getNextPageParam: ({ page, total_pages }) => (page < total_pages ? page + 1 : undefined),
})

export function useProjectList(enabled: boolean) {
  return useInfiniteQuery({ ...projectListQuery, enabled })
}

async function fetchProjectPage(page: number): Promise<ProjectPage> {
  const data = await apiGet(`/api/projects?page=${page}&page_size=${PROJECT_PAGE_SIZE}`)
  const response = v.parse(ProjectPageSchema, data)
  const currentPage = response.page ?? page
  return {
    items: response.items,
    page: currentPage,
    page_size: response.page_size ?? PROJECT_PAGE_SIZE,
    total: response.total ?? response.items.length,
    total_pages: response.total_pages ?? currentPage,
  }
}

/**
 * The projects of all loaded pages, without the archived ones. One that has moved to the next page
 * between two requests is listed once.
 */
export function listedProjects(data: ProjectPages | undefined): Project[] {
  const items = data?.pages.flatMap((page) => page.items) ?? []
  // A repeated id keeps its first position but takes its last value: pages [a, b] and [b2, c] give
  // a, b2, c. The archived check therefore sees the copy from the later page.
  const projects = new Map(items.map((project) => [project.id, project]))
  return [...projects.values()].filter((project) => !project.is_archived)
}

/** The loaded pages with the changes merged into one project. */
export function patchProjectInPages<Pages extends ProjectPages | undefined>(
  pages: Pages,
  projectId: string,
  changes: Partial<Project>,
): Pages {
  if (!pages) return pages
  // Builds new objects instead of changing the cached ones, so that React Query's subscribers can
  // detect the change. Other projects keep their identity.
  return {
    ...pages,
    pages: pages.pages.map((page) => ({
      ...page,
      items: page.items.map((item) => (item.id === projectId ? { ...item, ...changes } : item)),
    })),
  }
}
