/*
 * Loads the designers through React Query, so components share one cached list.
 */
import { useQuery } from '@tanstack/react-query'
import { fetchDesigners } from '../workspace-api'

export const designersQuery = { queryKey: ['desktop-designers'], queryFn: fetchDesigners }

export function useDesigners() {
  return useQuery(designersQuery)
}
