import { useQuery } from '@tanstack/react-query'
import { desktopClient } from '../desktop-client/desktop-client'

/** Whoever changes a profile invalidates "desktop-image-models". */
export function useImageModelProfiles() {
  return useQuery({
    queryKey: ['desktop-image-models'],
    queryFn: () => desktopClient.models.list(),
  })
}
