/*
 * Builds small documents for tests and finds layers in the imported graph. Tests nest layers as
 * trees, which documentChanges flattens into the list of changes that a file holds;
 * encodeContainer and zip turn such data into bytes.
 */
import { deflateSync, zipSync } from 'fflate'
import { compileSchema, encodeBinarySchema, type Schema } from 'kiwi-schema'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { SceneNode } from '../../../document/records/scene-node'
import { writeFigKiwiContainer } from '../../kiwi/container'
import { FigSchema } from '../../kiwi/fig-schema'
import type { GUID } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiPaint } from '../../kiwi/values'
import { fractionalPosition } from '../export/positions'

/**
 * Layers use session 7, while the document and its pages use session 0, so a layer with id 1
 * doesn't clash with the first page.
 */
export const guid = (localID: number): GUID => ({ sessionID: 7, localID })
export const guidPath = (...ids: number[]) => ({ guids: ids.map(guid) })
/**
 * A transform that only moves: m02 is x and m12 is y.
 */
export const at = (m02: number, m12: number) => ({ m00: 1, m01: 0, m02, m10: 0, m11: 1, m12 })

export function solid(r: number, g: number, b: number): KiwiPaint[] {
  return [{ type: 'SOLID', color: { r, g, b, a: 1 } }]
}

/**
 * The nesting exists only in tests: flatten replaces it with parentIndex.
 */
export interface ChangeTree extends NodeChange {
  children?: ChangeTree[]
}

export function change(id: number, type: string, fields: ChangeTree = {}): ChangeTree {
  // The fields come last, so a test can replace any default, even the GUID.
  return { guid: guid(id), type, name: `n${id}`, size: { x: 100, y: 100 }, ...fields }
}

export function instance(
  id: number,
  componentId: number,
  symbolOverrides?: NodeChange[],
  fields?: ChangeTree,
): ChangeTree {
  const symbolData = { symbolID: guid(componentId), symbolOverrides }
  // A symbolData among the fields replaces the whole object, including the component's id.
  return change(id, 'INSTANCE', { symbolData, ...fields })
}

/** Children come before their parents, as they may in real files. */
function flatten({ children = [], ...parent }: ChangeTree): NodeChange[] {
  // A child's own parentIndex wins over the one from its place in the list. A frame A that holds B
  // gives B, A, then the page and the document.
  const below = children.flatMap((child, index) =>
    flatten({ parentIndex: { guid: parent.guid!, position: fractionalPosition(index) }, ...child }),
  )
  return [...below, parent]
}

/** The changes of a document with one page for each list. */
export function documentChanges(...pages: ChangeTree[][]): NodeChange[] {
  return flatten({
    guid: { sessionID: 0, localID: 0 },
    type: 'DOCUMENT',
    children: pages.map((children, index) => ({
      guid: { sessionID: 0, localID: index + 1 },
      type: 'CANVAS',
      name: `page ${index + 1}`,
      children,
    })),
  })
}

/** Encodes with the kiwi library's own compiler, so that tests don't rely on our encoder. */
export function encodeContainer(nodeChanges: unknown[], schema: Schema = FigSchema): Uint8Array {
  const message = compileSchema(schema).encodeMessage({ nodeChanges })
  return writeFigKiwiContainer(deflateSync(encodeBinarySchema(schema)), message)
}

export function zip(entries: Record<string, Uint8Array>): ArrayBuffer {
  // The copy's buffer has exactly the archive's length, whereas a view's buffer may be longer.
  return zipSync(entries, { level: 0 }).slice().buffer
}

/** Follows layer names from the pages downward; the first name may lie at any depth. */
export function findNode(graph: SceneGraph, first: string, ...rest: string[]): SceneNode {
  let node = [...graph.getAllNodes()].find(({ name }) => name === first)
  for (const next of rest)
    node = graph.getChildren(node?.id ?? '').find(({ name }) => name === next)
  // A name missing at any step ends here, with the whole path in the message.
  if (!node) throw new Error(`No node at ${[first, ...rest].join(' > ')}`)
  return node
}
