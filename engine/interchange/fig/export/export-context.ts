import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { ComponentPropertyDefinition } from '../../../document/records/component-fields'
import type { NodeId } from '../../../document/records/node-id'
import type { GlyphRun } from '../../../fonts/parsed-face'
import { type GUID, type GuidText, guidToString, parseStrictGuid } from '../../kiwi/guid'
import type { AssetKeyMap } from '../values/asset-keys'
import { bytesToHex } from '../values/hex'

/** SHA-1 digests of font files by `fontDigestKey`. */
export type FontDigests = ReadonlyMap<string, Uint8Array>

interface GlyphOutlineProvider {
  /** Null when the font is not loaded. */
  getGlyphOutlineMetrics(
    family: string,
    style: string,
    text: string,
    size: number,
  ): GlyphRun[] | null
}

/** Everything that the changes of one message share. */
export interface FigExportContext {
  graph: SceneGraph
  blobs: Uint8Array[]
  blobIndexByHex: Map<string, number>
  /** The local id of the next fresh GUID. */
  counter: number
  nodeIdToGuid: Map<NodeId, GUID>
  assignedGuidValues: Set<GuidText>
  /** GUIDs that imported nodes may still claim, so that no fresh one collides with them. */
  reservedGuidValues: ReadonlySet<GuidText>
  exportedNodeIds: Set<NodeId>
  componentPropertyDefinitionsById: ReadonlyMap<string, ComponentPropertyDefinition>
  glyphOutlines: GlyphOutlineProvider
  /** Texts get derived text data only when this map is set. */
  fontDigestMap?: FontDigests
  /** GUIDs by variable or collection id. */
  varIdToGuid?: ReadonlyMap<string, GUID>
  modeIdToGuid?: ReadonlyMap<string, GUID>
  assetRefToVarGuid?: AssetKeyMap
}

const FRESH_SESSION_ID = 1
const FIRST_LOCAL_ID = 100

export function createFigExportContext(
  graph: SceneGraph,
  options: Partial<FigExportContext> = {},
): FigExportContext {
  const reservedGuidValues = new Set<GuidText>()
  for (const { source, overrideKey } of graph.getAllNodes()) {
    if (source.id) reservedGuidValues.add(source.id)
    if (overrideKey) reservedGuidValues.add(overrideKey)
  }
  return {
    graph,
    blobs: [],
    blobIndexByHex: new Map(),
    counter: FIRST_LOCAL_ID,
    nodeIdToGuid: new Map(),
    assignedGuidValues: new Set(),
    reservedGuidValues,
    exportedNodeIds: new Set(),
    componentPropertyDefinitionsById: collectComponentPropDefs(graph),
    glyphOutlines: { getGlyphOutlineMetrics: () => null },
    ...options,
  }
}

export function collectComponentPropDefs(
  graph: SceneGraph,
): Map<string, ComponentPropertyDefinition> {
  const definitions = new Map<string, ComponentPropertyDefinition>()
  for (const node of graph.getAllNodes()) {
    for (const definition of node.componentPropertyDefinitions) {
      if (!definitions.has(definition.id)) definitions.set(definition.id, definition)
    }
  }
  return definitions
}

export function drawFreshGuid(context: FigExportContext): GUID {
  for (;;) {
    const guid = { sessionID: FRESH_SESSION_ID, localID: context.counter++ }
    if (!context.reservedGuidValues.has(guidToString(guid))) return guid
  }
}

/** The node's GUID in this message: the one that it was imported with, unless that is taken. */
export function assignExportGuid(context: FigExportContext, nodeId: NodeId): GUID | undefined {
  const node = context.graph.getNode(nodeId)
  if (!node) return undefined
  const assigned = context.nodeIdToGuid.get(nodeId)
  if (assigned) return assigned
  const kept = parseStrictGuid(node.source.id)
  const isFree = kept && !context.assignedGuidValues.has(guidToString(kept))
  const guid = isFree ? kept : drawFreshGuid(context)
  context.nodeIdToGuid.set(nodeId, guid)
  context.assignedGuidValues.add(guidToString(guid))
  return guid
}

export function appendBlob(context: Pick<FigExportContext, 'blobs'>, bytes: Uint8Array): number {
  return context.blobs.push(bytes) - 1
}

/** The index of a blob with these bytes, which is appended if the message has none yet. */
export function internBlob(
  context: Pick<FigExportContext, 'blobs' | 'blobIndexByHex'>,
  bytes: Uint8Array,
): number {
  const hex = bytesToHex(bytes)
  const index = context.blobIndexByHex.get(hex) ?? appendBlob(context, bytes)
  context.blobIndexByHex.set(hex, index)
  return index
}
