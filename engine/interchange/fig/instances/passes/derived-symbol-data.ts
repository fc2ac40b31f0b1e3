/*
 * Writes the sizes, transforms, stroke weights, glyphs and outlines stored for the inside of each
 * instance onto the nodes there. Each entry's path is resolved to a target, and the entry is
 * turned into field changes and applied as an override. Two id sets record which nodes changed and
 * which have a derived size of their own. Once all entries are applied, a last step carries the
 * results to the clones of the changed nodes and spares the box of clones in the sized set. The
 * glyph map and the set of outline overrides in the context are filled on the way, for other
 * passes to read.
 */
import { Matrix3 } from '../../../../document/geometry/matrix3'
import { isUpright, nodeLocalMatrix } from '../../../../document/geometry/node-transform'
import {
  copyGeometryPaths,
  type GeometryPath,
  scaleGeometryPaths,
} from '../../../../document/records/geometry-path'
import type { NodeId } from '../../../../document/records/node-id'
import { definedEntries, isEmpty, pickKeys } from '../../../../document/records/plain-data'
import type { Point } from '../../../../document/records/point'
import type { NodeChanges, SceneNode } from '../../../../document/records/scene-node'
import { copyDerivedTextGlyphs } from '../../../../document/records/text-style'
import {
  transformVectorNetwork,
  type VectorNetwork,
} from '../../../../document/records/vector-network'
import type { NodeChange } from '../../../kiwi/node-change'
import type { KiwiVector } from '../../../kiwi/values'
import { importFillGeometry, importGeometryPaths } from '../../import/geometry-fields'
import { importDerivedGlyphs } from '../../import/text-fields'
import { nonEmpty } from '../../values/non-empty'
import { decomposeFigTransform } from '../../values/transform'
import { applyOverride } from '../apply-override'
import { buildCloneIndex, forEachClone } from '../clone-index'
import { hasOutlines, type InstanceResolutionContext, importedInstances } from '../context'
import { BOX_FIELDS, differingFields, updateAsImport } from '../node-updates'
import { resolveOverridePath } from '../override-path'
import { textMetricProps } from './symbol-override-props'

/**
 * Absorbs rounding in the stored numbers: a box that ends at 100.005 still fits a parent 100 wide.
 */
const FIT_TOLERANCE = 0.01

/** The number of visible children by parent id, as first counted. */
type VisibleChildCounts = Map<NodeId, number>

/** Applies the geometry that the file stores for the inside of each instance as it was laid out. */
export function applyDerivedSymbolData(context: InstanceResolutionContext): void {
  const visibleChildCounts: VisibleChildCounts = new Map()
  const modifiedIds = new Set<NodeId>()
  const sizedIds = new Set<NodeId>()
  for (const [instanceId, change] of importedInstances(context)) {
    for (const entry of change.derivedSymbolData ?? []) {
      const targetId = resolveOverridePath(context, instanceId, entry.guidPath?.guids ?? [])
      const target = context.graph.getNode(targetId ?? '')
      if (!target) continue
      // An entry for the instance itself is not applied. It only marks the instance as sized, so
      // that propagation does not replace its box with that of its source.
      if (target.id === instanceId) {
        sizedIds.add(instanceId)
        continue
      }
      const props = derivedSymbolUpdates(context, visibleChildCounts, entry, target)
      if (props.figmaDerivedTextGlyphs)
        context.derivedGlyphs.set(target.id, props.figmaDerivedTextGlyphs)
      // Marks stored outlines, so that later copying and scaling of geometry leaves them as they
      // are.
      if (hasOutlines(entry)) context.geometryOverrideNodes.add(target.id)
      if (applyOverride(context, { targetId: target.id, props })) modifiedIds.add(target.id)
      // Holds even if the override changed nothing: the node still has its own size, which must
      // not be overwritten by a source's.
      if (entry.size) sizedIds.add(target.id)
    }
  }
  propagateDerivedUpdates(context, modifiedIds, sizedIds)
}

/**
 * Builds the changes for one entry without touching the graph. Fields for which the entry gives
 * nothing end up undefined and are filtered out, so the target keeps its values there.
 */
export function derivedSymbolUpdates(
  context: InstanceResolutionContext,
  visibleChildCounts: VisibleChildCounts,
  entry: NodeChange,
  target: SceneNode,
): NodeChanges {
  const { size, transform, strokeWeight: weight } = entry
  const placement: NodeChanges = size ? { width: size.x, height: size.y } : {}
  if (transform) {
    const currentSize = { x: target.width, y: target.height }
    // Splitting a transform into position, rotation and flips needs a size. If the entry has none,
    // the target's present size stands in.
    const decomposed = decomposeFigTransform({ size: size ?? currentSize, transform })
    Object.assign(placement, pickKeys(decomposed, ['x', 'y', 'rotation', 'flipX', 'flipY']))
  } else if (size) {
    Object.assign(placement, impliedPosition(context, visibleChildCounts, target, size))
  }
  // The box goes into the node's live fields and also into figmaDerivedLayout, where the layout
  // passes can tell derived values from others. An implied position is recorded there too.
  const derivedLayout = definedEntries(pickKeys(placement, BOX_FIELDS))
  return definedEntries({
    ...textMetricProps(entry),
    strokes:
      weight === undefined
        ? undefined
        : nonEmpty(target.strokes.map((stroke) => ({ ...stroke, weight }))),
    figmaDerivedTextGlyphs: nonEmpty(importDerivedGlyphs(entry.derivedTextData, context.blobs)),
    ...placement,
    figmaDerivedLayout: isEmpty(derivedLayout) ? undefined : derivedLayout,
    ...derivedGeometry(context, entry, target),
  })
}

/** The position of a node that a derived entry resizes without giving it a transform. */
function impliedPosition(
  { graph }: InstanceResolutionContext,
  visibleChildCounts: VisibleChildCounts,
  target: SceneNode,
  size: KiwiVector,
): Point | undefined {
  // The box of a turned or flipped node is stored upright, so changing only its size would move
  // its corner. Mapping the new center through the present matrix keeps the local origin in place,
  // and taking off half the size gives the upright position.
  if (!isUpright(target)) {
    const center = Matrix3.mapPoint(nodeLocalMatrix(target), { x: size.x / 2, y: size.y / 2 })
    return { x: center.x - size.x / 2, y: center.y - size.y / 2 }
  }
  const source = graph.getMainComponent(target.id)
  const parent = graph.getNode(target.parentId ?? '')
  // With no source or parent to compare with, only the size changes and the position stays.
  if (!source || !parent) return undefined
  const visibleCount =
    visibleChildCounts.get(parent.id) ??
    graph.getChildren(parent.id).filter((child) => child.visible).length
  visibleChildCounts.set(parent.id, visibleCount)
  const { x, y, width, height } = source
  // A lone visible child goes back to its source's position if the source's box fits the parent. A
  // source at 10, 10 of 80 by 20 ends at 90 and 30, so it fits a parent of 100 by 40 but not one
  // 85 wide. The test uses the source's size, not the derived one.
  const fits =
    Math.min(x, y) >= 0 &&
    x + width <= parent.width + FIT_TOLERANCE &&
    y + height <= parent.height + FIT_TOLERANCE
  return visibleCount === 1 && fits ? { x, y } : undefined
}

/**
 * Stored outlines win. Otherwise the target's present outlines are scaled by the ratio of new to
 * old size: 100 to 150 wide gives 1.5. This must run before the new size is written to the target,
 * or the ratio would be 1.
 */
function derivedGeometry(
  { blobs }: InstanceResolutionContext,
  entry: NodeChange,
  target: SceneNode,
): NodeChanges {
  const { size } = entry
  const { width, height, vectorNetwork } = target
  function scaled(paths: GeometryPath[]): GeometryPath[] | undefined {
    // Prevents a division by zero for targets without width or height.
    if (!size || width <= 0 || height <= 0) return undefined
    return nonEmpty(scaleGeometryPaths(paths, size.x / width, size.y / height))
  }
  return {
    fillGeometry:
      nonEmpty(importFillGeometry(entry, blobs, vectorNetwork)) ?? scaled(target.fillGeometry),
    strokeGeometry:
      nonEmpty(importGeometryPaths(entry.strokeGeometry, blobs)) ?? scaled(target.strokeGeometry),
    vectorNetwork:
      size && vectorNetwork?.vertices.length ? stretchNetwork(vectorNetwork, size) : undefined,
  }
}

/** Scales the network from its top left vertex until its vertices span the size. */
function stretchNetwork(network: VectorNetwork, size: KiwiVector): VectorNetwork {
  function stretchAxis(axis: 'x' | 'y') {
    const values = network.vertices.map((vertex) => vertex[axis])
    const min = values.reduce((a, b) => Math.min(a, b))
    const extent = values.reduce((a, b) => Math.max(a, b)) - min
    // A straight horizontal or vertical line has no extent on one axis. It keeps scale 1 there
    // instead of dividing by zero.
    const scale = extent === 0 ? 1 : size[axis] / extent
    // The offset keeps the lowest vertex in place. Vertices from 10 to 30 with size 40 give scale
    // 2 and offset -10, so 10 stays at 10 and 30 moves to 50.
    return { scale, offset: min * (1 - scale) }
  }
  const [x, y] = [stretchAxis('x'), stretchAxis('y')]
  return transformVectorNetwork([x.scale, 0, x.offset, 0, y.scale, y.offset], network)
}

function propagateDerivedUpdates(
  context: InstanceResolutionContext,
  modifiedIds: ReadonlySet<NodeId>,
  sizedIds: ReadonlySet<NodeId>,
): void {
  if (modifiedIds.size === 0) return
  const { graph } = context
  const index = buildCloneIndex(graph, context.activeNodeIds)
  forEachClone(graph, index, modifiedIds, (source, clone) => {
    const changes = sizedIds.has(clone.id)
      ? derivedPositionFrom(source, clone)
      : derivedBoxFrom(context, source, clone)
    if (!isEmpty(changes)) updateAsImport(graph, clone.id, changes)
  })
}

/** Copies only the source's position, for a clone that has a derived size of its own. */
function derivedPositionFrom({ figmaDerivedLayout }: SceneNode, clone: SceneNode): NodeChanges {
  if (clone.type !== 'INSTANCE' || !figmaDerivedLayout) return {}
  const position = definedEntries(pickKeys(figmaDerivedLayout, ['x', 'y']))
  // The order of the spreads decides: the clone's derived fields win over the source's, but the
  // source's position wins over both. A source with x 5 and width 80 and a clone with x 0 and
  // width 60 give x 5 and width 60.
  return {
    ...position,
    figmaDerivedLayout: { ...figmaDerivedLayout, ...clone.figmaDerivedLayout, ...position },
  }
}

function derivedBoxFrom(
  context: InstanceResolutionContext,
  source: SceneNode,
  clone: SceneNode,
): NodeChanges {
  const changes = differingFields(source, clone, BOX_FIELDS)
  // Outlines that the file stores for this very clone are kept. Otherwise they are copied, to go
  // with the copied box.
  if (!context.geometryOverrideNodes.has(clone.id)) {
    changes.fillGeometry = copyGeometryPaths(source.fillGeometry)
    changes.strokeGeometry = copyGeometryPaths(source.strokeGeometry)
  }
  // Glyphs and derived layout belong to one particular text. On a clone with another text they
  // would draw the wrong letters, so only box and outlines are passed on.
  if (source.text !== clone.text) return changes
  const { figmaDerivedTextGlyphs: glyphs, figmaDerivedLayout: layout } = source
  if (glyphs?.length) changes.figmaDerivedTextGlyphs = copyDerivedTextGlyphs(glyphs)
  if (layout) changes.figmaDerivedLayout = { ...layout }
  return changes
}
