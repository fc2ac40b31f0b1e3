/*
 * Loads the designers as a query whose cached result callers share.
 */
import { useQuery } from '@tanstack/react-query'
import { fetchDesigners } from '../records/workspace-api'

export function useDesigners() {
  return useQuery({ queryKey: ['desktop-designers'], queryFn: fetchDesigners })
}
