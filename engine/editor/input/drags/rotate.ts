/*
 * Turns the single selected node around its center. The press stores the pointer's angle and the
 * node's rotation, each move derives a new angle from these two and sets it as the rotation
 * preview, and the release writes that angle to the node, commits it and clears the preview.
 */
import { absoluteTransform, localToPage } from '../../../document/geometry/node-transform'
import { normalizeDegrees, toDegrees } from '../../../document/geometry/rotation'
import type { NodeId } from '../../../document/records/node-id'
import type { PagePoint } from '../../../document/records/point'
import type { Editor } from '../../create-editor'
import { handleZoom, hitTestRotationKnob, hitTestRotationZone } from '../handles/hit-test-handles'
import type { PointerSample } from '../pointer-sample'
import { isEditable, singleSelectedNode } from '../tool-context'

const SNAP_STEP_DEGREES = 15

export interface RotateDrag {
  type: 'rotate'
  nodeId: NodeId
  center: PagePoint
  /** The pointer's angle around the center at the press, in degrees. */
  startAngle: number
  origRotation: number
  /** Whether a growing `rotation` shows counterclockwise, because flips apply after rotation. */
  isFlipped: boolean
}

export function tryStartRotation(editor: Editor, point: PagePoint): RotateDrag | null {
  const { graph } = editor
  const node = singleSelectedNode(editor)
  if (!node || !isEditable(editor, node)) return null
  if (
    !hitTestRotationKnob(point, node, graph, editor.renderer) &&
    !hitTestRotationZone(point, node, graph, handleZoom(editor))
  )
    return null

  const center = localToPage(node, graph, { x: node.width / 2, y: node.height / 2 })
  // The determinant below is negative when the node appears mirrored. Two flips cancel out and
  // leave it positive.
  const [a, b, , c, d] = absoluteTransform(node, graph)
  return {
    type: 'rotate',
    nodeId: node.id,
    center,
    startAngle: angleAround(center, point),
    origRotation: node.rotation,
    isFlipped: a * d - b * c < 0,
  }
}

export function handleRotateMove(
  editor: Editor,
  drag: RotateDrag,
  { page, shiftKey }: PointerSample,
): void {
  const swept = angleAround(drag.center, page) - drag.startAngle
  const angle = drag.origRotation + (drag.isFlipped ? -swept : swept)
  // Snaps the resulting rotation, not the swept angle: 160 turned by 45 gives 205, which snaps to
  // 210 and is previewed as −150.
  const snapped = shiftKey ? Math.round(angle / SNAP_STEP_DEGREES) * SNAP_STEP_DEGREES : angle
  editor.setRotationPreview({ nodeId: drag.nodeId, angle: toSignedDegrees(snapped) })
}

export function finishRotation(editor: Editor, { nodeId, origRotation }: RotateDrag): void {
  const preview = editor.state.rotationPreview
  // The preview is in signed degrees, so the old rotation is converted too: 270 and −90 must not
  // count as a change.
  if (preview && preview.angle !== toSignedDegrees(origRotation)) {
    editor.updateNode(nodeId, { rotation: preview.angle })
    editor.commitRotation(nodeId, origRotation)
  }
  editor.setRotationPreview(null)
}

/**
 * The result jumps at ±180. Going from 170 to −170 sweeps −340, which `toSignedDegrees` makes
 * equal to 20.
 */
function angleAround(center: PagePoint, { x, y }: PagePoint): number {
  return toDegrees(Math.atan2(y - center.y, x - center.x))
}

/** The same angle in [−180, 180). */
function toSignedDegrees(degrees: number): number {
  return normalizeDegrees(degrees + 180) - 180
}
