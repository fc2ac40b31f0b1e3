import { onTestFinished, vi } from 'vitest'
import type { FontManifest } from '../../contract/font-manifest'
import type { LayerDocument } from '../../contract/layer-document'
import type { NodeId } from '../../engine/document/records/node-id'
import { createEditor, type Editor } from '../../engine/editor/create-editor'
import { fontManager } from '../../engine/fonts/font-manager'
import { setTextMeasurer } from '../../engine/layout/text-measurer'
import { createRasterRenderer } from '../../engine/render/testing/scene-fixture'
import { buildLayerGraph } from '../document/build-layer-graph'
import { createIsland } from '../island/create-island'
import { disposeIsland } from '../island/dispose-island'
import type { Island, IslandInputs, IslandScreen, StageLayout } from '../island/island'
import { startIsland } from '../island/start-island'
import { FakeService } from './fake-service'

interface OpenOptions extends Partial<Pick<IslandInputs, 'fontManifest' | 'loadFont'>> {
  /** Registers a real renderer, which text fitting and editing on the canvas need. */
  renderer?: boolean
  screen?: IslandScreen
  /** Opens the document of this service, as another window does. */
  service?: FakeService
  /** Image bytes by URL. */
  assets?: Iterable<readonly [string, Uint8Array<ArrayBuffer>]>
  /** Runs before start-up: add features, or arrange the service. */
  prepare?(island: Island, service: FakeService): void
}

const EMPTY_MANIFEST: FontManifest = { version: 'test', fonts: [] }

/** A started island on the real engine and a fake service. It is disposed when the test ends. */
export async function openIsland(document: LayerDocument, options: OpenOptions = {}) {
  const service = options.service ?? new FakeService(document)
  for (const [url, bytes] of options.assets ?? []) service.assets.set(url, bytes)
  const adapter = await buildLayerGraph(document)
  const editor = createEditor({ graph: adapter.graph })
  if (options.renderer) await attachRenderer(editor)
  const onNotify = vi.fn<IslandInputs['onNotify']>()
  const island = createIsland({
    initialDocument: document,
    initialAdapter: adapter,
    sourceName: document.source_name,
    editor,
    fontManifest: options.fontManifest ?? EMPTY_MANIFEST,
    loadFont: options.loadFont ?? ((...face) => fontManager.loadFont(...face)),
    currentUser: null,
    onReady: vi.fn(),
    onNavigateWorkspace: vi.fn(),
    onNavigateProject: vi.fn(),
    onProjectRenamed: vi.fn(),
    onNotify,
  })
  onTestFinished(() => {
    // This is not awaited: the test may have left a response on hold.
    void disposeIsland(island)
  })
  options.prepare?.(island, service)
  await startIsland(island, options.screen ?? null)
  return {
    island,
    editor,
    service,
    onNotify,
    state: island.store.getState,
    /** A node of the current graph. */
    node: (id: NodeId) => editor.graph.getNode(id)!,
  }
}

/** A screen whose updates resolve at once and that confirms everything. */
export function fakeScreen(layout: StageLayout | null = null) {
  return {
    afterUpdate: async () => {},
    nextFrame: async () => {},
    confirm: vi.fn(async (_message: string) => true),
    measureStage: () => layout,
    focusProjectName: vi.fn(),
    isTyping: vi.fn((): boolean => false),
    captureZoomHandoff: vi.fn(),
    releaseZoomHandoff: vi.fn(),
    removeZoomHandoff: vi.fn(),
  } satisfies IslandScreen
}

async function attachRenderer(editor: Editor): Promise<void> {
  const renderer = await createRasterRenderer(1)
  // As on a mounted canvas, the editor hears of every font that arrives.
  await renderer.loadFonts(editor.requestRender)
  editor.setGraphicsLibrary(renderer.graphicsLibrary, renderer)
  onTestFinished(() => {
    editor.textEditor?.stop()
    editor.removeCanvasRenderer(renderer)
    renderer.destroy()
    setTextMeasurer(null)
  })
}
