/*
 * Builds the list of a font picker from machine and manifest fonts, and narrows it by a query. A
 * manifest font is left out when a machine entry has the same family value, so a family shared by
 * both lists appears once, as the local one.
 */
import type { FontManifest, LayerFont } from '../../contract/font-manifest'
import { isLocalFontId, parseLocalFontId } from './local-font-id'

export interface FontPickerOption {
  id: string
  family: string
  label: string
  /** Installed on this machine. */
  local: boolean
}

/** Machine families first, then the manifest's. */
export function buildFontPickerOptions(
  manifest: FontManifest,
  machineEntries: readonly LayerFont[],
): FontPickerOption[] {
  const others = withoutFamilies(manifest.fonts, machineEntries)
  return [
    ...machineEntries.map((font) => toOption(font, true)),
    ...sortHanFamiliesFirst(others).map((font) => toOption(font, isLocalFontId(font.family))),
  ]
}

export function withoutFamilies(
  fonts: readonly LayerFont[],
  excluded: readonly LayerFont[],
): LayerFont[] {
  const families = new Set(excluded.map(({ family }) => family))
  return fonts.filter(({ family }) => !families.has(family))
}

export function sortHanFamiliesFirst(fonts: readonly LayerFont[]): LayerFont[] {
  // The family is tested only when the display name is empty.
  const hasHanName = (font: LayerFont) => /\p{Script=Han}/u.test(font.display_name || font.family)
  // Two filters keep the given order within each group.
  return [...fonts.filter(hasHanName), ...fonts.filter((font) => !hasHanName(font))]
}

export function filterFontOptions(options: FontPickerOption[], query: string): FontPickerOption[] {
  // A blank query becomes an empty needle, which matches every option.
  const needle = query.trim().toLocaleLowerCase()
  return options.filter(({ family, label }) =>
    [family, label].some((text) => text.toLocaleLowerCase().includes(needle)),
  )
}

function toOption({ id, family, display_name }: LayerFont, local: boolean): FontPickerOption {
  return { id, family, label: display_name || (parseLocalFontId(family) ?? family), local }
}
