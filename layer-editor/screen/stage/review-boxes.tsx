/*
 * Places an outline over each text that awaits proofreading. Every box subscribes to its own
 * description, computed from the node's geometry and the editor's pan and zoom, so the outlines
 * follow the image.
 */
import {
  absoluteBoxOrigin,
  absoluteRotation,
} from '../../../engine/document/geometry/node-transform'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { Island } from '../../island/island'
import { reviewBoxIds } from '../../island/layer-list/review'
import { useIslandValue } from '../island-context'

/** Dashed outlines around the recognized texts that need proofreading. */
export function ReviewBoxes() {
  return useIslandValue(reviewBoxIds).map((id) => <ReviewBox key={id} id={id} />)
}

function ReviewBox({ id }: { id: NodeId }) {
  const box = useIslandValue((island) => describeBox(island, id))
  return box && <div className="review-box" {...box} />
}

function describeBox({ editor: { graph, state }, store }: Island, id: NodeId) {
  const node = graph.getNode(id)
  // An id may have no node in the graph; its box then renders nothing.
  if (!node) return null
  const { viewportCrop } = store.getState()
  // With an absolute x of 100, zoom 0.5, pan 20 and crop 0, `left` is 70. The rotation isn't
  // scaled.
  const { x, y } = absoluteBoxOrigin(node, graph)
  return {
    title: `${node.name || '待校对文字'}：识别置信度较低，请校对`,
    style: {
      left: state.panX + viewportCrop.x + x * state.zoom,
      top: state.panY + viewportCrop.y + y * state.zoom,
      width: node.width * state.zoom,
      height: node.height * state.zoom,
      rotate: `${absoluteRotation(node, graph)}deg`,
    },
  }
}
