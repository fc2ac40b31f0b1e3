/*
 * Merges three designer queries into one list without duplicates and works out which designer is
 * selected. Recommendations come first, then favorites, then the full list, so a designer found in
 * several keeps its earliest place. Once the recommendations have settled, the first default found
 * is held in state, and an id chosen by the caller outranks it.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useDesigners } from '../../api/queries/designers'
import { fetchFavoriteDesigners, fetchRecommendedDesigners } from '../../api/workspace-api'

/** The designer picker's props; the service's default designer is selected initially. */
export function useHomeDesigners(chosenId: string, onSelect: (id: string) => void) {
  const [initialId, setInitialId] = useState('')
  const all = useDesigners()
  const recommended = useQuery({
    queryKey: ['desktop-homepage-recommended-designers'],
    queryFn: fetchRecommendedDesigners,
  })
  const favorites = useQuery({
    queryKey: ['desktop-index-favorite-designers'],
    queryFn: fetchFavoriteDesigners,
  })

  const allDesigners = all.data ?? []
  // While the recommendations are missing or empty, the full list stands in for them, also as the
  // source of the default.
  const featured = recommended.data?.length ? recommended.data : allDesigners
  const designers = uniqueById([...featured, ...(favorites.data ?? []), ...allDesigners])
  // Wait for the recommendations, so that the default does not depend on response order.
  const defaultDesigner = recommended.isPending
    ? undefined
    : (featured.find((designer) => designer.is_default) ?? featured[0])
  // Setting state during render makes React render again at once. The `!initialId` check ends that
  // loop and keeps the first default even if a refetch later names another.
  if (!initialId && defaultDesigner?.id) setInitialId(defaultDesigner.id)
  const selectedId = chosenId || initialId

  return {
    designers,
    selected: designers.find((designer) => designer.id === selectedId) ?? defaultDesigner,
    onSelect,
    loading: all.isFetching && !all.data,
    onRetry() {
      void recommended.refetch()
      void all.refetch()
    },
  }
}

/** Keeps the first item with each id. */
function uniqueById<Item extends { id: string }>(items: readonly Item[]): Item[] {
  const seen = new Set<string>()
  // `Set.add` returns the set, which is truthy, so a first occurrence is recorded and kept in one
  // expression: ids a, b, a leave a, b.
  return items.filter((item) => !seen.has(item.id) && seen.add(item.id))
}
