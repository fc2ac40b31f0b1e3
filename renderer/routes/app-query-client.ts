import { QueryCache, QueryClient } from '@tanstack/react-query'
import { recheckCurrentUser } from '../api/queries/current-user'

/**
 * `networkMode: 'always'`: a local model works offline, and reconnecting must not refetch queries
 * that are meant to run once.
 */
export const appQueryClient: QueryClient = new QueryClient({
  queryCache: new QueryCache({ onError: (error) => recheckCurrentUser(appQueryClient, error) }),
  defaultOptions: {
    queries: { retry: 1, refetchOnWindowFocus: false, networkMode: 'always' },
    mutations: { networkMode: 'always' },
  },
})
