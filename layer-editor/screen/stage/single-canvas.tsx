import type { Island } from '../../island/island'
import { LiveCanvasSlot } from '../canvas/live-canvas'
import { useIslandValue } from '../island-context'

/** The stage before the first separation: one canvas with the editor's own zoom and pan. */
export function SingleCanvas() {
  return (
    <div className="single-canvas canvas-host" data-current="true">
      <LiveCanvasSlot />
      <ImageShadow />
    </div>
  )
}

/** Sets the image off from the table, also where it is transparent or of the same color. */
function ImageShadow() {
  return <div className="single-canvas-shadow" style={useIslandValue(imageBounds)} />
}

function imageBounds({ editor, store }: Island) {
  const { panX, panY, zoom } = editor.state
  const { width, height } = store.getState().currentDocument.canvas
  return { left: panX, top: panY, width: width * zoom, height: height * zoom }
}
