import { resolveLayerAssetUrl } from '../../../renderer/layer-host/layer-assets'
import { SegmentedControl } from '../../../renderer/ui/segmented-control'
import { hasBlockingRequest } from '../../island/gates'
import { switchResultView } from '../../island/workspace/switch-view'
import { LiveCanvasSlot } from '../canvas/live-canvas'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { ComparisonPanel } from './comparison-panel'
import { ReviewBoxes } from './review-boxes'

export function ResultPanel() {
  const viewMode = useIslandState((state) => state.viewMode)
  return (
    <ComparisonPanel surface="reconstructed" caption={<ResultViewSwitcher />}>
      {viewMode === 'reconstructed' && <LiveCanvasSlot />}
      {viewMode === 'clean' && <CleanBackground />}
      <ReviewBoxes />
    </ComparisonPanel>
  )
}

function CleanBackground() {
  const url = useIslandState((state) => state.currentDocument.clean_background_url)
  return (
    url && (
      <img
        src={resolveLayerAssetUrl(url)}
        alt="背景图"
        width="100%"
        height="100%"
        draggable={false}
      />
    )
  )
}

function ResultViewSwitcher() {
  const island = useIsland()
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
