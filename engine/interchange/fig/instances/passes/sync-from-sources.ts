/*
 * Brings clones into line with their main components, and nodes into line with the number
 * variables bound to them. `propagateFills` and `syncChildPlacement` build pairs of source and
 * clone and repeat over them until a round changes nothing. `syncTextFromComponents` needs no
 * rounds, as it settles a node's source before the node. The functions compare before they write,
 * so nodes that already agree get no update.
 */
import type { SceneGraph } from '../../../../document/graph/scene-graph'
import { markCopyOrigin, sameCopyOrigin } from '../../../../document/records/copy-origin'
import type { NodeId } from '../../../../document/records/node-id'
import { copyPaints } from '../../../../document/records/paint'
import { isEmpty, keysOf, pickKeys, valuesEqual } from '../../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../../document/records/scene-node'
import { copyDerivedTextGlyphs, copyStyleRuns } from '../../../../document/records/text-style'
import { variableValuePatch } from '../../values/variable-fields'
import { differingFields } from '../node-updates'
import { nodesInScope, type Scope } from '../scope'
import { childPairs } from '../tree-walks'

/** Each round moves values one link along a component chain; the limit stops cycles. */
const MAX_ROUNDS = 10

type Pair = [source: SceneNode, clone: SceneNode]

/**
 * If C copies B and B copies A, and the pair of C comes first, round one updates B, round two
 * updates C and round three finds nothing to do. `changesFor` must return an empty object for
 * equal nodes, or all the rounds run. The pairs are built once, so their node objects have to show
 * the updates.
 */
function updateUntilStable(
  graph: SceneGraph,
  pairs: readonly Pair[],
  changesFor: (...pair: Pair) => NodeChanges,
): void {
  for (let round = 0, hasChanged = true; hasChanged && round < MAX_ROUNDS; round++) {
    hasChanged = false
    for (const [source, clone] of pairs) {
      const changes = changesFor(source, clone)
      if (isEmpty(changes)) continue
      graph.updateNode(clone.id, changes)
      hasChanged = true
    }
  }
}

function clonesWithSources(graph: SceneGraph, scope: Scope): Pair[] {
  return nodesInScope(graph, scope).flatMap((clone): Pair[] => {
    const source = graph.getMainComponent(clone.id)
    return source ? [[source, clone]] : []
  })
}

export function propagateFills(
  graph: SceneGraph,
  keepIds: ReadonlySet<NodeId>,
  scope: Scope,
): void {
  // A kept clone still takes the fills of a source that is itself kept.
  const pairs = clonesWithSources(graph, scope).filter(
    ([source, clone]) => !keepIds.has(clone.id) || keepIds.has(source.id),
  )
  updateUntilStable(graph, pairs, (source, clone) =>
    valuesEqual(source.fills, clone.fills) ? {} : { fills: copyPaints(source.fills) },
  )
}

export function syncChildPlacement(graph: SceneGraph, scope: Scope): void {
  // Children are paired only where instance and source have equally many. A pair whose override
  // keys differ is dropped; if either node has no key, the pair stays.
  const pairs = clonesWithSources(graph, scope)
    .filter(([a, b]) => b.type === 'INSTANCE' && a.childIds.length === b.childIds.length)
    .flatMap(([source, instance]) => childPairs(graph, source, instance))
    .filter(([a, b]) => !a.overrideKey || !b.overrideKey || a.overrideKey === b.overrideKey)
  // A hidden source hides its clone, but a visible source does not show a clone that is hidden.
  updateUntilStable(graph, pairs, (source, clone) =>
    differingFields(source, clone, source.visible ? ['x', 'y'] : ['x', 'y', 'visible']),
  )
}

/** The fields that a clone inherits from a source with the same text. */
export function textLookOf(source: SceneNode): NodeChanges {
  const glyphs = source.figmaDerivedTextGlyphs
  return {
    width: source.width,
    height: source.height,
    fills: copyPaints(source.fills),
    styleRuns: copyStyleRuns(source.styleRuns),
    figmaDerivedTextGlyphs: glyphs && markCopyOrigin(glyphs, copyDerivedTextGlyphs(glyphs)),
  }
}

export function syncTextFromComponents(graph: SceneGraph, scope: Scope): void {
  const visited = new Set<NodeId>()
  function sync(node: SceneNode): void {
    if (node.type !== 'TEXT' || visited.has(node.id)) return
    // Marked before the recursion, so that sources that lead back to this node end it.
    visited.add(node.id)
    const source = graph.getMainComponent(node.id)
    if (source?.type !== 'TEXT') return
    sync(source)
    // With another text, the source's size, style runs and glyphs would not fit the node's
    // characters.
    if (source.text === node.text && !hasSameLook(source, node)) {
      graph.updateNode(node.id, textLookOf(source))
    }
  }
  for (const node of nodesInScope(graph, scope)) sync(node)
}

/**
 * Glyphs are compared by the origin that `textLookOf` marks on its copy, not by content. If just
 * one node has glyphs, the looks differ.
 */
function hasSameLook(a: SceneNode, b: SceneNode): boolean {
  const [glyphsA, glyphsB] = [a.figmaDerivedTextGlyphs, b.figmaDerivedTextGlyphs]
  return (
    a.width === b.width &&
    a.height === b.height &&
    valuesEqual(a.fills, b.fills) &&
    valuesEqual(a.styleRuns, b.styleRuns) &&
    (glyphsA && glyphsB ? sameCopyOrigin(glyphsA, glyphsB) : glyphsA === glyphsB)
  )
}

export function applyBoundNumberVariables(graph: SceneGraph, scope: Scope): void {
  for (const node of nodesInScope(graph, scope)) {
    const changes: NodeChanges = {}
    for (const [field, variableId] of Object.entries(node.boundVariables)) {
      // A variable without a number leaves its field alone.
      const value = graph.resolveNumberVariableForNode(node.id, variableId)
      if (value !== undefined) Object.assign(changes, variableValuePatch(field, value))
    }
    // Setting a font size that the text already has would clear its glyphs.
    const changed = keysOf(changes).filter((field) => changes[field] !== node[field])
    if (changed.length > 0) graph.updateNode(node.id, pickKeys(changes, changed))
  }
}
