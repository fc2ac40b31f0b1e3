/*
 * Loads the generation capabilities as a query; components using it share one cache entry.
 */
import { useQuery } from '@tanstack/react-query'
import { fetchGenerationCapabilities } from '../records/workspace-api'

export function useGenerationCapabilities() {
  return useQuery({
    queryKey: ['desktop-generation-capabilities'],
    queryFn: fetchGenerationCapabilities,
  })
}
