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
  project_name: string
  /** "layer_edit": a project that holds only layer work. */
  project_kind: 'designer' | 'layer_edit'
  source_name: string | null
  source_url: string
  source_asset_id: string
  source_sha256: string
  /** The picture without its texts; null until a separation has made it. */
  clean_background_url: string | null
  clean_background_asset_id: string | null
  /** The separation whose result the layers hold. */
  stable_separation_id: string | null
  /** "separating" and "retrying" while a separation runs. */
  status: string
  active_separation: LayerSeparation | null
  separation_credits: number
  exports: LayerExport[]
  canvas: LayerSize
  document: LayerDocumentBody
}

/** The latest separation of a picture into its background and texts. */
export interface LayerSeparation {
  id: string
  status: 'queued' | 'running' | 'succeeded' | 'partial_failed' | 'failed' | 'canceled'
  /** The job that a cancellation names. */
  run_id: string
  attempt_count: number
  input_document_revision: number
}

export interface LayerExport {
  id: string
  format: string
  download_url: string
  document_revision: number
}

export interface LayerSize {
  width: number
  height: number
}

export interface LayerBox extends LayerSize {
  x: number
  y: number
}

/** What an editor saves. Fields that it doesn't know go back to the service as they came. */
export interface LayerDocumentBody {
  revision: number
  canvas: LayerSize
  groups: { ai_text_group_id: string; user_overlay_group_id: string }
  background: { node_id: string }
  /** Parents before their children, siblings from the lowest to the highest. */
  nodes: LayerNode[]
  [field: string]: unknown
}

/** One layer. Its place is relative to its parent, or to the canvas without one. */
export interface LayerNode extends LayerBox {
  id: string
  type: 'image' | 'group' | 'frame' | 'text' | 'rectangle' | 'ellipse' | 'path'
  name: string
  parent_id?: string
  /** In degrees. */
  rotation: number
  opacity: number
  visible: boolean
  locked: boolean
  /** "source_edit_group": holds what the user has put on the source picture. */
  role?: string

  asset_id?: string
  image_scale_mode?: 'fill' | 'fit' | 'crop' | 'tile'
  /** The outline of a path as SVG path data. */
  geometry?: string
  /** "#" and six or eight hexadecimal digits, as all colours here. */
  fill?: string | null
  stroke?: LayerStroke | null
  shadow?: LayerShadow | null

  text?: string
  font?: LayerTextFont
  /** A multiple of the font size. */
  line_height?: number
  /** In pixels. */
  letter_spacing?: number
  text_align?: 'left' | 'center' | 'right' | 'justified'
  text_align_vertical?: 'top' | 'center' | 'bottom'
  text_decoration?: 'none' | 'underline' | 'strikethrough'
  style_runs?: LayerStyleRun[]
  writing_mode?: string

  /** Present when the text was found in the picture; the boxes are relative to the canvas. */
  recognition?: { source: string; bbox: LayerBox; render_bbox?: LayerBox }
  /** "pending" until a recognised text has been sized to its box. */
  text_fit?: 'pending' | 'done'
  needs_review?: boolean
  color_check?: LayerColorCheck
  [field: string]: unknown
}

export interface LayerTextFont {
  family_id: string
  family: string
  /** In pixels. */
  size: number
  weight: number
  italic: boolean
  fallback_used: boolean
}

/** A part of a text that looks different; `end` is exclusive. */
export interface LayerStyleRun {
  start: number
  end: number
  font?: LayerTextFont
  fill?: string
}

export interface LayerStroke {
  enabled: boolean
  color: string
  width: number
  opacity: number
}

export interface LayerShadow {
  enabled: boolean
  color: string
  blur: number
  spread: number
  offset_x: number
  offset_y: number
}

/** Whether the colour of a recognised text has been compared with the picture. */
export interface LayerColorCheck {
  version: string
  status: 'pending' | 'passed' | 'corrected' | 'uncertain' | 'skipped'
  reason?: string
  confidence?: number
  duration_ms?: number
  original_fill: string
  corrected_fill?: string
  /** The picture and the separation that the colour came from. */
  source_sha256: string
  separation_id: string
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
