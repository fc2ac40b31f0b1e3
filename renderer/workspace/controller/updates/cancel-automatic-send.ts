import { clearAgentDraft } from '../../composer/drafts/agent-draft'
import { NEW_BRIEF, type Workspace } from '../state/workspace'

/** Once the composer's content has changed, only the user sends the home page's draft. */
export function holdEditedDraft({ store }: Workspace): void {
  if (store.getState().projectId === NEW_BRIEF) clearAgentDraft()
}

/** From now on, only the user sends the brief that the home page has submitted. */
export function cancelAutomaticSend({ store }: Workspace): void {
  store.setState({ shouldSendDraft: false })
  clearAgentDraft()
}
