import type { CSSProperties } from 'react'
import type { Island } from '../../island/island'
import { WORKSPACE_LAYOUT, workspaceSize } from '../../island/workspace/workspace-layout'
import { useIslandState, useIslandValue } from '../island-context'
import './comparison-workspace.css'
import { ResultPanel } from './result-panel'
import { SourcePanel } from './source-panel'

/** The source and the separation's result side by side. */
export function ComparisonWorkspace() {
  const showsSource = useIslandState((state) => state.sourcePanelVisible)
  const showsResult = useIslandState((state) => state.resultPanelVisible)
  const revealPhase = useIslandState((state) => state.revealPhase)
  const style = useIslandValue(workspaceStyle)
  return (
    <section
      className="layer-success-comparison"
      aria-label="分离结果对照"
      style={style}
      data-reveal={revealPhase}
      inert={revealPhase !== 'idle'}
    >
      {showsSource && <SourcePanel />}
      {showsResult && <ResultPanel />}
    </section>
  )
}

function workspaceStyle(island: Island): CSSProperties {
  const { columnGap, margin, bottomMargin, toolbarRow, rowGap } = WORKSPACE_LAYOUT
  const { workspaceOffset, viewportCrop } = island.store.getState()
  const { width, height, columnWidth, panelHeight } = workspaceSize(island)
  // The position is rounded to whole pixels, or the browser would resample the canvases.
  const centered = (length: number, offset: number) => `round(50% + ${offset - length / 2}px, 1px)`
  return {
    left: centered(width, workspaceOffset.x),
    top: centered(height, workspaceOffset.y),
    padding: `${margin + toolbarRow + rowGap}px ${margin}px ${bottomMargin}px`,
    gridAutoColumns: Math.round(columnWidth),
    gridAutoRows: Math.round(panelHeight),
    columnGap,
    // Until the first fit, the zoom is not the one that the user will see.
    visibility: viewportCrop.width > 0 ? undefined : 'hidden',
  }
}
