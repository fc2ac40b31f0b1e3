/*
 * Shows the original image in the comparison, with a caption that hints at what can be done. When
 * this panel is current, `repairMode` chooses between the live canvas and the repair canvas;
 * otherwise neither is mounted.
 */
import type { IslandState } from '../../island/state'
import { LiveCanvasSlot } from '../canvas/live-canvas'
import { useIslandState } from '../island-context'
import { BackgroundRepairCanvas } from '../repair/background-repair-canvas'
import { RegionSurface } from '../repair/region-surface'
import { ComparisonPanel } from './comparison-panel'

export function SourcePanel() {
  const isCurrent = useIslandState((state) => state.viewMode === 'source')
  const repairMode = useIslandState((state) => state.repairMode)
  const hint = useIslandState(captionHint)
  return (
    <ComparisonPanel
      surface="source"
      caption={
        <>
          <strong>原图</strong>
          {hint}
        </>
      }
    >
      {isCurrent && !repairMode && <LiveCanvasSlot />}
      {isCurrent && <BackgroundRepairCanvas surface="source" hidden={!repairMode} />}
      <RegionSurface surface="source" />
    </ComparisonPanel>
  )
}

/**
 * The mode is tested first, so an unapplied bitmap edit is mentioned only while the source is the
 * current view.
 */
function captionHint({ viewMode, hasUnappliedBitmapEdit }: IslandState): string {
  if (viewMode !== 'source') return '点击选择并编辑'
  return hasUnappliedBitmapEdit ? '位图编辑尚未应用' : '可编辑原图'
}
