/*
 * Bundles the shown designer, the user and the API base URL into a new object on each render;
 * `user` is undefined while its query has no data.
 */
import { useCurrentUser } from '../../api/queries/current-user'
import { shownDesigner } from '../controller/select-project'
import { useWorkspace } from '../controller/use-workspace'
import type { ConversationPeople } from '../conversation/agent-message'

export function useConversationPeople(): ConversationPeople {
  const designer = useWorkspace(shownDesigner)
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  const { data: user } = useCurrentUser()
  return { designer, user, apiBaseUrl }
}
