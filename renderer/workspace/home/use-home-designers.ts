import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { fetchFavoriteDesigners, fetchRecommendedDesigners } from '../../api/workspace-api'
import { useDesigners } from '../composer/use-designers'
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
