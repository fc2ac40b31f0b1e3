import { useQuery } from '@tanstack/react-query'
import { desktopClient } from '../client/desktop-client'

/** Invalidate this query after changing a profile. */
export const imageModelProfilesQuery = {
  queryKey: ['desktop-image-models'],
  queryFn: () => desktopClient.models.list(),
}

export function useImageModelProfiles() {
  return useQuery(imageModelProfilesQuery)
}
