/*
 * Shows a small card with one main action that changes with the paste state: first it pastes the
 * copied region, then it applies the result. The flags are read from the island and the card keeps
 * no state, so pasteCopiedRegion moves it to the second step by changing what isRegionPasted
 * returns. While a background repair is being applied, the paste and close buttons are disabled
 * and the apply button shows as busy.
 */
import { X } from 'lucide-react'
import { Button } from '../../../renderer/ui/button'
import { IconButton } from '../../../renderer/ui/icon-button'
import { applyBitmapEdit, canSettleBitmapEdit } from '../../repair/apply-bitmap-edit'
import {
  closePastePrompt,
  hasRegionToPaste,
  isRegionPasted,
  pasteCopiedRegion,
} from '../../repair/paste-region'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import './region.css'

/** Offers to paste the copied region, and then to apply the paste. */
export function PastePrompt() {
  const island = useIsland()
  const isShown = useIslandValue(hasRegionToPaste)
  // Guards only the apply button. Pasting and closing depend on the applying flag alone.
  const canApply = useIslandValue(canSettleBitmapEdit)
  const isPasted = useIslandValue(isRegionPasted)
  const applying = useIslandState((state) => state.applyingBackgroundRepair)
  if (!isShown) return null
  return (
    <div className="paste-prompt stage-card">
      {isPasted ? (
        <Button
          variant="primary"
          size="compact"
          busy={applying}
          disabled={!canApply}
          // This button replaces the paste button, so it gets the second click of a double click.
          onClick={({ detail }) => detail < 2 && applyBitmapEdit(island)}
        >
          {applying ? '应用中…' : '应用背景修复'}
        </Button>
      ) : (
        <Button size="compact" disabled={applying} onClick={() => pasteCopiedRegion(island)}>
          粘贴复制区域
        </Button>
      )}
      <IconButton
        icon={X}
        iconSize="small"
        label={isPasted ? '取消粘贴区域' : '关闭粘贴复制区域提示'}
        tooltip="关闭"
        disabled={applying}
        onClick={() => closePastePrompt(island)}
      />
    </div>
  )
}
