/*
 * Replaces the selected siblings with one vector, built from their filled shapes or from their
 * strokes. The exported commands differ in label, in the function that computes the vector and in
 * which nodes they accept; `replaceWithVector` does the rest. It settles pending edits, checks the
 * selection and computes the vector before it touches the graph, so giving up leaves the nodes as
 * they were.
 */
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { hasStrokesInTree, isFlattenableNode } from '../../../render/outline/outline-support'
import { flattenVectorProps, outlineStrokeVectorProps } from '../../../render/outline/vector-props'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { commitReplacement } from '../history/replacement-entry'
import { recordDeletedEntries } from './delete'
import { commonParentOfSelection, lowestIndex } from './siblings'

// Each command here needs a renderer and returns the new vector's id, or null if nothing changed.

export function flattenSelected(context: EditorCommandContext): NodeId | null {
  return replaceWithVector(context, 'Flatten', flattenVectorProps)
}

export function outlineTextSelected(context: EditorCommandContext): NodeId | null {
  const isText = ({ type }: SceneNode) => type === 'TEXT'
  return replaceWithVector(context, 'Outline text', flattenVectorProps, isText)
}

export function outlineStrokeSelected(context: EditorCommandContext): NodeId | null {
  // Looks at descendants too, so a group without strokes of its own qualifies through a stroked
  // child.
  const isStroked = (node: SceneNode) => hasStrokesInTree(node, context.graph)
  return replaceWithVector(context, 'Outline stroke', outlineStrokeVectorProps, isStroked)
}

function replaceWithVector(
  context: EditorCommandContext,
  label: string,
  vectorPropsOf: typeof flattenVectorProps,
  accepts: (node: SceneNode) => boolean = () => true,
): NodeId | null {
  finishEdits(context)
  const { graph } = context
  const renderer = context.getRenderer()
  const siblings = commonParentOfSelection(context)
  if (!renderer || !siblings) return null
  const { nodes, parent } = siblings
  // One unsuitable node rejects the whole selection; it is not skipped.
  if (!nodes.every((node) => accepts(node) && isFlattenableNode(node, graph))) return null
  const props = vectorPropsOf({ ...renderer.resources, text: renderer.text, graph }, nodes)
  if (!props) return null

  const replaced = recordDeletedEntries(graph, nodes)
  const { id } = graph.createNode('VECTOR', parent.id, { ...props, name: label })
  // The vector takes the place of the bottommost original. With children a, b, c and b and c
  // selected, it goes to index 1, directly above a.
  graph.reorderChild(id, parent.id, lowestIndex(siblings))
  commitReplacement(context, { label, addedIds: [id], replaced, layoutId: parent.id })
  return id
}
