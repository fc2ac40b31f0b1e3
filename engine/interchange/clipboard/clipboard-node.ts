import * as v from 'valibot'
import type { SceneGraph } from '../../document/graph/scene-graph'
import { childrenOf } from '../../document/graph/traversal'
import { withVariableColors } from '../../document/graph/variable-colors'
import { base64ToBytes, bytesToBase64 } from '../../document/records/base64'
import type { NodeId } from '../../document/records/node-id'
import { omitKeys, pickKeys } from '../../document/records/plain-data'
import {
  type NodeChanges,
  SCENE_NODE_TYPES,
  type SceneNode,
  type SceneNodeType,
} from '../../document/records/scene-node'
import { checkNestingDepth } from '../nesting-limit'
import { NodeFieldsSchema } from './node-fields-schema'

/** A copied node as it was read. The fields that it lacks take their defaults. */
export interface ClipboardNode {
  /** The node's id in the document that it was copied from. */
  id: NodeId | undefined
  type: SceneNodeType
  fields: NodeChanges
  /** Bound paints in the colors of their variables, which another document doesn't have. */
  shownPaints: NodeChanges | undefined
  children: ClipboardNode[]
}

/** Typed by the schema, so that a value which the reader would reject fails to compile. */
interface NodeRecord extends v.InferInput<typeof NodeFieldsSchema> {
  textPicture?: string
  shownPaints?: v.InferInput<typeof ShownPaintsSchema>
  children?: NodeRecord[]
}

const ShownPaintsSchema = v.partial(v.pick(NodeFieldsSchema, ['fills', 'strokes']))

const NodeRecordSchema = v.looseObject({
  // A page can't lie inside another node.
  type: v.pipe(v.picklist(SCENE_NODE_TYPES), v.notValue('CANVAS')),
  id: v.fallback(v.optional(v.string()), undefined),
  textPicture: v.fallback(v.optional(v.string()), undefined),
  shownPaints: v.fallback(v.optional(ShownPaintsSchema), undefined),
  children: v.fallback(v.array(v.unknown()), []),
})

const PartialFieldsSchema = v.partial(NodeFieldsSchema)

export function toNodeRecord(
  node: SceneNode,
  graph: SceneGraph,
  includeTextPictures: boolean,
): NodeRecord {
  const picture = includeTextPictures && node.type === 'TEXT' && node.text && node.textPicture
  const children = childrenOf(graph, node.id).map((child) =>
    toNodeRecord(child, graph, includeTextPictures),
  )
  const shown = withVariableColors(graph, node)
  return {
    ...node,
    shownPaints: shown === node ? undefined : pickKeys(shown, ['fills', 'strokes']),
    textPicture: picture ? bytesToBase64(picture) : undefined,
    children: children.length > 0 ? children : undefined,
  }
}

/**
 * Skips a record of an unknown type with its subtree. Throws on a `textPicture` that is not valid
 * Base64 and on a tree that is too deep.
 */
export function readClipboardNodes(records: readonly unknown[], depth = 0): ClipboardNode[] {
  return records.flatMap((record) => {
    const { success, output } = v.safeParse(NodeRecordSchema, record)
    if (!success) return []
    checkNestingDepth(depth)
    const { id, type, textPicture, shownPaints, children } = output
    const fields = validFields(output)
    if (textPicture) fields.textPicture = base64ToBytes(textPicture)
    return { id, type, fields, shownPaints, children: readClipboardNodes(children, depth + 1) }
  })
}

/** The known fields whose values are of the right kind. */
function validFields(record: Record<string, unknown>): NodeChanges {
  const result = v.safeParse(PartialFieldsSchema, record)
  if (result.success) return result.output
  const invalidKeys = result.issues.map(({ path }) => String(path?.[0].key))
  return v.parse(PartialFieldsSchema, omitKeys(record, invalidKeys))
}
