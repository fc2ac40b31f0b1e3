import { type InfiniteData, useInfiniteQuery } from '@tanstack/react-query'
import * as v from 'valibot'
import { listOf, maybeNumber } from '../../../contract/tolerant-schema'
import { apiGet } from '../client/api-verbs'
import type { Project } from '../records/project'
import { ProjectSchema } from '../records/project'

const PROJECT_PAGE_SIZE = 10

export const PROJECT_LIST_KEY = ['desktop-projects']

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

export function useProjectList(enabled: boolean) {
  return useInfiniteQuery({
    queryKey: PROJECT_LIST_KEY,
    queryFn: ({ pageParam }) => fetchProjectPage(pageParam),
    initialPageParam: 1,
    getNextPageParam: ({ page, total_pages }) => (page < total_pages ? page + 1 : undefined),
    enabled,
  })
}

async function fetchProjectPage(page: number): Promise<ProjectPage> {
  const data = await apiGet(`/api/projects?page=${page}&page_size=${PROJECT_PAGE_SIZE}`)
  const response = v.parse(ProjectPageSchema, data)
  const items = response.items.filter((project) => !project.is_archived)
  const currentPage = response.page ?? page
  return {
    items,
    page: currentPage,
    page_size: response.page_size ?? PROJECT_PAGE_SIZE,
    total: response.total ?? items.length,
    total_pages: response.total_pages ?? currentPage,
  }
}

/** The projects of all loaded pages, deduplicated: a project can move between two fetches. */
export function uniqueProjects(pages: ProjectPages | undefined): Project[] {
  const items = pages?.pages.flatMap((page) => page.items) ?? []
  return [...new Map(items.map((project) => [project.id, project])).values()]
}

/** The loaded pages with the changes merged into one project. */
export function patchProjectInPages<Pages extends ProjectPages | undefined>(
  pages: Pages,
  projectId: string,
  changes: Partial<Project>,
): Pages {
  if (!pages) return pages
  return {
    ...pages,
    pages: pages.pages.map((page) => ({
      ...page,
      items: page.items.map((item) => (item.id === projectId ? { ...item, ...changes } : item)),
    })),
  }
}
