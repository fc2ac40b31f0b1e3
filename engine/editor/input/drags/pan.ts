/*
 * Scrolls the canvas by storing the pan and the pointer position at the press and adding the
 * pointer's whole travel to that pan.
 */
import type { Point } from '../../../document/records/point'
import type { Editor } from '../../create-editor'
import type { PointerSample } from '../pointer-sample'

export interface PanDrag {
  type: 'pan'
  startClient: Point
  startPan: Point
}

export function beginPan({ state }: Editor, { client }: PointerSample): PanDrag {
  return { type: 'pan', startClient: client, startPan: { x: state.panX, y: state.panY } }
}

export function handlePanMove(
  editor: Editor,
  { startClient, startPan }: PanDrag,
  { client }: PointerSample,
): void {
  // A pan of 50 becomes 80 when the pointer goes from 200 to 230, whatever moves came between.
  editor.state.panX = startPan.x + client.x - startClient.x
  editor.state.panY = startPan.y + client.y - startClient.y
  editor.requestRepaint()
}
