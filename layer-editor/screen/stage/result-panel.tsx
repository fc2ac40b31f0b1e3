/*
 * Shows the result side of the comparison, either as the reconstructed image or as the clean
 * background, with a switch in the caption. The view mode decides which layers lie over the
 * panel's preview: the live canvas for 'reconstructed', the region surface for 'clean'. The repair
 * canvas stays mounted in every mode and is merely hidden outside 'clean'.
 */
import { SegmentedControl } from '../../../renderer/ui/fields/segmented-control'
import { hasBlockingRequest } from '../../island/gates'
import { switchResultView } from '../../island/workspace/switch-view'
import { LiveCanvasSlot } from '../canvas/live-canvas'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { BackgroundRepairCanvas } from '../repair/background-repair-canvas'
import { RegionSurface } from '../repair/region-surface'
import { ComparisonPanel } from './comparison-panel'
import { ReviewBoxes } from './review-boxes'

export function ResultPanel() {
  const viewMode = useIslandState((state) => state.viewMode)
  return (
    <ComparisonPanel surface="reconstructed" caption={<ResultViewSwitcher />}>
      {viewMode === 'reconstructed' && <LiveCanvasSlot />}
      <BackgroundRepairCanvas surface="clean" hidden={viewMode !== 'clean'} />
      {viewMode === 'clean' && <RegionSurface surface="clean" />}
      <ReviewBoxes />
    </ComparisonPanel>
  )
}

function ResultViewSwitcher() {
  const island = useIsland()
  // While the source is being edited, the mode is neither option, and the switch then shows
  // 'reconstructed'. A blocking request disables both options.
  const isClean = useIslandState((state) => state.viewMode === 'clean')
  const disabled = useIslandValue(hasBlockingRequest)
  return (
    <SegmentedControl
      label="右侧结果视图"
      options={[
        { value: 'clean', label: '背景图', disabled },
        { value: 'reconstructed', label: '重建图', disabled },
      ]}
      value={isClean ? 'clean' : 'reconstructed'}
      onChange={(view) => switchResultView(island, view)}
    />
  )
}
