import type { NodeLookup, SceneNode } from '../records/scene-node'
import { childrenOf } from './traversal'

/** Whether the node is a row or a column, not a grid or a frame without auto layout. */
export function isFlex({ layoutMode }: SceneNode): boolean {
  return layoutMode === 'HORIZONTAL' || layoutMode === 'VERTICAL'
}

/** Hidden and absolutely positioned children take no space and keep their boxes. */
export function takesSpace(child: SceneNode): boolean {
  return child.visible && child.layoutPositioning !== 'ABSOLUTE'
}

export function flowChildren(graph: NodeLookup, frame: SceneNode): SceneNode[] {
  return childrenOf(graph, frame.id).filter(takesSpace)
}
