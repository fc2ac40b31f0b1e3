/*
 * Gathers the current designer, the user and the API base URL into one object for the
 * conversation.
 */
import { useCurrentUser } from '../../../api/queries/current-user'
import { currentDesigner } from '../../controller/selectors/project'
import { useWorkspace } from '../../controller/use-workspace'
import type { ConversationParticipants } from '../../conversation/agent-message'

export function useConversationParticipants(): ConversationParticipants {
  const designer = useWorkspace(currentDesigner)
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  const { data: user } = useCurrentUser()
  // A new object on each render; `user` is undefined until the query has data.
  return { designer, user, apiBaseUrl }
}
