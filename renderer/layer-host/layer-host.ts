import type { LayerFontRequest } from '../../contract/layer-fonts'
import type { ProjectAsset } from '../api/records/project-asset'

/** The image that a new layer document is created from: a delivered variant or an upload. */
export interface LayerDocumentSource {
  kind: 'variant' | 'asset'
  id: string
}

export interface LayerRequest {
  method?: 'GET' | 'POST' | 'PATCH'
  headers?: Record<string, string>
  body?: unknown
}

/** How the layer editor reaches files, fonts and the service. */
export interface LayerHost {
  /** Uploads a locally generated image, unless the service already has it. */
  prepareLocalSource(
    imageId: string,
    projectId: string,
    events: LocalSourceEvents,
  ): Promise<LayerDocumentSource>
  request(path: string, request: LayerRequest): Promise<unknown>
  uploadImage(file: File): Promise<{ asset: ProjectAsset }>
  readAsset(url: string): Promise<Uint8Array<ArrayBuffer>>
  /** Missing on a host too old to read fonts. */
  readFont?(request: LayerFontRequest): Promise<Uint8Array>
  resolveAssetUrl(url: string): string
  /** Resolves false if the user cancels. */
  download(url: string, fileName: string): Promise<boolean>
}

export interface LocalSourceEvents {
  onStage: (text: string) => void
  onPreview: (url: string) => void
}

// This is module state because the editor is loaded separately and has its own React root.
let installed: LayerHost | null = null

export function setLayerHost(host: LayerHost | null): void {
  installed = host
}

export function getLayerHost(): LayerHost | null {
  return installed
}
