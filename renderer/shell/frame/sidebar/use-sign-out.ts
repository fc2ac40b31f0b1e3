import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { desktopClient } from '../../../api/client/desktop-client'
import { CURRENT_USER_KEY } from '../../../api/queries/current-user'
import { PROJECT_LIST_KEY } from '../../../api/queries/project-list'
import { LOCAL_IMAGES_KEY, LOCAL_JOBS_KEY } from '../../../api/queries/query-keys'
import { announceSignOut } from '../sign-out-event'

const USER_QUERY_KEYS = [PROJECT_LIST_KEY, LOCAL_JOBS_KEY, LOCAL_IMAGES_KEY]

/** Signs out through the host, clears the user's cached data and goes to the login page. */
export function useSignOut(onDone: () => void) {
  const queryClient = useQueryClient()
  const navigate = useNavigate()
  return useMutation({
    mutationFn: () => desktopClient.auth.logoutDesktop(),
    async onSuccess() {
      onDone()
      // A pending /api/me response would put the user back in the cache.
      await queryClient.cancelQueries({ queryKey: CURRENT_USER_KEY })
      await navigate('/login', { replace: true })
      queryClient.setQueryData(CURRENT_USER_KEY, null)
      for (const queryKey of USER_QUERY_KEYS) queryClient.removeQueries({ queryKey })
      announceSignOut()
    },
  })
}
