/*
 * Asks the desktop client for its environment and caches the answer under one key for the
 * components that need it.
 */
import { useQuery } from '@tanstack/react-query'
import { desktopClient } from '../client/desktop-client'

export const desktopEnvironmentQuery = {
  queryKey: ['desktop-environment'],
  queryFn: () => desktopClient.getEnvironment(),
}

export function useDesktopEnvironment() {
  return useQuery(desktopEnvironmentQuery)
}
