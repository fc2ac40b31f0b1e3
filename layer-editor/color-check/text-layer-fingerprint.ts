/*
 * Reduces a text layer and its ancestors to one JSON string, so that its state at two moments can
 * be compared with `===`.
 */
import type { SceneGraph } from '../../engine/document/graph/scene-graph'
import { ancestorsOf } from '../../engine/document/graph/traversal'
import type { SceneNode } from '../../engine/document/records/scene-node'

/**
 * Moving, rotating or fading an ancestor changes how the text appears while the text's own fields
 * stay the same.
 */
const ANCESTOR_FIELDS = ['id', 'x', 'y', 'rotation', 'opacity', 'parentId'] as const
const TEXT_FIELDS = [
  'text',
  'x',
  'y',
  'width',
  'height',
  'rotation',
  'parentId',
  'opacity',
  'fontFamily',
  'fontSize',
  'fontWeight',
  'italic',
  'lineHeight',
  'letterSpacing',
  'textAlignHorizontal',
  'textAlignVertical',
  'leadingTrim',
  'fills',
  'strokes',
  'effects',
  'styleRuns',
  'textDecoration',
] as const

/** Changes with the text's look or place, also during a drag, which emits no editor event. */
export function textLayerFingerprint(node: SceneNode, graph: SceneGraph): string {
  const ancestors = ancestorsOf(graph, node.id).map((ancestor) =>
    ANCESTOR_FIELDS.map((field) => ancestor[field]),
  )
  // The field lists fix the order, so equal values give equal strings.
  return JSON.stringify([ancestors, ...TEXT_FIELDS.map((field) => node[field])])
}
