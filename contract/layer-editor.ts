/** The one entry of the layer editor's module: what it gets from the page around it. */
export interface LayerEditorMountOptions {
  document: LayerDocument
  /** Aborted when the page is left while the editor still loads. */
  signal: AbortSignal
  /** Each step of the loading, in words for the user. */
  onStage: (text: string) => void
  /** The user can work from now on. */
  onReady: () => void
  currentUser: { displayName: string; avatarUrl: string | null } | null
  onNavigateWorkspace: () => void
  onNavigateProject: (projectId: string) => void
  onNotify: (message: string, tone: 'success' | 'error') => void
}

/**
 * Ends the editor; further calls do nothing. While work is unsaved it answers the promise of one last
 * save, and the window stays open for it.
 */
export type LayerEditorDisposer = () => Promise<void> | undefined

/** A picture with its layers, as the service keeps it. */
export interface LayerDocument {
  id: string
  /** Every save names the revision that it was based on. */
  revision: number
  project_id: string | null
  source_url: string
  status: string
  active_separation: { status: string } | null
  exports: LayerExport[]
  document: LayerDocumentBody
}

export interface LayerExport {
  id: string
  format: string
  download_url: string
  document_revision: number
}

export interface LayerDocumentBody {
  nodes: LayerNode[]
  [field: string]: unknown
}

export interface LayerNode {
  id: string
  type: string
  name: string
  visible: boolean
  parent_id?: string
  [field: string]: unknown
}

/** The fonts that the service offers to layer documents. */
export interface FontManifest {
  version: string
  fonts: LayerFont[]
}

export interface LayerFont {
  id: string
  family: string
  display_name: string
  weights: number[]
  sources: LayerFontSource[]
}

export interface LayerFontSource {
  weight: number
  style: string
  url: string
  byte_length: number
  sha256: string
}
