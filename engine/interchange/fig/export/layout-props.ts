/*
 * Writes a node's auto layout settings, both as a container and as an item of its parent, and its
 * size limits. A node with a recorded `fig.layout` starts from that record, in which
 * `recordedStack` replaces the fields made stale by edits; other nodes get `computedStack`.
 * Stretching by the parent is applied after either. `serializeLayoutProps` can also write to the
 * node's plugin data, so it has to run before that data is exported.
 */
import { isFlex } from '../../../document/graph/flow-children'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { definedEntries, keysOf } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import type { NodeChange, StackFields } from '../../kiwi/node-change'
import { exportCounterAlignItems, exportJustify, oneOf } from '../values/enums'
import { setOwnPluginData } from '../values/plugin-data'

/**
 * The third size can come only from a record, as `computedStack` writes just the first two.
 */
const STACK_SIZES = ['FIXED', 'RESIZE_TO_FIT', 'RESIZE_TO_FIT_WITH_IMPLICIT_SIZE']

/** A recorded stack field is stale once one of these node fields has been edited. */
const NODE_FIELDS: Record<keyof StackFields, readonly (keyof SceneNode)[]> = {
  stackMode: ['layoutMode'],
  stackSpacing: ['itemSpacing'],
  stackPadding: [],
  stackVerticalPadding: ['paddingTop'],
  stackHorizontalPadding: ['paddingLeft'],
  stackPaddingRight: ['paddingRight'],
  stackPaddingBottom: ['paddingBottom'],
  stackJustify: ['primaryAxisAlign'],
  stackPrimaryAlignItems: ['primaryAxisAlign'],
  stackCounterAlign: ['counterAxisAlign'],
  stackCounterAlignItems: ['counterAxisAlign'],
  stackPrimarySizing: ['primaryAxisSizing'],
  stackCounterSizing: ['counterAxisSizing'],
  stackWrap: ['layoutWrap'],
  // A recorded NaN means "the same as the gap".
  stackCounterSpacing: ['counterAxisSpacing', 'itemSpacing'],
  stackPositioning: ['layoutPositioning'],
  stackChildPrimaryGrow: ['layoutGrow'],
  stackChildAlignSelf: ['layoutAlignSelf'],
  bordersTakeSpace: ['strokesIncludedInLayout'],
  stackReverseZIndex: ['itemReverseZIndex'],
}

export function serializeLayoutProps(graph: SceneGraph, node: SceneNode): NodeChange {
  const { id, editedFields, fig } = node.source
  // A node with a source id and an unedited direction keeps its plugin data as it is.
  if (!id || editedFields.includes('layoutDirection')) {
    setOwnPluginData(node, 'layoutDirection', node.layoutDirection)
  }
  const stack = fig.layout ? recordedStack(node, fig.layout) : computedStack(node)
  if (isStretchedByParent(graph, node)) stack.stackChildAlignSelf = 'STRETCH'
  return definedEntries({
    minSize: sizeLimit(node.minWidth, node.minHeight, 0),
    maxSize: sizeLimit(node.maxWidth, node.maxHeight, Number.POSITIVE_INFINITY),
    ...stack,
  })
}

function sizeLimit(x: number | null, y: number | null, unlimited: number): NodeChange['minSize'] {
  // One limit is enough to write both axes: with only `minWidth` set to 40 the value is x 40 and y
  // 0, while a lone maximum leaves the other axis at infinity.
  return x === null && y === null ? undefined : { value: { x: x ?? unlimited, y: y ?? unlimited } }
}

/** The node's parent, if that places it by auto layout. */
export function flexParentOf(graph: SceneGraph, node: SceneNode): SceneNode | undefined {
  const parent = graph.getNode(node.parentId ?? '')
  return parent && isFlex(parent) && node.layoutPositioning !== 'ABSOLUTE' ? parent : undefined
}

/** The format has no STRETCH alignment on a container, so it is written on each child. */
function isStretchedByParent(graph: SceneGraph, node: SceneNode): boolean {
  // Only AUTO gives way to the parent. An alignment set on the child itself is kept.
  return (
    node.layoutAlignSelf === 'AUTO' && flexParentOf(graph, node)?.counterAxisAlign === 'STRETCH'
  )
}

function computedStack(node: SceneNode): StackFields {
  const item: StackFields = {
    stackReverseZIndex: node.itemReverseZIndex || undefined,
    stackPositioning: oneOf(node.layoutPositioning, ['ABSOLUTE']),
    stackChildPrimaryGrow: node.layoutGrow > 0 ? node.layoutGrow : undefined,
    stackChildAlignSelf: node.layoutAlignSelf === 'AUTO' ? undefined : node.layoutAlignSelf,
  }
  // Item fields are written for any node, container fields only for a flex one. An edit that turns
  // auto layout off thus leaves `stackMode` undefined, which also clears the recorded mode.
  if (!isFlex(node)) return item
  return {
    stackMode: node.layoutMode,
    stackSpacing: node.itemSpacing,
    stackVerticalPadding: node.paddingTop,
    stackHorizontalPadding: node.paddingLeft,
    stackPaddingBottom: node.paddingBottom,
    stackPaddingRight: node.paddingRight,
    stackPrimarySizing: node.primaryAxisSizing === 'HUG' ? 'RESIZE_TO_FIT' : 'FIXED',
    stackCounterSizing: node.counterAxisSizing === 'HUG' ? 'RESIZE_TO_FIT' : 'FIXED',
    stackPrimaryAlignItems: exportJustify(node.primaryAxisAlign),
    stackCounterAlignItems: exportCounterAlignItems(node.counterAxisAlign),
    stackWrap: oneOf(node.layoutWrap, ['WRAP']),
    stackCounterSpacing: node.counterAxisSpacing > 0 ? node.counterAxisSpacing : undefined,
    bordersTakeSpace: node.strokesIncludedInLayout,
    ...item,
  }
}

function recordedStack(node: SceneNode, recorded: StackFields): StackFields {
  // The record is spread first, so fields without a conversion below, such as `stackSpacing`, pass
  // through as recorded.
  const stack: StackFields = {
    ...recorded,
    stackMode: oneOf(recorded.stackMode, ['HORIZONTAL', 'VERTICAL', 'NONE']),
    stackCounterAlign: exportJustify(recorded.stackCounterAlign),
    stackJustify: exportJustify(recorded.stackJustify),
    stackPrimaryAlignItems: exportJustify(recorded.stackPrimaryAlignItems),
    stackCounterAlignItems: exportCounterAlignItems(recorded.stackCounterAlignItems),
    stackPrimarySizing: oneOf(recorded.stackPrimarySizing, STACK_SIZES),
    stackCounterSizing: oneOf(recorded.stackCounterSizing, STACK_SIZES),
    stackReverseZIndex: recorded.stackReverseZIndex || undefined,
  }
  const computed = computedStack(node)
  for (const field of keysOf(NODE_FIELDS)) {
    const isStale = NODE_FIELDS[field].some((name) => node.source.editedFields.includes(name))
    // An undefined computed value is assigned too, so an edit can remove a recorded field: after
    // `counterAxisSpacing` is set to 0, no `stackCounterSpacing` is left. `stackJustify` and
    // `stackCounterAlign` are never computed, so an edited alignment clears them and is carried by
    // `stackPrimaryAlignItems` or `stackCounterAlignItems`.
    if (isStale) Object.assign(stack, { [field]: computed[field] })
  }
  // Readers fall back from a missing right or bottom padding to the opposite side's.
  const { stackPadding, stackHorizontalPadding: left, stackVerticalPadding: top } = stack
  // This runs after the stale fields are replaced, so it compares with the left and top paddings
  // that are really written. With a left padding of 16 and no recorded right one, a right padding
  // of 16 is left out, but 0 is written, because readers would take 16 for it.
  stack.stackPaddingRight ??= unlessImplied(node.paddingRight, left ?? stackPadding)
  stack.stackPaddingBottom ??= unlessImplied(node.paddingBottom, top ?? stackPadding)
  return stack
}

/**
 * Without a `fallback` the default equals `padding`, so the result is undefined.
 */
function unlessImplied(padding: number, fallback = padding): number | undefined {
  return padding === fallback ? undefined : padding
}
