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

export interface Separation {
  id: string
  status: 'queued' | 'running' | 'succeeded' | 'partial_failed' | 'failed' | 'canceled'
  run_id: string
  attempt_count: number
  input_document_revision: number
  input_source_sha256: string
  /** When it last moved on, in milliseconds. */
  moved_at: number
}

export interface LayerExport {
  id: string
  format: 'png' | 'jpg'
  download_url: string
  document_revision: number
}

export interface Size {
  width: number
  height: number
}

export interface LayerDocumentBody {
  revision: number
  canvas: Size
  groups: { ai_text_group_id: string; user_overlay_group_id: string }
  background: { node_id: string }
  nodes: LayerNode[]
}

/** The service reads few fields of a layer; all others come from the editor and go back to it. */
export interface LayerNode {
  id: string
  type: string
  parent_id?: string
  asset_id?: string
  [field: string]: unknown
}

export function isSeparating({ separation }: LayerDocumentRecord): boolean {
  return separation?.status === 'queued' || separation?.status === 'running'
}
