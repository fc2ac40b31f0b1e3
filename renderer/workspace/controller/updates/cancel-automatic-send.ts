import { clearAgentDraft } from '../../composer/drafts/agent-draft'
import type { Workspace } from '../state/workspace'

/** From now on, only the user sends the brief that the home page has submitted. */
export function cancelAutomaticSend({ store }: Workspace): void {
  store.setState({ shouldSendDraft: false })
  clearAgentDraft()
}
