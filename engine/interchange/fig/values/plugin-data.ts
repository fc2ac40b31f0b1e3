import {
  ENGINE_PLUGIN_ID,
  type PluginDataEntry,
  type PluginRelaunchEntry,
  type SceneNode,
} from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'

/** Node fields that the format has no place for travel as the engine's own plugin data. */
type OwnKey =
  | 'boundVariables'
  | 'exportSettings'
  | 'nodeType'
  | 'textAutoResize'
  | 'textDirection'
  | 'layoutDirection'

export function getOwnPluginData({ pluginData }: NodeChange, key: OwnKey): string | undefined {
  return pluginData?.find((entry) => entry.pluginID === ENGINE_PLUGIN_ID && entry.key === key)
    ?.value
}

/** Undefined for text that is not JSON, which counts as no entry. */
export function parseOwnJson(text: string | undefined): unknown {
  try {
    return text ? JSON.parse(text) : undefined
  } catch {
    return undefined
  }
}

export function isOwnEntry(entry: PluginDataEntry, key: OwnKey): boolean {
  return entry.pluginId === ENGINE_PLUGIN_ID && entry.key === key
}

/** Writes to the record directly, without an event or an edit. Null removes the entry. */
export function setOwnPluginData(node: SceneNode, key: OwnKey, value: string | null): void {
  const others = node.pluginData.filter((entry) => !isOwnEntry(entry, key))
  node.pluginData =
    value === null ? others : [...others, { pluginId: ENGINE_PLUGIN_ID, key, value }]
}

export function importPluginData({ pluginData = [] }: NodeChange): PluginDataEntry[] {
  return pluginData.map(({ pluginID = '', key = '', value = '' }) => ({
    pluginId: pluginID,
    key,
    value,
  }))
}

export function importRelaunchData({ pluginRelaunchData = [] }: NodeChange): PluginRelaunchEntry[] {
  return pluginRelaunchData.map(({ pluginID = '', command = '', message = '', isDeleted }) => ({
    pluginId: pluginID,
    command,
    message,
    isDeleted: isDeleted ?? false,
  }))
}

export function exportPluginData(entries: PluginDataEntry[]): NodeChange['pluginData'] {
  return entries.map(({ pluginId, ...entry }) => ({ pluginID: pluginId, ...entry }))
}

export function exportRelaunchData(
  entries: PluginRelaunchEntry[],
): NodeChange['pluginRelaunchData'] {
  return entries.map(({ pluginId, ...entry }) => ({ pluginID: pluginId, ...entry }))
}
