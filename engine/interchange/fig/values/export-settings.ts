/*
 * Reads a node's export settings from a file change and stores them back on the node as JSON
 * plugin data. Import prefers the engine's own plugin data entry and falls back to the kiwi
 * `exportSettings` list. The entry can hold all five formats, whereas the kiwi list has no mapping
 * to "webp". Both paths pass scales through `clampExportScale`.
 */
import * as v from 'valibot'
import {
  clampExportScale,
  type ExportFormat,
  type ExportSetting,
} from '../../../document/records/export-setting'
import { readLiveRawField } from '../../../document/records/raw-fields'
import type { PluginDataEntry, SceneNode } from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiExportSettings } from '../../kiwi/values'
import { getOwnPluginData, isOwnEntry, parseOwnJson, setOwnPluginData } from './plugin-data'

const EXPORT_FORMATS: readonly ExportFormat[] = ['png', 'jpg', 'webp', 'svg', 'pdf']

/** The formats are listed in the order of the kiwi enum `ImageType`. */
const IMAGE_TYPE_FORMATS = [
  ['PNG', 'png'],
  ['JPEG', 'jpg'],
  ['SVG', 'svg'],
  ['PDF', 'pdf'],
] as const

export function isExportFormat(value: unknown): value is ExportFormat {
  return EXPORT_FORMATS.some((format) => format === value)
}

/**
 * One bad element fails the whole list, so the caller falls back instead of getting a partial
 * result. The `finite` check matters even for JSON, where a literal such as 1e999 parses to
 * Infinity.
 */
const ExportSettingsSchema = v.array(
  v.object({
    scale: v.pipe(v.number(), v.finite(), v.transform(clampExportScale)),
    format: v.custom<ExportFormat>(isExportFormat),
  }),
)

export function parseExportSettingsJson(text: string | undefined): ExportSetting[] | undefined {
  const result = v.safeParse(ExportSettingsSchema, parseOwnJson(text))
  return result.success ? result.output : undefined
}

/**
 * Accepts the enum as a name or as its number, which is the row's index: "SVG" and 2 both give
 * "svg". Other types give undefined.
 */
export function importImageType(type: KiwiExportSettings['imageType']): ExportFormat | undefined {
  return IMAGE_TYPE_FORMATS.find(([name], index) => type === name || type === index)?.[1]
}

export function importExportScale(constraint: KiwiExportSettings['constraint']): number {
  const isScale = constraint?.type === 'CONTENT_SCALE' || constraint?.type === 0
  return isScale && Number.isFinite(constraint.value) ? clampExportScale(constraint.value) : 1
}

export function importExportSettings(change: NodeChange): ExportSetting[] {
  // An entry that holds an empty list still wins over the kiwi list, because `??` falls through on
  // undefined but not on []. Kiwi settings with an unknown image type are dropped.
  return (
    parseExportSettingsJson(getOwnPluginData(change, 'exportSettings')) ??
    (change.exportSettings ?? []).flatMap(({ imageType, constraint }) => {
      const format = importImageType(imageType)
      return format ? [{ scale: importExportScale(constraint), format }] : []
    })
  )
}

export function hasExportSettingsPluginData(entries: readonly PluginDataEntry[]): boolean {
  return entries.some((entry) => isOwnEntry(entry, 'exportSettings'))
}

export function storeExportSettingsPluginData(node: SceneNode): void {
  const hasRawSettings = Array.isArray(readLiveRawField(node, 'exportSettings'))
  // Raw settings without an own entry are left as the source, so no entry is added that would take
  // precedence over them.
  if (hasRawSettings && !hasExportSettingsPluginData(node.pluginData)) return
  // Empty settings need an entry only to mask raw ones that the export writes back.
  const isNeeded = node.exportSettings.length > 0 || hasRawSettings
  setOwnPluginData(node, 'exportSettings', isNeeded ? JSON.stringify(node.exportSettings) : null)
}
