/*
 * Collects the composer's text and assets with the designer and image settings in one record,
 * stores it, and hands the same record to the event's sender if a callback came with it.
 */
import type { UpdateRecoveryState } from '../../../../contract/updates'
import type { UpdatePrepareDetail } from '../../../shell/frame/update/use-prepare-install'
import { isRevisionSource } from '../../composer/attachments/attachment-kinds'
import { saveRecoveryState } from '../../composer/drafts/stored-recovery'
import type { WorkspaceState } from '../state/workspace-state'

/** Handles "orvanta:update-prepare": saves the composer's content for after the restart. */
export function saveStateForUpdate(state: WorkspaceState, path: string, event: Event): void {
  const recovery: UpdateRecoveryState = {
    path,
    brief: state.composerText,
    designerId: state.designerId,
    assets: state.composerAssets.filter((asset) => !isRevisionSource(asset)),
    imageSpec: state.imageSpec,
    targetImageCount: state.imageCount,
    createdAt: new Date().toISOString(),
  }
  saveRecoveryState(recovery)
  const { detail } = event as CustomEvent<Partial<UpdatePrepareDetail> | null>
  // The detail may be null or lack `capture`; the record has been stored by then in either case.
  detail?.capture?.(recovery)
}
