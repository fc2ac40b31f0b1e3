import { onTestFinished } from 'vitest'
import type { LayerDocument, LayerDocumentBody, LayerNode } from '../../contract/layer-document'
import { DesktopApiError } from '../../renderer/api/client/desktop-api-error'
import type { ProjectAsset } from '../../renderer/api/records/project-asset'
import {
  type LayerHost,
  type LayerRequest,
  setLayerHost,
} from '../../renderer/layer-host/layer-host'
import { separationBusy } from '../document/document-status'
import { assetContentUrl } from '../document/layer-asset-url'

/** Decides what happens to one request; `handle` runs the route and returns its response. */
type Interceptor = (handle: () => unknown) => unknown

export const NETWORK_FAILURE = '网络连接失败。'
export const SAVE = 'PATCH /api/v2/layer-documents/document'
export const FETCH = 'GET /api/v2/layer-documents/document'

/** The service for one document, in memory. Routes are named "METHOD path". */
export class FakeService {
  /** Tests add the routes of their own feature. */
  readonly routes = new Map<string, (body: never) => unknown>()
  /** Bytes by URL. An unlisted URL returns placeholder bytes that are not a valid image. */
  readonly assets = new Map<string, Uint8Array<ArrayBuffer> | Error>()
  readonly requests: string[] = []
  /** By idempotency key: a repeated request returns the first response. */
  private readonly responses = new Map<string, unknown>()
  private readonly interceptors = new Map<string, Interceptor[]>()

  /** Installs itself as the layer host for the rest of the test. */
  constructor(public document: LayerDocument) {
    this.routes.set(FETCH, () => ({ document: this.document }))
    this.routes.set(SAVE, (body: { base_revision: number; document: LayerDocumentBody }) => {
      if (body.base_revision !== this.document.revision || separationBusy(this.document))
        throw new DesktopApiError('CONFLICT', '冲突', 409)
      this.write(body.document.nodes)
      return { document: this.document }
    })
    this.routes.set('PATCH /api/projects/project', (project: { name: string }) => ({ project }))
    setLayerHost(this.host())
    onTestFinished(() => setLayerHost(null))
  }

  get nodes(): LayerNode[] {
    return this.document.document.nodes
  }

  node(id: string): LayerNode | undefined {
    return this.nodes.find((node) => node.id === id)
  }

  count(route: string): number {
    return this.requests.filter((request) => request === route).length
  }

  /** Makes a new revision, as a save from another window or a separation does. */
  write(nodes: LayerNode[], changes: Partial<LayerDocument> = {}): void {
    const revision = this.document.revision + 1
    this.document = {
      ...this.document,
      ...changes,
      revision,
      document: { ...this.document.document, revision, nodes },
    }
  }

  /** The next request succeeds. Call it before `failNext` to let a later one fail. */
  passNext(route: string): void {
    this.intercept(route, (handle) => handle())
  }

  failNext(route: string): void {
    this.intercept(route, () => {
      throw new Error(NETWORK_FAILURE)
    })
  }

  /** The next request is carried out, but its response is lost. */
  dropNext(route: string): void {
    this.intercept(route, (handle) => {
      handle()
      throw new Error(NETWORK_FAILURE)
    })
  }

  /** The next request is carried out, but its response waits for the returned function. */
  holdNext(route: string): () => void {
    let release = () => {}
    const released = new Promise<void>((resolve) => {
      release = resolve
    })
    this.intercept(route, async (handle) => {
      const response = handle()
      await released
      return response
    })
    return release
  }

  private intercept(route: string, interceptor: Interceptor): void {
    this.interceptors.set(route, [...(this.interceptors.get(route) ?? []), interceptor])
  }

  private async request(
    path: string,
    { method = 'GET', headers, body = null }: LayerRequest,
  ): Promise<unknown> {
    const route = `${method} ${path}`
    const handler = this.routes.get(route)
    if (!handler) throw new DesktopApiError('NOT_FOUND', `No route ${route}`, 404)
    this.requests.push(route)
    const key = headers?.['Idempotency-Key'] ?? crypto.randomUUID()
    const handle = () => {
      if (!this.responses.has(key)) {
        const response = handler(JSON.parse(JSON.stringify(body)) as never)
        this.responses.set(key, structuredClone(response))
      }
      return structuredClone(this.responses.get(key))
    }
    const interceptor = this.interceptors.get(route)?.shift()
    return interceptor ? interceptor(handle) : handle()
  }

  private host(): LayerHost {
    return {
      request: (path, request) => this.request(path, request),
      readAsset: async (url) => {
        const bytes = this.assets.get(url) ?? new TextEncoder().encode(url)
        if (bytes instanceof Error) throw bytes
        return bytes
      },
      uploadImage: async (file) => {
        this.assets.set(assetContentUrl(file.name), new Uint8Array(await file.arrayBuffer()))
        return { asset: { id: file.name } as ProjectAsset }
      },
      resolveAssetUrl: (url) => url,
      download: async (url, fileName) => this.requests.push(`DOWNLOAD ${url} ${fileName}`) > 0,
      prepareLocalSource: () => Promise.reject(new Error('The editor never prepares a source.')),
    }
  }
}
