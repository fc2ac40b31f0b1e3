import type { LayerDocumentBody, LayerExport, LayerSeparation } from '../../contract/layer-editor'
import type { PictureRecipe } from '../picture'

/** One layered picture as the service keeps it. */
export interface LayerDocumentRecord {
  id: string
  ownerId: string
  /** The picture that it was made from; opening that picture again finds this document. */
  origin: { kind: 'variant' | 'asset'; id: string }
  revision: number
  projectId: string | null
  sourceName: string | null
  source: LayerFile
  /** Known while the source is still the picture that the service drew from it. */
  recipe?: PictureRecipe
  /** Set once the source picture has been painted on. */
  sourceIsEdited: boolean
  cleanBackground: LayerFile | null
  stableSeparationId: string | null
  separation: Separation | null
  exports: LayerExport[]
  body: LayerDocumentBody
}

/** A picture file of a document: its asset id and the digest of its bytes. */
export interface LayerFile {
  assetId: string
  sha256: string
}

export interface Separation extends LayerSeparation {
  input_source_sha256: string
  /** When it last moved on, in milliseconds. */
  moved_at: number
}

export function isSeparating({ separation }: LayerDocumentRecord): boolean {
  return separation?.status === 'queued' || separation?.status === 'running'
}
