import { desktopClient } from '../api/client/desktop-client'
import { saveRecoveryState } from '../workspace/composer/drafts/stored-recovery'

/**
 * Stores the state captured before an update restarted the client; the host returns it only once.
 */
export async function storeUpdateRecovery(): Promise<void> {
  try {
    const recovery = await desktopClient.updates.consumeRecovery()
    if (recovery) saveRecoveryState(recovery)
  } catch {
    // The app starts anyway; only the unsent draft is lost.
  }
}
