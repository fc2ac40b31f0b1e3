/*
 * Reads the desktop environment through the client and shares the answer under one cache key.
 */
import { useQuery } from '@tanstack/react-query'
import { desktopClient } from '../desktop-client/desktop-client'

export const DESKTOP_ENVIRONMENT_KEY = ['desktop-environment']

export function useDesktopEnvironment() {
  return useQuery({
    queryKey: DESKTOP_ENVIRONMENT_KEY,
    queryFn: () => desktopClient.getEnvironment(),
  })
}
