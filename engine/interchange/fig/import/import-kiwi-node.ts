/*
 * Maps one node change of a fig file to a flat set of scene node fields, without touching the
 * graph. Each group of fields comes from its own importer, and the results are spread into one
 * object, where a later spread wins over an earlier one with the same key. Geometry is imported
 * first because the strokes need its cap, join and dash pattern. The corner radius and layout grid
 * helpers are exported for use on their own, and they too read nothing but their argument.
 */
import { limitPointCount } from '../../../document/geometry/polygon-points'
import type { LayoutGrid } from '../../../document/records/paint'
import { definedEntries } from '../../../document/records/plain-data'
import type { NodeChanges } from '../../../document/records/scene-node'
import { guidRefToString } from '../../kiwi/guid'
import type { Blobs, NodeChange } from '../../kiwi/node-change'
import {
  importBlendMode,
  importBooleanOperation,
  importConstraint,
  importMaskType,
  importStyleType,
} from '../values/enums'
import { importExportSettings } from '../values/export-settings'
import { type ImportedNodeType, importedNodeType } from '../values/node-type'
import { importEffects, importPaints, importStrokes } from '../values/paints'
import { importPluginData, importRelaunchData } from '../values/plugin-data'
import { decomposeFigTransform } from '../values/transform'
import { importComponentFields } from './component-fields'
import { importGeometryFields } from './geometry-fields'
import { importLayoutFields } from './layout-fields'
import { figNodeSource } from './node-source'
import { importTextFields } from './text-fields'
import { importBoundVariables, importVariableModes } from './variable-bindings'

type ImportedNode = NodeChanges & { nodeType: ImportedNodeType }

/** Converts one change without its children. Absent fields take their defaults. */
export function importKiwiNode(change: NodeChange, blobs: Blobs): ImportedNode {
  // The type also serves as the name when the change has none. An empty stored name is kept, since
  // `??` replaces just null and undefined.
  const nodeType = importedNodeType(change)
  // Must run before the object below is built: `importStrokes` takes three of its values, and the
  // whole result is spread in later.
  const geometry = importGeometryFields(change, blobs)
  // The order of the spreads matters wherever two importers return the same key. Clipping needs an
  // explicit `frameMaskDisabled === false`, so a change without that field doesn't clip, and
  // neither does one with `resizeToFit`.
  return {
    nodeType,
    name: change.name ?? nodeType,
    source: figNodeSource(change, blobs),
    ...decomposeFigTransform(change),
    opacity: change.opacity ?? 1,
    visible: change.visible ?? true,
    locked: change.locked ?? false,
    expanded: true,
    autoRename: change.autoRename ?? true,
    blendMode: importBlendMode(change.blendMode),
    clipsContent: change.frameMaskDisabled === false && !change.resizeToFit,
    isMask: change.mask ?? false,
    maskType: importMaskType(change.maskType),
    maskIsOutline: change.maskIsOutline ?? false,
    fills: importPaints(change.fillPaints, change.size),
    strokes: importStrokes(
      change.strokePaints,
      change.strokeWeight,
      change.strokeAlign,
      geometry.strokeCap,
      geometry.strokeJoin,
      geometry.dashPattern,
    ),
    effects: importEffects(change.effects),
    layoutGrids: cloneLayoutGrids(change.layoutGrids),
    ...importStyleIds(change),
    ...importCornerRadii(change),
    ...geometry,
    ...definedEntries({
      booleanOperation: importBooleanOperation(change),
      pointCount: change.count && limitPointCount(change.count),
      starInnerRadius: change.starInnerScale,
    }),
    // The layout fields must follow the text fields, so that their `figmaDerivedLayout` wins.
    ...importTextFields(change, blobs),
    ...importLayoutFields(change),
    horizontalConstraint: importConstraint(change.horizontalConstraint),
    verticalConstraint: importConstraint(change.verticalConstraint),
    boundVariables: importBoundVariables(change),
    variableModes: importVariableModes(change),
    exportSettings: importExportSettings(change),
    pluginData: importPluginData(change),
    pluginRelaunchData: importRelaunchData(change),
    ...importComponentFields(change),
  }
}

/**
 * A corner without its own radius takes the common one, while an explicit 0 is kept. With
 * `cornerRadius` 8 and a top left radius of 0, the corners become 0, 8, 8 and 8.
 * `independentCorners` is copied from the file, not worked out from the four values.
 */
export function importCornerRadii(change: NodeChange): NodeChanges {
  const cornerRadius = change.cornerRadius ?? 0
  return {
    cornerRadius,
    topLeftRadius: change.rectangleTopLeftCornerRadius ?? cornerRadius,
    topRightRadius: change.rectangleTopRightCornerRadius ?? cornerRadius,
    bottomRightRadius: change.rectangleBottomRightCornerRadius ?? cornerRadius,
    bottomLeftRadius: change.rectangleBottomLeftCornerRadius ?? cornerRadius,
    independentCorners: change.rectangleCornerRadiiIndependent ?? false,
    cornerSmoothing: change.cornerSmoothing ?? 0,
  }
}

/**
 * The deep copy matters because `applySharedStyles` lets several changes share a style's grid
 * array. Without it, editing a grid on one node would also alter the others.
 */
export function cloneLayoutGrids(grids: LayoutGrid[] | undefined): LayoutGrid[] {
  return grids ? structuredClone(grids) : []
}

/**
 * A change that names no style type gets null here, not undefined.
 */
function importStyleIds(change: NodeChange): NodeChanges {
  return {
    fillStyleId: guidRefToString(change.styleIdForFill),
    strokeStyleId: guidRefToString(change.styleIdForStrokeFill),
    textStyleId: guidRefToString(change.styleIdForText),
    effectStyleId: guidRefToString(change.styleIdForEffect),
    gridStyleId: guidRefToString(change.styleIdForGrid),
    sharedStyleType: importStyleType(change.styleType) ?? null,
  }
}
