import { QueryClient } from '@tanstack/react-query'

/**
 * "always": a model on the user's own machine answers without a network, and a returning network
 * must not fetch again what is read only once.
 */
export const appQueryClient = new QueryClient({
  defaultOptions: {
    queries: { retry: 1, refetchOnWindowFocus: false, networkMode: 'always' },
    mutations: { networkMode: 'always' },
  },
})
