/*
 * Makes components and component sets out of the selection. Both commands ignore a selection that
 * doesn't qualify and leave the wrapping to `wrapSelectionInContainer`. For a set, the wrapper and
 * the properties derived from the component names are two edits, which a batch joins into one undo
 * step.
 */
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeChanges, SceneNode, SceneNodeType } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { select } from '../navigation/selection'
import { wrapSelectionInContainer } from '../structure/wrap'
import { changeDefinitions, newPropertyId } from './property-definitions'

const SET_LABEL = 'Create component set'

/** A single frame or group becomes the component itself; anything else is wrapped in a new one. */
export function createComponentFromSelection(context: EditorCommandContext): void {
  // A copy that also serves as the selection to restore on undo.
  const selection = [...context.state.selectedIds]
  const nodes = existingNodes(context.graph, selection)
  const only = nodes.length === 1 ? nodes[0] : undefined
  if (nodes.length === 0 || only?.type === 'COMPONENT') return
  if (only?.type !== 'FRAME' && only?.type !== 'GROUP') {
    wrapSelectionInContainer(context, 'COMPONENT', nodes)
    return
  }
  // Only the type changes: the node keeps its id, so undo can simply set the old type again.
  const setType = (type: SceneNodeType, selectedIds: readonly NodeId[]) => () => {
    context.graph.updateNode(only.id, { type })
    select(context, selectedIds)
  }
  context.undo.execute({
    label: 'Create component',
    forward: setType('COMPONENT', [only.id]),
    inverse: setType(only.type, selection),
  })
}

/** Names such as "Button/Primary/Large" turn into the variants' property values. */
export function createComponentSetFromComponents(context: EditorCommandContext): void {
  // This finishes any drag before the batch opens, so that the drag's entry stays out of the batch.
  finishEdits(context)
  const components = existingNodes(context.graph, context.state.selectedIds)
  if (components.length < 2 || components.some((node) => node.type !== 'COMPONENT')) return
  context.undo.runBatch(SET_LABEL, () => {
    const setId = wrapSelectionInContainer(context, 'COMPONENT_SET', components)
    if (setId) definePropertiesFromNames(context, setId, components)
  })
}

function definePropertiesFromNames(
  context: EditorCommandContext,
  setId: NodeId,
  components: readonly SceneNode[],
): void {
  // "Button/Primary/Large" gives the values Primary and Large. The first segment is the shared
  // name and is dropped.
  const variants = components.map(({ id, name }) => ({
    id,
    values: name
      .split('/')
      .slice(1)
      .map((segment) => segment.trim()),
  }))
  const count = variants[0]?.values.length
  // Values are matched by position, so all names need the same depth. A name without a slash has
  // no values. The set then stays without properties.
  if (!count || variants.some(({ values }) => values.length !== count)) return

  const definitions = Array.from({ length: count }, (_, index) => {
    // Duplicates collapse in order of first appearance, so the default is the first component's
    // value.
    const variantOptions = [...new Set(variants.map(({ values }) => values[index]!))]
    // The number counts from one: the second property is "Property 2".
    const name = index === 0 ? 'Variant' : `Property ${index + 1}`
    const defaultValue = variantOptions[0]!
    return { id: newPropertyId(), name, type: 'VARIANT' as const, defaultValue, variantOptions }
  })
  // The property values move out of the name into fields: "Button/Secondary/Large" is renamed to
  // "Secondary, Large".
  const variantChanges = variants.map(({ id, values }): [NodeId, NodeChanges] => [
    id,
    {
      name: values.join(', '),
      componentPropertyValues: Object.fromEntries(
        definitions.map(({ name }, index) => [name, values[index]!]),
      ),
    },
  ])
  changeDefinitions(context, SET_LABEL, setId, definitions, variantChanges)
}
