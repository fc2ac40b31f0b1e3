import type { Matrix3 } from '../../../document/geometry/matrix3'
import { absoluteTransform, type HandleName } from '../../../document/geometry/node-transform'
import { normalizeDegrees, toDegrees } from '../../../document/geometry/rotation'
import type { PagePoint } from '../../../document/records/point'
import type { Editor } from '../../create-editor'
import { isProtected, singleSelectedNode } from '../tool-context'
import { resizeCursorForAngle, rotateCursorForAngle } from './cursor-images'
import {
  type CornerName,
  HANDLE_DIRECTIONS,
  handleZoom,
  hitTestResizeHandle,
  hitTestRotationZone,
} from './hit-test-handles'

/** The unrotated rotation arrow is drawn for the top-left corner, which points this way. */
const ROTATE_IMAGE_ANGLE = 225

/** Locked nodes show the cursor too, although a press won't resize them. */
export function resizeCursorAtPoint(editor: Editor, point: PagePoint): string | null {
  const { graph } = editor
  const node = singleSelectedNode(editor)
  if (!node || isProtected(editor, node)) return null
  const handle = hitTestResizeHandle(point, node, graph, handleZoom(editor))
  return handle && resizeCursorForAngle(resizeCursorAngle(handle, absoluteTransform(node, graph)))
}

export function rotateCursorAtPoint(editor: Editor, point: PagePoint): string | null {
  const { graph } = editor
  const node = singleSelectedNode(editor)
  if (!node || isProtected(editor, node)) return null
  const corner = hitTestRotationZone(point, node, graph, handleZoom(editor))
  return corner && rotateCursorForCorner(corner, absoluteTransform(node, graph))
}

/** The handle's outward direction on the screen, in degrees clockwise from the x axis. */
function resizeCursorAngle(handle: HandleName, [a, b, , c, d]: Matrix3): number {
  const { x, y } = HANDLE_DIRECTIONS[handle]
  return normalizeDegrees(toDegrees(Math.atan2(c * x + d * y, a * x + b * y)))
}

function rotateCursorForCorner(corner: CornerName, transform: Matrix3): string {
  return rotateCursorForAngle(resizeCursorAngle(corner, transform) - ROTATE_IMAGE_ANGLE)
}
