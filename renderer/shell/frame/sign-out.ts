import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { desktopClient } from '../desktop-client/desktop-client'
import { CURRENT_USER_KEY } from '../queries/current-user'
import { LOCAL_IMAGES_KEY, LOCAL_JOBS_KEY } from '../queries/project-keys'
import { PROJECT_LIST_KEY } from './project-list'

const OF_THE_USER = [PROJECT_LIST_KEY, LOCAL_JOBS_KEY, LOCAL_IMAGES_KEY]

/** Signs out at the host, then forgets the user in the pages and shows the login page. */
export function useSignOut(onDone: () => void) {
  const queries = useQueryClient()
  const navigate = useNavigate()
  return useMutation({
    mutationFn: () => desktopClient.auth.logoutDesktop(),
    async onSuccess() {
      onDone()
      // An answer that is still on its way would bring the user back.
      await queries.cancelQueries({ queryKey: CURRENT_USER_KEY })
      await navigate('/login', { replace: true })
      queries.setQueryData(CURRENT_USER_KEY, null)
      for (const queryKey of OF_THE_USER) queries.removeQueries({ queryKey })
    },
  })
}
