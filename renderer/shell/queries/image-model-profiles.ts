import { useQuery } from '@tanstack/react-query'
import { desktopClient } from '../desktop-client/desktop-client'

/** Whoever changes a profile invalidates it. */
export const IMAGE_MODEL_PROFILES = {
  queryKey: ['desktop-image-models'],
  queryFn: () => desktopClient.models.list(),
}

export function useImageModelProfiles() {
  return useQuery(IMAGE_MODEL_PROFILES)
}
