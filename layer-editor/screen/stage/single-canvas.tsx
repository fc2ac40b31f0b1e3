import type { Island } from '../../island/island'
import { LiveCanvasSlot } from '../canvas/live-canvas'
import { useIslandState, useIslandValue } from '../island-context'
import { BackgroundRepairCanvas } from '../repair/background-repair-canvas'

/** The stage before the first separation: one canvas with the editor's own zoom and pan. */
export function SingleCanvas() {
  const repairMode = useIslandState((state) => state.repairMode)
  return (
    <div className="single-canvas canvas-host" data-current="true">
      {!repairMode && <LiveCanvasSlot />}
      <SourceRepairCanvas hidden={!repairMode} />
      <ImageShadow />
    </div>
  )
}

function SourceRepairCanvas({ hidden }: { hidden: boolean }) {
  return (
    <BackgroundRepairCanvas surface="source" hidden={hidden} style={useIslandValue(imageBounds)} />
  )
}

/** Outlines the image on the stage, even where it is transparent or has the stage's color. */
function ImageShadow() {
  return <div className="single-canvas-shadow" style={useIslandValue(imageBounds)} />
}

function imageBounds({ editor, store }: Island) {
  const { panX, panY, zoom } = editor.state
  const { width, height } = store.getState().currentDocument.canvas
  return { left: panX, top: panY, width: width * zoom, height: height * zoom }
}
