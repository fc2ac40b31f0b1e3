/*
 * Lists the image model profiles through the shared cache; the exported query lets other code use
 * the same key.
 */
import { useQuery } from '@tanstack/react-query'
import { desktopClient } from '../desktop-client/desktop-client'

/** Whoever changes a profile invalidates it. */
export const imageModelProfilesQuery = {
  queryKey: ['desktop-image-models'],
  queryFn: () => desktopClient.models.list(),
}

export function useImageModelProfiles() {
  return useQuery(imageModelProfilesQuery)
}
