import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { apiGet } from '../../shell/desktop-client/api-verbs'
import { useDesigners } from '../composer/use-designers'
import type { Designer } from '../records/designer'
import { uniqueById } from './unique-by-id'

/** What the designer picker shows: at first the service's default is chosen. */
export function useHomeDesigners() {
  const [selectedId, setSelectedId] = useState('')
  const all = useDesigners()
  const recommended = useQuery({
    queryKey: ['desktop-homepage-recommended-designers'],
    queryFn: fetchRecommendedDesigners,
  })
  const favorites = useQuery({
    queryKey: ['desktop-index-favorite-designers'],
    queryFn: fetchFavoriteDesigners,
  })

  const everyone = all.data ?? []
  const first = recommended.data?.length ? recommended.data : everyone
  const designers = uniqueById([...first, ...(favorites.data ?? []), ...everyone])
  // Whichever list arrives first must not decide who the default is.
  const standard = recommended.isPending
    ? undefined
    : (first.find((designer) => designer.is_default) ?? first[0])
  if (!selectedId && standard?.id) setSelectedId(standard.id)

  return {
    designers,
    selected: designers.find((designer) => designer.id === selectedId) ?? standard,
    onSelect: setSelectedId,
    loading: all.isFetching && !all.data,
    onRetry() {
      void recommended.refetch()
      void all.refetch()
    },
  }
}

async function fetchRecommendedDesigners(): Promise<Designer[]> {
  const answer = await apiGet<{ items?: Designer[] } | null>('/api/homepage/recommended-designers')
  return answer?.items ?? []
}

async function fetchFavoriteDesigners(): Promise<Designer[]> {
  const answer = await apiGet<{
    favorite_designers?: Designer[]
    designers?: Designer[]
  } | null>('/api/home', { project_time: 'all', project_page: 1, project_page_size: 1 })
  return answer?.favorite_designers?.length ? answer.favorite_designers : (answer?.designers ?? [])
}
