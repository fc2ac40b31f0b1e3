/*
 * Frames one image of the comparison: its preview, whatever the caller lays over it, and a caption
 * of fixed height. While the panel isn't the current one, a button over the image lets the user
 * switch to it. Current and selected are tracked apart, and both reach the stylesheet as data
 * attributes.
 */
import type { ReactNode } from 'react'
import { selectedImageSurface } from '../../island/gates'
import { type Surface, surfaceOf } from '../../island/state'
import { switchView } from '../../island/workspace/switch-view'
import { WORKSPACE_LAYOUT } from '../../island/workspace/workspace-layout'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { LayerPreviewCanvas } from '../preview/layer-preview-canvas'

const TEXTS = {
  source: { area: '原图画布', button: '选择原图' },
  reconstructed: { area: '结果图画布', button: '选择重建图' },
}

interface ComparisonPanelProps {
  surface: Surface
  caption: ReactNode
  /** What lies over the preview, such as the live canvas. */
  children: ReactNode
}

/** Shows a still preview of its surface while the user works in the other panel. */
export function ComparisonPanel({ surface, caption, children }: ComparisonPanelProps) {
  // The view mode can also be 'clean', which isn't a `Surface`, so `surfaceOf` maps it before the
  // comparison.
  const isCurrent = useIslandState((state) => surfaceOf(state.viewMode) === surface)
  const isSelected = useIslandValue((island) => selectedImageSurface(island) === surface)
  return (
    <figure className="layer-comparison-panel" data-current={isCurrent} data-selected={isSelected}>
      <section className="canvas-host" aria-label={TEXTS[surface].area} data-current={isCurrent}>
        {!isCurrent && <ImageButton surface={surface} />}
        <LayerPreviewCanvas surface={surface} />
        {children}
      </section>
      <figcaption style={{ height: WORKSPACE_LAYOUT.caption }}>{caption}</figcaption>
    </figure>
  )
}

/**
 * Its class name matters beyond styling: `useStageInput` exempts `.panel-image-button` from the
 * controls that block panning, so a press on this button can still start a workspace pan.
 */
function ImageButton({ surface }: { surface: Surface }) {
  const island = useIsland()
  return (
    <button
      type="button"
      className="panel-image-button"
      aria-label={TEXTS[surface].button}
      onClick={() => switchView(island, surface)}
    />
  )
}
