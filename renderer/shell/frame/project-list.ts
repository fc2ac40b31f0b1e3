/*
 * Loads the projects page by page under one query key, which other code uses to patch or
 * invalidate the list. Replies may lack fields, so each page is completed with defaults before it
 * is cached. The two helpers work on cached pages without changing them.
 */
import { type InfiniteData, useInfiniteQuery } from '@tanstack/react-query'
import type { Project } from '../../workspace/records/project'
import { apiGet } from '../desktop-client/api-verbs'

const PROJECT_PAGE_SIZE = 10

export const PROJECT_LIST_KEY = ['desktop-projects']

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
    queryFn: ({ pageParam }) => readProjectPage(pageParam),
    initialPageParam: 1,
    // Page 1 of 3 leads to page 2; on page 3, undefined says that there is no further page.
    getNextPageParam: ({ page, total_pages }) => (page < total_pages ? page + 1 : undefined),
    enabled,
  })
}

async function readProjectPage(page: number): Promise<ProjectPage> {
  const reply = await apiGet<Partial<ProjectPage> | null>(
    `/api/projects?page=${page}&page_size=${PROJECT_PAGE_SIZE}`,
  )
  // Filtering after the fetch can leave a page with fewer items than its size, or none, so a short
  // page does not mean the last one.
  const items = (reply?.items ?? []).filter((project) => !project.is_archived)
  // This also stands in for a missing total_pages, which ends the paging here.
  const shownPage = reply?.page ?? page
  return {
    items,
    page: shownPage,
    page_size: reply?.page_size ?? PROJECT_PAGE_SIZE,
    total: reply?.total ?? items.length,
    total_pages: reply?.total_pages ?? shownPage,
  }
}

/** The projects of all loaded pages; one that moved up between two loads is in both of them. */
export function listedOnce(pages: ProjectPages | undefined): Project[] {
  const items = pages?.pages.flatMap((page) => page.items) ?? []
  // A Map keeps a key's first position but its last value: A1, B, A2 gives A2, B.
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
