/*
 * Turns a node's vector network and its fill and stroke paths into message fields, with the bytes
 * kept in the context's `blobs` and referred to by index. `suppressLiveRawGeometry` is meant to
 * run first: it empties what unedited raw fields supply, so that `serializeGeometry` appends no
 * blobs for it. Styles of the network and fills of single paths share one style table.
 */
import type { GeometryPath } from '../../../document/records/geometry-path'
import { definedEntries, isEmpty } from '../../../document/records/plain-data'
import { liveRawNodeFields } from '../../../document/records/raw-fields'
import type { SceneNode } from '../../../document/records/scene-node'
import type { NodeChange, VectorData } from '../../kiwi/node-change'
import type { KiwiPath } from '../../kiwi/values'
import { nonEmpty } from '../values/non-empty'
import { fillToKiwiPaint } from '../values/paints'
import { encodeVectorNetworkBlob, handleMirroringTable } from '../values/vector-network-blob'
import { appendBlob, type FigExportContext } from './export-context'

/** The node without the geometry that is written from its unedited raw fields instead. */
export function suppressLiveRawGeometry(node: SceneNode): SceneNode {
  // The scene's node is not changed: the emptied lists go into a shallow copy, and a node without
  // live raw geometry is returned as it is.
  const { fillGeometry, strokeGeometry, vectorData } = liveRawNodeFields(node)
  const hasRawPaths = fillGeometry !== undefined || strokeGeometry !== undefined
  if (!hasRawPaths && vectorData === undefined) return node
  // Each list is checked separately: an edit can make one raw list stale and leave the other valid.
  return {
    ...node,
    fillGeometry: fillGeometry === undefined ? node.fillGeometry : [],
    strokeGeometry: strokeGeometry === undefined ? node.strokeGeometry : [],
    vectorNetwork: vectorData === undefined ? node.vectorNetwork : null,
  }
}

export function serializeGeometry(context: FigExportContext, node: SceneNode): NodeChange {
  const vectorData: VectorData = {}
  const styles: NodeChange[] = []
  if (node.type === 'VECTOR' && node.vectorNetwork) {
    // The ids and the rows come from one call and belong together: the blob is encoded with
    // `styleIds`, and the rows go into `styles` ahead of the path styles.
    const { table, styleIds } = handleMirroringTable(node.vectorNetwork)
    const blob = encodeVectorNetworkBlob(node.vectorNetwork, styleIds)
    vectorData.vectorNetworkBlob = appendBlob(context, blob)
    vectorData.normalizedSize = { x: node.width, y: node.height }
    styles.push(...table)
  }
  const fillGeometry = node.fillGeometry.map((path) => {
    if (!path.fills?.length) return pathToKiwi(context, path)
    // Numbering goes on from the rows already in the table: after two rows from the network, the
    // first path with fills gets 3. A path without fills takes no number.
    const styleID = styles.length + 1
    styles.push({ styleID, fillPaints: path.fills.map((fill) => fillToKiwiPaint(fill, node)) })
    return { ...pathToKiwi(context, path), styleID }
  })
  if (styles.length > 0) vectorData.styleOverrideTable = styles

  return definedEntries({
    ...(node.isMask && {
      mask: true,
      maskType: node.maskType === 'VECTOR' ? 'OUTLINE' : node.maskType,
      maskIsOutline: node.maskIsOutline || undefined,
    }),
    vectorData: isEmpty(vectorData) ? undefined : vectorData,
    fillGeometry: nonEmpty(fillGeometry),
    strokeGeometry: nonEmpty(node.strokeGeometry.map((path) => pathToKiwi(context, path))),
  })
}

/**
 * Appends a new blob on each call, even for bytes that the message already has, so convert a path
 * just once.
 */
function pathToKiwi(context: FigExportContext, path: GeometryPath): KiwiPath {
  return {
    windingRule: path.windingRule === 'EVENODD' ? 'ODD' : 'NONZERO',
    commandsBlob: appendBlob(context, path.commandsBlob),
  }
}
