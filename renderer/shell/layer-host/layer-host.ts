import type { ProjectAsset } from '../../../contract/assets'
import type { LayerFontRequest } from '../../../contract/layer-fonts'

/** What a new layer document is made of: a delivered picture or an uploaded one. */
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
  /** Gives the service a picture that was made on this machine. */
  prepareLocalSource(
    imageId: string,
    projectId: string,
    events: LocalSourceEvents,
  ): Promise<LayerDocumentSource>
  request<Data>(path: string, request: LayerRequest): Promise<Data>
  uploadImage(file: File): Promise<{ asset: ProjectAsset }>
  readAsset(url: string): Promise<Uint8Array<ArrayBuffer>>
  /** Absent in a host that is too old to read fonts. */
  readFont?(request: LayerFontRequest): Promise<Uint8Array>
  resolveAssetUrl(url: string): string
  download(url: string, fileName: string): Promise<unknown>
}

export interface LocalSourceEvents {
  onStage: (text: string) => void
  onPreview: (url: string) => void
}

// The editor is a module of its own and finds the page's one host here.
let installed: LayerHost | null = null

export function setLayerHost(host: LayerHost | null): void {
  installed = host
}

export function getLayerHost(): LayerHost | null {
  return installed
}
