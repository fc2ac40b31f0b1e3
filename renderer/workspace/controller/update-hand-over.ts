/*
 * Turns the composer's state into a recovery record, saves it, and offers the same record to the
 * sender of the event. Attachments that are revision sources are left out.
 */
import type { UpdateRecoveryState } from '../../../contract/updates'
import type { UpdatePrepareDetail } from '../../shell/frame/use-prepare-install'
import { isRevisionSource } from '../composer/attachment-kinds'
import { saveRecoveryState } from '../composer/stored-recovery'
import type { WorkspaceState } from './workspace-state'

/** Keeps what the composer holds for the restart that follows the event "orvanta:update-prepare". */
export function handOverForUpdate(state: WorkspaceState, path: string, event: Event): void {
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
  // Both the detail and its callback are optional. The record is saved first, so an event without
  // them still leaves it in storage.
  detail?.capture?.(recovery)
}
