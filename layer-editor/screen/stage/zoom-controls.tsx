/*
 * Offers fitting, 100% and stepwise zoom, and shows the current percentage. The `zoom-controls`
 * class is part of the input handling: `useStageInput` commits a running zoom preview on presses
 * elsewhere on the stage, but not on presses in here.
 */
import { Minus, Plus } from 'lucide-react'
import { Button } from '../../../renderer/ui/button'
import { IconButton } from '../../../renderer/ui/icon-button'
import { fitWorkspace } from '../../island/workspace/fit-workspace'
import {
  displayedZoom,
  MAX_ZOOM,
  MIN_ZOOM,
  stepZoom,
  zoomWorkspaceTo,
} from '../../island/workspace/zoom'
import { useIsland, useIslandState, useIslandValue } from '../island-context'

export function ZoomControls() {
  const island = useIsland()
  // The step buttons compare the unrounded zoom with the limits, while the output rounds it: 0.666
  // reads as 67%. At or beyond a limit, only the button that leads further out is disabled.
  const zoom = useIslandValue(displayedZoom)
  const isRevealing = useIslandState((state) => state.revealPhase !== 'idle')
  return (
    <fieldset className="zoom-controls stage-card" aria-label="画布缩放" inert={isRevealing}>
      <Button variant="plain" size="compact" onClick={() => fitWorkspace(island)}>
        适应画布
      </Button>
      <Button
        variant="plain"
        size="compact"
        title="缩放到 100%"
        onClick={() => zoomWorkspaceTo(island, 1)}
      >
        100%
      </Button>
      <hr />
      <IconButton
        icon={Minus}
        iconSize="small"
        label="缩小画布"
        disabled={zoom <= MIN_ZOOM}
        onClick={() => stepZoom(island, -1)}
      />
      <output>{Math.round(zoom * 100)}%</output>
      <IconButton
        icon={Plus}
        iconSize="small"
        label="放大画布"
        disabled={zoom >= MAX_ZOOM}
        onClick={() => stepZoom(island, 1)}
      />
    </fieldset>
  )
}
