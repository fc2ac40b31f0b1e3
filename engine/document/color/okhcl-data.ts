/*
 * Reads OKLCH colors from plugin data entries and removes those that a paint change has made
 * outdated. Each entry names a paint by kind and list index, and lookups return the first valid
 * match. Entries that fail validation are ignored by lookups but kept when outdated ones are
 * dropped.
 */
import * as v from 'valibot'
import { valuesEqual } from '../records/plain-data'
import {
  ENGINE_PLUGIN_ID,
  type NodeChanges,
  type NodeFields,
  type PluginDataEntry,
  type SceneNode,
} from '../records/scene-node'

const OKHCL_PLUGIN_KEY = 'okhcl'

const okhclColorDataSchema = v.object({
  version: v.literal(1),
  kind: v.picklist(['fill', 'stroke']),
  index: v.number(),
  color: v.object({
    h: v.number(),
    c: v.number(),
    l: v.number(),
    a: v.fallback(v.optional(v.number()), undefined),
  }),
})
/**
 * The steps run in order, so malformed JSON becomes a failed parse result like a wrong shape does,
 * and `readOkhcl` turns both into null.
 */
const pluginValueSchema = v.pipe(v.string(), v.parseJson(), okhclColorDataSchema)

/** The OKLCH color of one fill or stroke, as imported nodes carry it in their plugin data. */
export type OkhclColorData = v.InferOutput<typeof okhclColorDataSchema>

export type HasPluginData = Pick<SceneNode, 'pluginData'>

function readOkhcl({ pluginId, key, value }: PluginDataEntry): OkhclColorData | null {
  if (pluginId !== ENGINE_PLUGIN_ID || key !== OKHCL_PLUGIN_KEY) return null
  const { success, output } = v.safeParse(pluginValueSchema, value)
  return success ? output : null
}

function findOkhcl(
  node: HasPluginData,
  kind: OkhclColorData['kind'],
  index: number,
): OkhclColorData | null {
  for (const entry of node.pluginData) {
    const okhcl = readOkhcl(entry)
    if (okhcl?.kind === kind && okhcl.index === index) return okhcl
  }
  return null
}

/** Extends the changes to drop the OKLCH colors of the paints that they recolor. */
export function dropStaleOkhcl(node: NodeFields, changes: NodeChanges): NodeChanges {
  // Plugin data set explicitly by the changes is left as given.
  if (node.pluginData.length === 0 || changes.pluginData) return changes
  const pluginData = node.pluginData.filter((entry) => {
    const okhcl = readOkhcl(entry)
    if (!okhcl) return true
    const list = okhcl.kind === 'fill' ? 'fills' : 'strokes'
    const newPaints = changes[list]
    // Colors are compared at the same index, so changing only a paint's opacity keeps its entry.
    // If the new list is too short, the missing color differs from the old one and the entry goes.
    return !newPaints || valuesEqual(newPaints[okhcl.index]?.color, node[list][okhcl.index]?.color)
  })
  // Without a dropped entry the same changes object is returned, so no needless plugin data update
  // is added.
  return pluginData.length < node.pluginData.length ? { ...changes, pluginData } : changes
}

export function findFillOkhcl(node: HasPluginData, index: number): OkhclColorData | null {
  return findOkhcl(node, 'fill', index)
}

export function findStrokeOkhcl(node: HasPluginData, index: number): OkhclColorData | null {
  return findOkhcl(node, 'stroke', index)
}
