import { saveRecoveryState } from '../../workspace/composer/stored-recovery'
import { desktopClient } from '../desktop-client/desktop-client'

/** Keeps what a page handed over before an update restarted the client; the host gives it out once. */
export async function storeUpdateRecovery(): Promise<void> {
  try {
    const recovery = await desktopClient.updates.consumeRecovery()
    if (recovery) saveRecoveryState(recovery)
  } catch {
    // The client starts all the same, only without the half-written brief.
  }
}
