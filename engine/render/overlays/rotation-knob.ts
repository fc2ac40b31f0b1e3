import { rectContains } from '../../document/geometry/bounds'
import { localToPage } from '../../document/geometry/node-transform'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import { rotationKnobDistance } from '../../document/records/state/overlay-style'
import type { Camera } from '../scene/camera'
import { pageToScreen } from './screen-space'

/** Half a knob and its outline. */
const KNOB_MARGIN = 5

/**
 * The knob's distance below the middle of the node's top edge, in screen pixels along the node's
 * own axis. The knob is above that edge unless the canvas ends there: then it is below the node, or
 * inside a node that fills the canvas.
 */
export function rotationKnobOffset(
  node: SceneNode,
  graph: NodeLookup,
  camera: Camera | null,
): number {
  const above = -rotationKnobDistance
  // The sizes are 0 until the first frame.
  if (!camera?.viewportWidth || !camera.viewportHeight) return above
  const { zoom, viewportWidth, viewportHeight } = camera
  const area = {
    x: KNOB_MARGIN,
    y: KNOB_MARGIN,
    width: viewportWidth - 2 * KNOB_MARGIN,
    height: viewportHeight - 2 * KNOB_MARGIN,
  }
  const offsets = [above, node.height * zoom + rotationKnobDistance, rotationKnobDistance]
  const isShown = (offset: number) => {
    const point = localToPage(node, graph, { x: node.width / 2, y: offset / zoom })
    return rectContains(area, pageToScreen(camera, point))
  }
  return offsets.find(isShown) ?? above
}
