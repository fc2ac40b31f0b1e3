import type { LayerNode, LayerSize } from '../../contract/layer-document'
import { drawImage } from '../images/draw-image'
import type { ImageRecipe, PosterName, SourceImage } from '../images/image-recipe'
import { newId } from '../records/new-id'
import { nextRevision } from './change-document'
import { createDocument } from './create-document'
import type { LayerDocumentRecord } from './layer-document'
import type { LayerStore } from './layer-store'
import { decodeImageDataUrl } from './read-image'
import { startSeparation, stepSeparation } from './separation'

/**
 * A layer with defaults for what it leaves out. Without `parent_id`, recognized text goes into
 * the text group and other layers into the user overlay group. `image` is an image's data URL.
 */
export type LayerNodeSeed = Partial<LayerNode> & Pick<LayerNode, 'id' | 'type'> & { image?: string }

export interface LayerDocumentSeed {
  /** The source as a PNG or JPEG data URL. Without it, a poster of `size` is rendered. */
  image?: string
  size?: LayerSize
  /** "persimmon-cover" has two columns, and small print that needs review. */
  poster?: PosterName
  /** Runs a separation, which finds the poster's texts. */
  separated?: boolean
  /** Replaces the texts that the separation finds. */
  nodes?: LayerNodeSeed[]
}

const DEFAULT_SIZE = { width: 800, height: 800 }

export async function seedDocument(
  store: LayerStore,
  { ownerId, projectId }: Pick<LayerDocumentRecord, 'ownerId' | 'projectId'>,
  seed: LayerDocumentSeed,
): Promise<LayerDocumentRecord> {
  const source = { ...(await sourceImage(seed)), projectId }
  let record = createDocument(store, ownerId, { kind: 'asset', id: newId('seed') }, source)
  if (seed.separated) {
    const running = await stepSeparation(store, startSeparation(store, record))
    record = await stepSeparation(store, running)
  }
  if (!seed.nodes) return record
  const structure = record.body.nodes.filter((node) => !node.parent_id)
  const nodes = [...structure, ...seed.nodes.map((node) => completeNode(store, record, node))]
  return nextRevision(store, record, { body: { ...record.body, nodes } })
}

async function sourceImage({
  image,
  size = DEFAULT_SIZE,
  poster = 'persimmon-gift-box',
}: LayerDocumentSeed): Promise<Omit<SourceImage, 'projectId'>> {
  if (image) return decodeImageDataUrl(image)
  const recipe: ImageRecipe = { poster, ...size, headline: '', version: 0 }
  return { bytes: await drawImage(recipe), mimeType: 'image/png', recipe }
}

function completeNode(
  { files }: LayerStore,
  { ownerId, body }: LayerDocumentRecord,
  { image, ...node }: LayerNodeSeed,
): LayerNode {
  const file = image && files.add({ ownerId, name: 'layer-image', ...decodeImageDataUrl(image) })
  return {
    name: node.id,
    parent_id: node.recognition ? body.groups.ai_text_group_id : body.groups.user_overlay_group_id,
    x: 0,
    y: 0,
    width: 200,
    height: 100,
    rotation: 0,
    opacity: 1,
    visible: true,
    locked: false,
    ...(file ? { asset_id: file.assetId } : {}),
    ...node,
  }
}
