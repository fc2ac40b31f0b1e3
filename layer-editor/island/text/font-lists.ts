/*
 * Merges the font families from the manifest, the machine and the selected text into the lists
 * that the picker and the weight lookup need. `fontPickerSource` is the base: the picker's rows
 * come from it directly, and `familyLookupList` adds the machine's families for `fontState`. The
 * lists are built anew from the store and the selection on each call.
 */
import type { FontManifest, LayerFont } from '../../../contract/font-manifest'
import {
  buildFontPickerOptions,
  type FontPickerOption,
  filterFontOptions,
  withoutFamilies,
} from '../../fonts/font-picker-options'
import { parseLocalFontId } from '../../fonts/local-font-id'
import { describeFontState, type FontState } from '../../text-style/font-state'
import type { Island } from '../island'
import { selectedNode } from '../selection'
import { textSelectionInfo } from './text-selection-info'

/** The families to look up weights in: the machine's, the manifest's and the selected text's. */
export function familyLookupList(island: Island): FontManifest {
  const { version, fonts } = fontPickerSource(island)
  const machineFonts = machineEntries(island)
  // A family in both lists is taken from the machine's, so that a lookup meets it once.
  return { version, fonts: [...machineFonts, ...withoutFamilies(fonts, machineFonts)] }
}

/** The manifest, plus the selected text's family when that is listed nowhere. */
export function fontPickerSource(island: Island): FontManifest {
  const { version, fonts } = island.fontManifest
  // A text in a family that neither the manifest nor the machine lists adds one entry, so the
  // picker can still show the current font.
  const unlisted = withoutFamilies(documentEntries(island), [...fonts, ...machineEntries(island)])
  return { version, fonts: [...fonts, ...unlisted] }
}

/** The picker's rows, filtered by `fontSearchText`. */
export function fontPickerOptions(island: Island): FontPickerOption[] {
  const options = buildFontPickerOptions(fontPickerSource(island), machineEntries(island))
  return filterFontOptions(options, island.store.getState().fontSearchText)
}

/** The row of a family, whatever the search text. */
export function fontPickerOption(island: Island, family: string): FontPickerOption {
  const only = (fonts: LayerFont[]) => fonts.filter((font) => font.family === family)
  const { version, fonts } = fontPickerSource(island)
  const [option] = buildFontPickerOptions(
    { version, fonts: only(fonts) },
    only(machineEntries(island)),
  )
  // A family that no source knows gets a row with its own name as the label.
  return option ?? { id: family, family, label: family, local: false }
}

/** Null unless a text is selected. */
export function fontState(island: Island): FontState | null {
  const info = textSelectionInfo(island)
  return info && describeFontState(info.summary, familyLookupList(island), island.store.getState())
}

function machineEntries(island: Island): LayerFont[] {
  const { localFontsEnabled, localFontEntries } = island.store.getState()
  // While machine fonts are off, entries in the store don't count.
  return localFontsEnabled ? localFontEntries : []
}

function documentEntries(island: Island): LayerFont[] {
  const node = selectedNode(island)
  const summary = textSelectionInfo(island, node)?.summary
  if (!node || !summary) return []
  // With several families in the selection, the node's own one stands for them.
  const family = summary.fontFamily.mixed ? node.fontFamily : summary.fontFamily.value
  // Null for a family that isn't a machine font: it is then shown under its own name and lists the
  // selection's weight.
  const machineName = parseLocalFontId(family)
  return [
    {
      id: family,
      family,
      display_name: machineName ?? family,
      fallback: 'sans-serif',
      license: 'document',
      weights: machineName ? [] : [summary.fontWeight.value],
      sources: [],
    },
  ]
}
