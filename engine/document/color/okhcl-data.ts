import * as v from 'valibot'
import { ENGINE_PLUGIN_ID, type SceneNode } from '../records/scene-node'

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
const pluginValueSchema = v.pipe(v.string(), v.parseJson(), okhclColorDataSchema)

/** The OKLCH color of one fill or stroke, as imported nodes carry it in their plugin data. */
export type OkhclColorData = v.InferOutput<typeof okhclColorDataSchema>

export type HasPluginData = Pick<SceneNode, 'pluginData'>

function findOkhcl(
  node: HasPluginData,
  kind: OkhclColorData['kind'],
  index: number,
): OkhclColorData | null {
  for (const { pluginId, key, value } of node.pluginData) {
    if (pluginId !== ENGINE_PLUGIN_ID || key !== OKHCL_PLUGIN_KEY) continue
    const { success, output } = v.safeParse(pluginValueSchema, value)
    if (success && output.kind === kind && output.index === index) return output
  }
  return null
}

export function findFillOkhcl(node: HasPluginData, index: number): OkhclColorData | null {
  return findOkhcl(node, 'fill', index)
}

export function findStrokeOkhcl(node: HasPluginData, index: number): OkhclColorData | null {
  return findOkhcl(node, 'stroke', index)
}
