/*
 * Reads the generation limits through React Query; components that call the hook share one cached
 * result and one request.
 */
import { useQuery } from '@tanstack/react-query'
import { fetchGenerationCapabilities } from '../workspace-api'

export const generationCapabilitiesQuery = {
  queryKey: ['desktop-generation-capabilities'],
  queryFn: fetchGenerationCapabilities,
}

export function useGenerationCapabilities() {
  return useQuery(generationCapabilitiesQuery)
}
