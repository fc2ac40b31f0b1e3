import {
  type InfiniteData,
  infiniteQueryOptions,
  type QueryClient,
  useInfiniteQuery,
} from '@tanstack/react-query'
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

export const projectListQuery = infiniteQueryOptions({
  queryKey: PROJECT_LIST_KEY,
  queryFn: ({ pageParam, client }) => loadProjectPage(pageParam, client),
  initialPageParam: 1,
  getNextPageParam: ({ page, total_pages }) => (page < total_pages ? page + 1 : undefined),
})

export function useProjectList(enabled: boolean) {
  return useInfiniteQuery({ ...projectListQuery, enabled })
}

/**
 * A refetch asks for every loaded page. Changed projects come first, so only the pages up to an
 * unchanged project are fetched again, unless the total shows that a project is missing. The first
 * page takes all of their projects and keeps those that they have pushed out of it; the other pages
 * come from the cache.
 */
async function loadProjectPage(page: number, client: QueryClient): Promise<ProjectPage> {
  const cached = client.getQueryData<ProjectPages>(PROJECT_LIST_KEY)?.pages ?? []
  if (page > 1) return cached[page - 1] ?? fetchProjectPage(page)
  const first = await fetchProjectPage(page)
  if (cached.length < 2) return first

  const known = uniqueProjects(cached)
  const isUnchanged = (project?: Project) =>
    known.some(({ id, updated_at }) => id === project?.id && updated_at === project.updated_at)
  const items = [...first.items]
  let next = 2
  const fetchWhile = async (isIncomplete: () => boolean) => {
    for (; next <= first.total_pages && isIncomplete(); next += 1) {
      items.push(...(await fetchProjectPage(next)).items)
    }
  }
  const isMissing = ({ id }: Project) => !items.some((item) => item.id === id)

  await fetchWhile(() => !isUnchanged(items.at(-1)))
  const knownCount = items.length + known.filter(isMissing).length
  const notLoadedCount = cached[0]!.total - known.length
  if (knownCount + notLoadedCount === first.total) {
    return { ...first, items: [...items, ...cached[0]!.items.filter(isMissing)] }
  }
  await fetchWhile(() => items.length < knownCount)
  // The cached pages still hold the deleted projects, but an archived one on the first page wins.
  const deleted = known.filter(isMissing).map((project) => ({ ...project, is_archived: true }))
  return { ...first, items: [...items, ...deleted] }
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
 * The projects of all loaded pages, without the archived ones. A project that has moved to an earlier
 * page, for example because it was archived, counts only there.
 */
export function listedProjects(data: ProjectPages | undefined): Project[] {
  return uniqueProjects(data?.pages ?? []).filter((project) => !project.is_archived)
}

function uniqueProjects(pages: readonly ProjectPage[]): Project[] {
  const projects = new Map<string, Project>()
  for (const project of pages.flatMap(({ items }) => items)) {
    if (!projects.has(project.id)) projects.set(project.id, project)
  }
  return [...projects.values()]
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
