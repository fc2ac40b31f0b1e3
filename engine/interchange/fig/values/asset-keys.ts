import { type GuidText, guidToString } from '../../kiwi/guid'
import type { AssetReference } from '../../kiwi/values'

/** GUIDs by library key, both bare and as `versionedKey`. */
export type AssetKeyMap = ReadonlyMap<string, GuidText>

export function versionedKey(key: string, version: string | undefined): string {
  return version ? `${key}@${version}` : key
}

/** The GUID that a reference to a variable, variable set or style stands for. */
export function resolveVariableRef(
  reference: AssetReference | undefined,
  assetKeyMap?: AssetKeyMap,
): GuidText | undefined {
  if (reference?.guid) return guidToString(reference.guid)
  const { key, version } = reference?.assetRef ?? {}
  if (key === undefined) return undefined
  return assetKeyMap?.get(versionedKey(key, version)) ?? assetKeyMap?.get(key)
}
