import { descendantsOf } from '../../engine/document/graph/traversal'
import type { NodeId } from '../../engine/document/records/node-id'
import type { SceneNode } from '../../engine/document/records/scene-node'
import { loadGraphicsLibrary } from '../../engine/render/library/graphics-library'
import { canDecodeImage } from '../../engine/render/paint/image-cache'
import { findImageFill } from '../document/image-fill'
import type { Island, IslandFeature } from '../island/island'
import { showError } from '../island/notice'
import { yieldToEventLoop } from './yield-to-event-loop'

/** Reports a layer whose image can't be drawn, whenever a document has been loaded. */
export function unreadableImageFeature(island: Island): IslandFeature {
  return {
    async afterLoad() {
      const { graph, frameId, protectedNodeId } = island.store.getState().adapter
      // The repair feature decodes the background, off this thread, and reports its failure.
      const layers = descendantsOf(graph, frameId).filter(({ id }) => id !== protectedNodeId)
      await requireReadableImages(island, layers).catch((error) => showError(island, error))
    },
  }
}

/** Rejects with the name of the first layer whose image can't be decoded. */
export async function requireReadableImages(
  island: Island,
  layers: readonly SceneNode[],
  nameOverrides?: ReadonlyMap<NodeId, string>,
): Promise<void> {
  const { images } = island.editor.graph
  for (const layer of layers) {
    const hash = findImageFill(layer)?.imageHash ?? ''
    const bytes = images.get(hash)
    if (!bytes || island.readableImageHashes.has(hash)) continue
    if (!canDecodeImage(await loadGraphicsLibrary(), bytes)) {
      const name = nameOverrides?.get(layer.id) ?? layer.name
      throw new Error(`无法读取图层“${name}”的图片，请更换这张图片。`)
    }
    island.readableImageHashes.add(hash)
    await yieldToEventLoop()
  }
}
