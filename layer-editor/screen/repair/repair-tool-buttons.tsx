/*
 * Provides the toolbar buttons for the repair tools, the region selection, and resetting or
 * applying bitmap edits. Each button passes ToolButton a check for being enabled, and a click
 * calls an action on the island; none of them holds state. The tool and region buttons are also
 * given a check for being active, which reads the island afresh whenever it is called.
 */
import { Bandage, Check, Eraser, Pencil, RotateCcw, SquareDashed, Stamp } from 'lucide-react'
import type { RepairTool } from '../../painting/brush'
import {
  applyBitmapEdit,
  canSettleBitmapEdit,
  resetBitmapEdit,
} from '../../repair/apply-bitmap-edit'
import { canSelectRegion, toggleRegionSelection } from '../../repair/select-region'
import {
  activeRepairTool,
  canSelectRepairTool,
  selectRepairTool,
} from '../../repair/select-repair-tool'
import { useIsland, useIslandState } from '../island-context'
import { ToolButton } from '../toolbar/tool-button'

/**
 * The entries are spread into ToolButton as props. Only the pencil sets its own tooltip, since it
 * is the one that names a key.
 */
const REPAIR_TOOLS = {
  pencil: { icon: Pencil, label: '铅笔', tooltip: '铅笔 P' },
  eraser: { icon: Eraser, label: '橡皮擦' },
  heal: { icon: Bandage, label: '修复笔' },
  clone: { icon: Stamp, label: '仿制图章' },
}

/**
 * The data-repair-tool attribute is more than a label: the repair popover looks the button up by
 * it to find its position.
 */
export function RepairToolButton({ tool }: { tool: RepairTool }) {
  const island = useIsland()
  return (
    <ToolButton
      {...REPAIR_TOOLS[tool]}
      data-repair-tool={tool}
      isEnabled={canSelectRepairTool}
      isActive={() => activeRepairTool(island) === tool}
      onClick={() => selectRepairTool(island, tool)}
    />
  )
}

export function RegionSelectionButton() {
  const island = useIsland()
  return (
    <ToolButton
      icon={SquareDashed}
      label="矩形选择框"
      isEnabled={canSelectRegion}
      isActive={() => island.store.getState().regionSelectionMode}
      onClick={() => toggleRegionSelection(island)}
    />
  )
}

/**
 * Reset exists only in repair mode. Apply stays longer: it is also shown for an edit left
 * unapplied outside that mode, and while applying, so the busy state does not vanish if the mode
 * ends first.
 */
export function ResetAndApplyButtons() {
  const island = useIsland()
  const repairMode = useIslandState((state) => state.repairMode)
  const isUnapplied = useIslandState((state) => state.hasUnappliedBitmapEdit)
  // Affects only the tooltip of the apply button; the action is the same in both views.
  const isSource = useIslandState((state) => state.viewMode === 'source')
  // Joins the flags of the two surfaces, so the button is busy whichever one is being applied.
  const applying = useIslandState(
    (state) => state.applyingSourceBitmap || state.applyingBackgroundRepair,
  )
  return (
    <>
      {repairMode && (
        <ToolButton
          icon={RotateCcw}
          label="重置位图编辑"
          tooltip="重置"
          isEnabled={canSettleBitmapEdit}
          onClick={() => resetBitmapEdit(island)}
        />
      )}
      {(repairMode || isUnapplied || applying) && (
        <ToolButton
          className="layer-toolbar-primary"
          icon={Check}
          label="应用位图编辑"
          tooltip={isSource ? '应用位图编辑' : '应用背景修复'}
          busy={applying}
          isEnabled={canSettleBitmapEdit}
          onClick={() => applyBitmapEdit(island)}
        />
      )}
    </>
  )
}
