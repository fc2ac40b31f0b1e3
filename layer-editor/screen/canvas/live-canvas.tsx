import { useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { CanvasRoot } from '../../../engine/view/canvas/canvas-root'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { useScreenElements } from '../screen-elements'
import { InteractiveCanvas } from './interactive-canvas'
import './live-canvas.css'
import { liveCanvasPlacement } from './live-canvas-placement'

/**
 * The engine's one canvas. Without a `LiveCanvasSlot` it waits hidden in the stage, since its
 * renderer also measures text and draws the previews.
 */
export function LiveCanvas() {
  const island = useIsland()
  const { liveCanvas, stage } = useScreenElements()
  const placement = useIslandValue(liveCanvasPlacement)
  const zoomPreviewing = useIslandState((state) => state.zoomPreviewing)
  const isBehindRepairCanvas = useIslandState(
    (state) => state.viewMode === 'clean' || state.repairMode,
  )
  useEffect(() => {
    if (!liveCanvas.isConnected) stage.current?.append(liveCanvas)
  }, [liveCanvas, stage])

  return createPortal(
    <div className="live-canvas-frame" style={placement} data-scaled={zoomPreviewing}>
      <CanvasRoot paused={isBehindRepairCanvas} onReady={island.onReady}>
        <InteractiveCanvas />
      </CanvasRoot>
    </div>,
    liveCanvas,
  )
}

/** Shows the live canvas here. At most one slot may be mounted. */
export function LiveCanvasSlot() {
  const { liveCanvas, stage } = useScreenElements()
  const slot = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    slot.current?.append(liveCanvas)
    return () => stage.current?.append(liveCanvas)
  }, [liveCanvas, stage])
  return <div ref={slot} />
}
