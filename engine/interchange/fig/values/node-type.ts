/*
 * Maps node types between the file's names and the engine's. Several engine types share the file's
 * FRAME, so import tells them apart by plugin data, variant definitions and layout fields, while
 * export merges them again. Unknown types become rectangles in both directions.
 */
import { SCENE_NODE_TYPES, type SceneNodeType } from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'
import { oneOf } from './enums'
import { getOwnPluginData } from './plugin-data'

/** "DOCUMENT" and "VARIABLE" changes never become nodes. */
export type ImportedNodeType = SceneNodeType | 'DOCUMENT' | 'VARIABLE'

const FIG_NODE_TYPE_MAP = new Map<string | undefined, ImportedNodeType>([
  ...SCENE_NODE_TYPES.filter((type) => type !== 'POLYGON').map((type) => [type, type] as const),
  ['REGULAR_POLYGON', 'POLYGON'],
  ['SYMBOL', 'COMPONENT'],
  ['DOCUMENT', 'DOCUMENT'],
  ['VARIABLE', 'VARIABLE'],
])

export function sceneTypeFromFigType(type: string | undefined): ImportedNodeType {
  return FIG_NODE_TYPE_MAP.get(type) ?? 'RECTANGLE'
}

export function hasVariantPropDefs(change: NodeChange): boolean {
  return change.componentPropDefs?.some(({ type }) => type === 'VARIANT') ?? false
}

/** The format writes groups and component sets as frames. */
export function importedNodeType(change: NodeChange): ImportedNodeType {
  // This entry comes first because the file type alone is just FRAME, and a set may have no
  // variant definitions to reveal it.
  if (getOwnPluginData(change, 'nodeType') === 'COMPONENT_SET') return 'COMPONENT_SET'
  const type = sceneTypeFromFigType(change.type)
  if (type !== 'FRAME') return type
  if (hasVariantPropDefs(change)) return 'COMPONENT_SET'
  // A frame that resizes to fit but has a stack mode stays a frame. An absent stack mode counts as
  // NONE.
  return change.resizeToFit && (change.stackMode ?? 'NONE') === 'NONE' ? 'GROUP' : 'FRAME'
}

export function mapToFigmaType(type: SceneNodeType): string {
  if (type === 'POLYGON') return 'REGULAR_POLYGON'
  if (type === 'COMPONENT') return 'SYMBOL'
  if (type === 'GROUP' || type === 'COMPONENT_SET') return 'FRAME'
  return oneOf(type, SCENE_NODE_TYPES) ?? 'RECTANGLE'
}
