import { QueryClient } from '@tanstack/react-query'

/**
 * `networkMode: 'always'`: a local model works offline, and reconnecting must not refetch queries
 * that are meant to run once.
 */
export const appQueryClient = new QueryClient({
  defaultOptions: {
    queries: { retry: 1, refetchOnWindowFocus: false, networkMode: 'always' },
    mutations: { networkMode: 'always' },
  },
})
