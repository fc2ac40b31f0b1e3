import type { SceneGraph } from '../../../document/graph/scene-graph'
import { subtreeNodes } from '../../../document/graph/traversal'
import { hashImageBytes } from '../../../document/records/image-hash'
import type { NodeId } from '../../../document/records/node-id'
import { allFills } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'

/** Returns the content hash under which fills refer to the image. */
export function storeImage({ graph }: EditorCommandContext, bytes: Uint8Array): string {
  const hash = hashImageBytes(bytes)
  graph.images.set(hash, bytes)
  return hash
}

/**
 * Adds the images without overwriting stored ones: a pasted hash need not match its bytes, and
 * other layers may use the stored image.
 */
export function addImages(graph: SceneGraph, images: ReadonlyMap<string, Uint8Array>): void {
  for (const [hash, bytes] of images) if (!graph.images.has(hash)) graph.images.set(hash, bytes)
}

/** Whether a fill in the nodes' subtrees refers to an image that the store lacks. */
export function warnMissingImages(
  { graph }: EditorCommandContext,
  ids: readonly NodeId[],
): boolean {
  return missingImageHashes(graph, ids).length > 0
}

/**
 * Asks the host for the images that Figma's clipboard only refers to, and reports those still
 * missing.
 */
export async function fetchMissingImages(
  context: EditorCommandContext,
  fileKey: string,
  ids: readonly NodeId[],
): Promise<void> {
  const { graph, resolveFigmaClipboardImages: resolve } = context
  const hashes = missingImageHashes(graph, ids)
  if (hashes.length === 0) return
  try {
    if (resolve) addImages(graph, await resolve(fileKey, [...hashes]))
  } catch (error) {
    console.warn('Failed to fetch Figma clipboard images', error)
  }
  const missing = hashes.filter((hash) => !graph.images.has(hash)).length
  if (missing === 0) return
  context.emitEditorEvent('clipboard:images-missing', {
    total: hashes.length,
    missing,
    fetchAttempted: resolve !== null,
  })
}

function missingImageHashes(graph: SceneGraph, ids: readonly NodeId[]): string[] {
  const hashes = subtreeNodes(graph, ids)
    .flatMap((node) => allFills(node))
    .flatMap(({ type, imageHash }) => (type === 'IMAGE' && imageHash ? [imageHash] : []))
  return [...new Set(hashes)].filter((hash) => !graph.images.has(hash))
}
