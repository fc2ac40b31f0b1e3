import { type GuidText, guidToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { type AssetKeyMap, versionedKey } from '../values/asset-keys'

export type ChangeMap = ReadonlyMap<GuidText, NodeChange>

/** A message lists its changes in any order; these maps make a tree of them. */
export interface ChangeMaps {
  changeMap: ChangeMap
  parentMap: ReadonlyMap<GuidText, GuidText>
  /** Each parent's children, in drawing order. */
  childrenMap: ReadonlyMap<GuidText, readonly GuidText[]>
}

/** A later change with the same GUID replaces the earlier one in its place. */
export function indexFigChanges(changes: readonly NodeChange[]): ChangeMaps {
  const changeMap = new Map<GuidText, NodeChange>()
  const parentMap = new Map<GuidText, GuidText>()
  for (const change of changes) {
    if (!change.guid) continue
    const guid = guidToString(change.guid)
    changeMap.set(guid, change)
    if (change.parentIndex?.guid) parentMap.set(guid, guidToString(change.parentIndex.guid))
  }
  const childrenMap = new Map<GuidText, GuidText[]>()
  for (const [child, parent] of parentMap) {
    const children = childrenMap.get(parent)
    if (children) children.push(child)
    else childrenMap.set(parent, [child])
  }
  for (const [guid, children] of childrenMap) {
    const parent = changeMap.get(guid)
    if (parent) sortFigChildren(children, parent, changeMap)
  }
  return { changeMap, parentMap, childrenMap }
}

export function buildChangeMaps(changes: readonly NodeChange[]): ChangeMaps {
  return indexFigChanges(changes.filter(({ phase }) => phase !== 'REMOVED'))
}

export function buildAssetKeyMap(changeMap: ChangeMap): AssetKeyMap {
  const assetKeyMap = new Map<string, GuidText>()
  for (const [guid, { key, version, userFacingVersion }] of changeMap) {
    if (key === undefined) continue
    // A change without a version always takes the bare key; a versioned one only while it is free.
    if (version === undefined || !assetKeyMap.has(key)) assetKeyMap.set(key, guid)
    if (version !== undefined) assetKeyMap.set(versionedKey(key, version), guid)
    if (userFacingVersion !== undefined) assetKeyMap.set(versionedKey(key, userFacingVersion), guid)
  }
  return assetKeyMap
}

export function parentChangeOf(maps: ChangeMaps, guid: GuidText): NodeChange | undefined {
  return maps.changeMap.get(maps.parentMap.get(guid) ?? '')
}

/** Sorts by position key. In an auto layout, ties are broken by the main-axis offset. */
export function sortFigChildren(
  children: GuidText[],
  parent: NodeChange,
  changeMap: ChangeMap,
): void {
  const keyOf = (guid: GuidText) => changeMap.get(guid)?.parentIndex?.position ?? ''
  function offsetOf(guid: GuidText): number {
    const { m02 = 0, m12 = 0 } = changeMap.get(guid)?.transform ?? {}
    if (parent.stackMode === 'HORIZONTAL') return m02
    return parent.stackMode === 'VERTICAL' ? m12 : 0
  }
  children.sort((a, b) => {
    if (keyOf(a) === keyOf(b)) return offsetOf(a) - offsetOf(b)
    return keyOf(a) < keyOf(b) ? -1 : 1
  })
}
