/*
 * Finds the color behind a variable reference by reading the raw node changes and following
 * aliases from variable to variable. `withColorVariables` installs such a resolver as state shared
 * with the paint importer and removes it when the callback ends, even by an exception. The
 * callback must therefore do its work synchronously, and calls must not be nested, since the inner
 * one would clear the resolver of the outer.
 */
import type { Color } from '../../../document/records/color'
import { type GuidText, guidRefToString, guidValueToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { ChangeMap } from '../import/change-maps'
import { type AssetKeyMap, resolveVariableRef } from '../values/asset-keys'
import {
  type ColorVariableResolver,
  importColor,
  setColorVariableResolver,
} from '../values/paint-color'

/**
 * Ends alias cycles. Depth starts at 0, so a chain may read eleven variables before it gives
 * undefined.
 */
const MAX_ALIAS_DEPTH = 10

/** While the callback runs, imported paints take their colors from the variables bound to them. */
export function withColorVariables(
  changeMap: ChangeMap,
  assetKeyMap: AssetKeyMap,
  callback: () => void,
): void {
  setColorVariableResolver(createColorVariableResolver(changeMap, assetKeyMap))
  try {
    callback()
  } finally {
    setColorVariableResolver(null)
  }
}

/** Reads variables from the node changes: paints are imported before the graph has variables. */
export function createColorVariableResolver(
  changeMap: ChangeMap,
  assetKeyMap: AssetKeyMap,
): ColorVariableResolver {
  // The default is the first mode of the set, which is found through `variableSetID` or else
  // through the variable's parent.
  function defaultModeOf({ variableSetID, parentIndex }: NodeChange): GuidText | null {
    const set = changeMap.get(guidRefToString(variableSetID) ?? guidRefToString(parentIndex) ?? '')
    return set?.type === 'VARIABLE_SET' ? guidValueToString(set.variableSetModes?.[0]?.id) : null
  }

  function resolve(
    guid: GuidText | undefined,
    mode: GuidText | null,
    depth: number,
  ): Color | undefined {
    const variable = changeMap.get(guid ?? '')
    if (variable?.type !== 'VARIABLE' || depth > MAX_ALIAS_DEPTH) return undefined
    const entries = variable.variableDataValues?.entries ?? []
    const entryIn = (modeId: GuidText | null) =>
      modeId ? entries.find(({ modeID }) => guidValueToString(modeID) === modeId) : undefined
    // The wanted mode comes first, then the set's default, then whatever entry is listed first.
    const entry = entryIn(mode) ?? entryIn(defaultModeOf(variable)) ?? entries[0]
    const { colorValue, alias } = entry?.variableData?.value ?? {}
    if (colorValue) return importColor(colorValue)
    // The alias target is read in the mode of the chosen entry. If the target has no value for
    // that mode, it falls back to its own default.
    return resolve(
      resolveVariableRef(alias, assetKeyMap),
      guidValueToString(entry?.modeID),
      depth + 1,
    )
  }

  return (reference) => resolve(resolveVariableRef(reference, assetKeyMap), null, 0)
}
