import type {
  LayerDocumentBody,
  LayerExportRecord,
  LayerSeparation,
} from '../../contract/layer-document'
import type { ImageRecipe } from '../images/image-recipe'

/** A layer document as stored by the service. */
export interface LayerDocumentRecord {
  id: string
  ownerId: string
  /** The source image. Opening the same image again returns this document. */
  origin: { kind: 'variant' | 'asset'; id: string }
  revision: number
  projectId: string | null
  sourceName: string | null
  source: LayerFile
  /** Set if the service rendered the source image itself. */
  recipe?: ImageRecipe
  /** Set once the source image has been painted on. */
  sourceIsEdited: boolean
  cleanBackground: LayerFile | null
  stableSeparationId: string | null
  separation: Separation | null
  exports: LayerExportRecord[]
  body: LayerDocumentBody
}

/** An image file of a document: its asset id and content hash. */
export interface LayerFile {
  assetId: string
  sha256: string
}

export interface Separation extends LayerSeparation {
  input_source_sha256: string
  /** Time of the last status change, in epoch milliseconds. */
  moved_at: number
}

export function isSeparating({ separation }: LayerDocumentRecord): boolean {
  return separation?.status === 'queued' || separation?.status === 'running'
}
