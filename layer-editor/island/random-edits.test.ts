/*
 * Runs seeded random user actions on an island backed by a fake service, then opens the saved
 * document again and expects the same layers and pixels. Between the actions, saves are held, fail
 * or lose their response, fonts arrive late, and separations and paintings change the document on
 * the service. The actions share one random source, so a seed fixes their order, and one set of
 * hidden ids, which is compared with the saved nodes at the end. The helpers for separation also
 * check that the user's layers stay in their expected groups.
 */
import { encode } from 'fast-png'
import { expect, test, vi } from 'vitest'
import type { LayerDocument } from '../../contract/layer-document'
import { descendantsOf } from '../../engine/document/graph/traversal'
import type { NodeId } from '../../engine/document/records/node-id'
import type { Point } from '../../engine/document/records/point'
import type { SceneNode } from '../../engine/document/records/scene-node'
import { type SeededRandom, seededRandom } from '../../engine/document/testing/seeded-random'
import { createCanvasInputController } from '../../engine/editor/input/canvas-input-controller'
import { getEditedText, insertText } from '../../engine/editor/input/text/edited-text'
import { countDifferentPixels } from '../../engine/render/testing/scene-fixture'
import { DesktopApiError } from '../../renderer/api/client/desktop-api-error'
import { assetContentUrl } from '../document/layer-asset-url'
import { applyBitmapEdit } from '../repair/apply-bitmap-edit'
import { requestSeparation } from '../separation/request-separation'
import { type FakeService, SAVE } from '../testing/fake-service'
import { type LateFonts, lateFonts } from '../testing/late-fonts'
import {
  BACKGROUND,
  layerDocument,
  layerNode,
  recognizedText,
  TEXT_GROUP,
  textLayer,
} from '../testing/layer-documents'
import { openIsland } from '../testing/open-island'
import { viewPixels } from '../testing/view-pixels'
import { isSeparated } from './gates'
import type { Island } from './island'
import { toggleLayerLock, toggleLayerVisibility } from './layer-list/toggle-layer'
import { setFillColor } from './properties/fill-color'
import { setHorizontalAlign, setLineHeight, setVerticalAlign } from './properties/paragraph-style'
import { setGeometry } from './properties/set-geometry'
import { setText } from './properties/set-text'
import { setShadowEnabled } from './properties/text-shadow'
import { setStrokeEnabled } from './properties/text-stroke'
import { finishTextEdit } from './selection'
import { isProtected } from './structure/protected-nodes'
import { ensureSaved } from './sync/ensure-saved'
import { loadBackgrounds } from './sync/load-backgrounds'
import { refreshDocument } from './sync/refresh-document'
import { saveIfDirty } from './sync/save-if-dirty'
import { applyTextStyle, setFontSize, toggleDecoration } from './text/apply-text-style'
import { addQuickText } from './tools/add-quick-text'
import { chooseTool } from './tools/choose-tool'
import { deleteSelection } from './tools/delete-selection'
import { redoInIsland, undoInIsland } from './tools/undo-redo'
import { switchResultView, switchView } from './workspace/switch-view'

// Node has no FileReader.
vi.mock('../../renderer/api/client/read-file-base64', () => ({ readFileBase64: async () => '' }))

/**
 * Keyed by surface. addPaintingRoutes answers these routes, and applyPainting drops their
 * responses by the same keys.
 */
const APPLY = {
  source: 'POST /api/v2/layer-documents/document/source-applications',
  clean: 'POST /api/v2/layer-documents/document/background-repairs',
}
const SIZE = 300
const STEPS = 300
const SURFACES = ['source', 'reconstructed'] as const

/** A document that isn't separated had its first separation canceled. */
function startDocument(separated = true): LayerDocument {
  const document = layerDocument({
    separated,
    canvas: { width: SIZE, height: SIZE },
    nodes: [
      recognizedText('title', '标题 Title', { width: 150, height: 30 }),
      layerNode('group', 'group', { y: 100 }),
      textLayer('note', '说明文字', { parent_id: 'group', width: 90, height: 24 }),
      layerNode('photo', 'image', { asset_id: 'photo', x: 200, width: 60, height: 60 }),
    ],
  })
  // The id has to match the retry route for 'first' in addSeparationRoutes.
  const canceled = { id: 'first', status: 'canceled', run_id: 'run', attempt_count: 1 }
  return { ...document, active_separation: separated ? null : canceled }
}

/**
 * Passing the service of an earlier island opens a second one on the same stored document. Each
 * asset has a color of its own, so a view that draws the wrong image differs in its pixels.
 */
function open(document = startDocument(), service?: FakeService) {
  const colors = { source: [255, 255, 200], clean: [200, 255, 255], photo: [0, 128, 0] }
  const assets = Object.entries(colors).map(
    ([id, rgb]) => [assetContentUrl(id), onePixel(rgb)] as const,
  )
  return openIsland(document, { renderer: true, assets, service })
}

function onePixel(rgb: number[]): Uint8Array<ArrayBuffer> {
  return new Uint8Array(encode({ width: 1, height: 1, channels: 3, data: Uint8Array.from(rgb) }))
}

/**
 * Builds the list once; the random arguments are drawn when an action runs, not here. Each entry
 * is equally likely, so undo, which is listed twice, comes up twice as often as redo.
 */
function userActions(
  { island, service }: Awaited<ReturnType<typeof open>>,
  random: SeededRandom,
  hiddenIds: Set<NodeId>,
  fonts: LateFonts,
): (() => unknown)[] {
  const { editor } = island
  const { pick, int, chance } = random
  const input = createCanvasInputController(editor, { keepParents: true })
  // The margin of 50 lets drags start or end outside the canvas.
  const anywhere = () => ({ x: int(-50, SIZE + 50), y: int(-50, SIZE + 50) })
  const drag = (from: Point, to: Point, altKey = false) => {
    const pointer = (page: Point) => ({
      page,
      screen: page,
      client: page,
      button: 0,
      shiftKey: false,
      altKey,
    })
    // Without pan and zoom, page and screen coordinates are the same, which is why one point can
    // serve for all three fields of the pointer.
    Object.assign(editor.state, { panX: 0, panY: 0, zoom: 1 })
    input.press(pointer(from))
    input.move(pointer(to))
    input.release()
  }
  const isRecognized = ({ parentId }: SceneNode) => parentId === TEXT_GROUP
  // Ends an open text edit before it picks. Hidden and locked layers can be picked too, so callers
  // that need a visible one check for it. Returns undefined if no layer qualifies.
  const selectLayer = (isCandidate = (_: SceneNode) => true) => {
    finishTextEdit(island)
    const layers = [...editor.graph.getAllNodes()].filter(
      (node) =>
        !['CANVAS', 'FRAME'].includes(node.type) &&
        !isProtected(island, node.id) &&
        isCandidate(node),
    )
    const node = layers.length > 0 ? pick(layers) : undefined
    if (node) editor.select([node.id])
    return node
  }
  // The share tells where the layer is grabbed: 0.5 is the center and 1 the lower right corner. A
  // layer of 60 by 60 at (200, 0) is pressed at (230, 30) or at (260, 60).
  const dragLayer = (share: number, altKey: boolean, isCandidate?: typeof isRecognized) => {
    const node = selectLayer(isCandidate)
    if (!node?.visible) return
    const { x, y } = editor.graph.getAbsolutePosition(node.id)
    // Holds the node objects from before the drag, so that copies made by it can be told apart
    // afterwards.
    const known = new Set(editor.graph.getAllNodes())
    drag({ x: x + share * node.width, y: y + share * node.height }, anywhere(), altKey)
    // The copy of a group has copies of its hidden layers.
    for (const copy of editor.graph.getAllNodes()) {
      // Hidden copies would otherwise be missing from hiddenIds and fail the comparison with the
      // saved nodes.
      if (!known.has(copy) && !copy.visible) hiddenIds.add(copy.id)
    }
  }
  const randomText = () => pick(['你好', 'two words and more', '一\n二三四五六七八九十'])

  return [
    () => selectLayer(),
    () => dragLayer(0.5, chance(0.5)),
    () => dragLayer(0.5, true, isRecognized),
    () => dragLayer(1, false),
    () => addQuickText(island),
    function draw() {
      chooseTool(island, pick(['TEXT', 'RECTANGLE', 'ELLIPSE'] as const))
      const start = anywhere()
      // In about half of the cases the end is the start, which makes it a click instead of a drag.
      drag(start, pick([start, anywhere()]))
      const text = editor.graph.getNode(editor.state.editingTextId ?? '')
      if (text) editor.textEditor?.insert(randomText(), text)
      finishTextEdit(island)
    },
    function selectCharacters() {
      const node = selectLayer()
      if (!node?.visible) return
      // The edit stays open when this action ends, so the next one, such as setFontSize, can meet
      // a text with selected characters.
      editor.startTextEditing(node.id)
      editor.textEditor?.moveToLineStart(false)
      editor.textEditor?.moveRight(true)
    },
    function typeOnCanvas() {
      const node = selectLayer()
      if (!node?.visible) return
      editor.startTextEditing(node.id)
      if (chance(0.5)) editor.textEditor?.selectAll()
      const edited = getEditedText(editor)
      if (!edited) return
      insertText(edited, randomText())
      // Taken while the edit is still open: ending it must not change a pixel.
      const typed = viewPixels(island)
      finishTextEdit(island)
      expect(countDifferentPixels(viewPixels(island), typed, 2), 'commit').toBe(0)
    },
    function toggleVisibility() {
      const id = selectLayer()?.id
      if (!id) return
      toggleLayerVisibility(island, id)
      // Set.delete returns false for an id that was not in the set, so this line toggles: a hidden
      // layer leaves the set, a visible one joins it.
      if (!hiddenIds.delete(id)) hiddenIds.add(id)
    },
    () => toggleLayerLock(island, selectLayer()?.id ?? ''),
    () =>
      setGeometry(
        island,
        pick(['x', 'width', 'height', 'rotation', 'opacity'] as const),
        int(20, 100),
      ),
    () => setFillColor(island, { color: pick(['#FF0000', '#0000FF']), opacity: pick([0.4, 1]) }),
    () => setFontSize(island, int(10, 40)),
    () => setLineHeight(island, pick([1, 1.5, 2])),
    () => setText(island, randomText()),
    () => setVerticalAlign(island, pick(['TOP', 'CENTER', 'BOTTOM'] as const)),
    () => setHorizontalAlign(island, pick(['LEFT', 'CENTER', 'RIGHT'] as const)),
    () => setGeometry(island, pick(['height', 'rotation'] as const), pick([5, 90, 200])),
    () => applyTextStyle(island, { fontFamily: fonts.newFamily() }, '修改字体'),
    () => fonts.arrive(),
    () => toggleDecoration(island, 'UNDERLINE'),
    () => pick([setStrokeEnabled, setShadowEnabled])(island, chance(0.7)),
    () => deleteSelection(island),
    () => undoInIsland(island),
    () => undoInIsland(island),
    () => redoInIsland(island),
    () => switchView(island, pick(SURFACES)),
    () => separate(island, service, random),
    () => separateInOtherWindow(island, service, random),
    () => applyPainting(island, service, random),
  ]
}

/** Starts or retries a separation, and ends it. */
async function separate(
  island: Island,
  service: FakeService,
  { pick }: SeededRandom,
): Promise<void> {
  // The request would wait for a save whose response is on hold.
  if (island.runningSave !== null) return
  // Recorded before the request, because the separation may move layers. If the document isn't
  // separated yet, the user's layers are expected in 'group-source-edits' afterwards, whatever the
  // outcome. Setting keys that exist doesn't disturb the iteration.
  const expected = groupsOfUserLayers(island)
  if (!isSeparated(island)) for (const id of expected.keys()) expected.set(id, 'group-source-edits')
  await requestSeparation(island)
  // This function ends the separation and refreshes by itself, so a poll must not do so in
  // between.
  clearTimeout(island.separationPoll.timer)
  const separation = service.document.active_separation
  // Nothing was started, so there is nothing to end.
  if (separation?.status !== 'queued') return

  const status = pick(['canceled', 'failed', 'succeeded'] as const)
  endSeparation(service, status)
  await refreshDocument(island, true)
  expect(groupsOfUserLayers(island), status).toEqual(expected)
}

/**
 * A canceled or failed separation changes its status only. A successful one also replaces the
 * nodes in the text group with one new text and gives the background the clean image.
 */
function endSeparation(service: FakeService, status: 'canceled' | 'failed' | 'succeeded'): void {
  const separation = service.document.active_separation!
  service.document = { ...service.document, active_separation: { ...separation, status } }
  if (status !== 'succeeded') return
  const kept = service.nodes.filter(({ parent_id }) => parent_id !== TEXT_GROUP)
  // The separation's id makes the text's id differ from one result to the next.
  const text = recognizedText(`text-${separation.id}`, '新标题', { width: 90, height: 30 })
  service.write(
    [...kept, text].map((node) => (node.id === BACKGROUND ? { ...node, asset_id: 'clean' } : node)),
    {
      stable_separation_id: separation.id,
      clean_background_url: assetContentUrl('clean'),
      clean_background_asset_id: 'clean',
    },
  )
}

/** Another window runs a separation, and may save its result before this one has. */
async function separateInOtherWindow(
  island: Island,
  service: FakeService,
  { pick, chance }: SeededRandom,
): Promise<void> {
  if (island.runningSave !== null) return
  finishTextEdit(island)
  const expected = groupsOfUserLayers(island)
  if (!isSeparated(island)) for (const id of expected.keys()) expected.set(id, 'group-source-edits')
  // Both islands use the same service, so what the other one starts changes the document that this
  // one saves to.
  const other = (await openIsland(service.document, { service })).island
  await requestSeparation(other)
  clearTimeout(other.separationPoll.timer)
  // This window learns of the separation from a save.
  if (chance(0.5)) await saveIfDirty(island)
  const status = pick(['canceled', 'succeeded'] as const)
  endSeparation(service, status)
  // By now the service may hold a result that this window has not loaded.
  await saveIfDirty(island)

  // The first call plays the other window's save; later calls do nothing, so the second refresh
  // below runs without another foreign write.
  const afterLoad = vi.fn(async () => {})
  afterLoad.mockImplementationOnce(async () => {
    // Two windows that fit a result's texts both save them, and the other one may be the first.
    if (island.store.getState().saveState !== 'dirty') return
    // Moves the recognized texts to x = 11 on the service while this window still has unsaved
    // changes to its own.
    service.write(service.nodes.map((node) => (node.recognition ? { ...node, x: 11 } : node)))
  })
  island.features.push({ afterLoad })
  await refreshDocument(island, true)
  await refreshDocument(island, true)
  // Removes the feature pushed above, so that later steps refresh without it.
  island.features.pop()
  expect(island.store.getState().saveState).not.toBe('conflict')
  // After a cancellation, only the absence of a conflict is checked.
  if (status === 'succeeded') expect(groupsOfUserLayers(island)).toEqual(expected)
}

/** Paints an image and applies it. The response may be lost, and that of the next save too. */
async function applyPainting(
  island: Island,
  service: FakeService,
  { pick, chance }: SeededRandom,
): Promise<void> {
  // The painting is applied to a saved document; if saving fails, the step is skipped.
  if (island.runningSave !== null || !(await ensureSaved(island))) return
  const surface = isSeparated(island) ? pick(['source', 'clean'] as const) : 'source'
  await (surface === 'clean' ? switchResultView(island, surface) : switchView(island, surface))
  // No real painting takes place. The blob can be empty because the route makes its own image and
  // doesn't look at the upload. The flag below is set by hand for the same reason.
  vi.spyOn(island.repairCanvases[surface], 'applyRepair').mockResolvedValue(new Blob())
  island.store.setState({ hasUnappliedBitmapEdit: true })
  // The response to the painting is lost in 60% of the runs, and the trouble with the saves
  // follows in 60% of those, which is 36% of all.
  if (chance(0.6)) {
    service.dropNext(APPLY[surface])
    // The first save is rejected, as it is based on the revision before the painting.
    if (chance(0.6)) for (const _ of ['rejected', 'lost']) service.dropNext(SAVE)
  }
  await applyBitmapEdit(island)
  // Waits for a save that applying may have started, so that it doesn't run on into the next step.
  await island.runningSave
  island.store.setState({ hasUnappliedBitmapEdit: false })
  if (surface === 'clean') await switchView(island, 'reconstructed')
}

function addPaintingRoutes(service: FakeService): void {
  for (const surface of ['source', 'clean'] as const) {
    service.routes.set(APPLY[surface], ({ base_revision }: { base_revision: number }) => {
      // A painting based on an older revision is refused, as a concurrent change would be.
      if (base_revision !== service.document.revision)
        throw new DesktopApiError('CONFLICT', '冲突', 409)
      // The revision is read before the write. At revision 7, the asset is 'painted-7' with the
      // color (7, 99, 0), so paintings at nearby revisions can be told apart by their pixels.
      const id = `painted-${service.document.revision}`
      const url = assetContentUrl(id)
      service.assets.set(url, onePixel([service.document.revision % 256, 99, 0]))
      // Until there is a clean background, the background layer shows the source image, so
      // painting the source changes it too. Later, only painting the clean surface does.
      const isBackground = surface === 'clean' || !service.document.clean_background_url
      service.write(
        service.nodes.map((node) =>
          node.id === BACKGROUND && isBackground ? { ...node, asset_id: id } : node,
        ),
        surface === 'clean'
          ? { clean_background_asset_id: id, clean_background_url: url }
          : { source_asset_id: id, source_url: url },
      )
      return { document: service.document }
    })
  }
}

/**
 * Maps each layer that wasn't recognized to the top group that holds it, however deep it is
 * nested. A move within a top group therefore doesn't show, but a move to another one does.
 */
function groupsOfUserLayers(island: Island): Map<NodeId, NodeId> {
  const { graph, frameId, metadataByNodeId } = island.store.getState().adapter
  return new Map(
    graph
      .getChildren(frameId)
      .flatMap((group) => descendantsOf(graph, group.id).map(({ id }) => [id, group.id] as const))
      .filter(([id]) => !metadataByNodeId.get(id)?.recognition),
  )
}

function addSeparationRoutes(service: FakeService): void {
  const start = () => {
    const id = crypto.randomUUID()
    service.document.active_separation = {
      id,
      status: 'queued',
      run_id: 'run',
      attempt_count: 1,
      input_document_revision: service.document.revision,
    }
    // Every start registers the retry route for its own id, so a separation that was canceled or
    // failed can be started again, any number of times.
    service.routes.set(`POST /api/v2/layer-separations/${id}/retry`, start)
    return { document: service.document }
  }
  service.routes.set('POST /api/v2/layer-documents/document/separation', start)
  service.routes.set('POST /api/v2/layer-separations/first/retry', start)
}

/** Starts a save that is slow, fails or loses its response. */
function startTroubledSave(
  island: Island,
  service: FakeService,
  random: SeededRandom,
): (() => void) | undefined {
  // If the call returns a function, the response is on hold until that function is called.
  const release = service[random.pick(['holdNext', 'failNext', 'dropNext'] as const)](SAVE)
  // Not awaited, because a held save can't finish before its release, which comes in a later step.
  void saveIfDirty(island)
  return release ?? undefined
}

/** Draws the view, which requests the fonts of recognized text, then delivers those fonts. */
async function showWithFonts(island: Island, fonts: LateFonts): Promise<void> {
  viewPixels(island, 'reconstructed')
  await fonts.arrive()
}

/**
 * Lists the texts whose lines need more height than their box has. Recognized texts and the one
 * being edited are left out. The 0.5 allows for rounding: in a box of 24, a measured height of
 * 24.4 passes and 24.6 doesn't. A text that can't be measured counts as 0.
 */
function overflowingTexts({ editor, store }: Island): NodeId[] {
  const { metadataByNodeId } = store.getState().adapter
  return [...editor.graph.getAllNodes()]
    .filter(({ id }) => !metadataByNodeId.get(id)?.recognition && id !== editor.state.editingTextId)
    .filter((node) => (editor.renderer!.measureTextNode(node)?.height ?? 0) > node.height + 0.5)
    .map(({ id }) => id)
}

/**
 * The order of the list counts in the comparison too, so a changed stacking order is noticed. The
 * top groups are left out, but their ids still show as the parentId of their layers.
 */
function layerOutline({ editor, store }: Island) {
  return editor.graph.flattenTree(store.getState().adapter.frameId).flatMap(({ node, depth }) =>
    // An empty source edit group is saved only with the next edit.
    depth === 0
      ? []
      : {
          id: node.id,
          type: node.type,
          parentId: node.parentId,
          text: node.text,
          locked: node.locked,
        },
  )
}

test.each([1, 2, 3, 4, 5, 6])(
  'after random edits, separations, late fonts and failed saves, a reload shows the same (seed %i)',
  async (seed) => {
    const random = seededRandom(seed)
    const fonts = await lateFonts()
    // Even seeds start with a separated document, odd ones with the canceled separation.
    const opened = await open(startDocument(seed % 2 === 0))
    const { island, service } = opened
    // The routes have to exist before the first action, which may already be a separation or a
    // painting.
    addSeparationRoutes(service)
    addPaintingRoutes(service)
    // Resolves at once, so no step waits for an animation.
    island.separationMotion = { reveal: async () => {} }
    const hiddenIds = new Set<NodeId>()
    const actions = userActions(opened, random, hiddenIds, fonts)
    // Works as a stack: the latest troubled save is released first, and older ones can stay on
    // hold for many steps. Saves without a hold leave undefined here, hence the optional calls.
    const releases: ((() => void) | undefined)[] = []
    for (let step = 0; step < STEPS; step++) {
      await random.pick(actions)()
      // Checked after every step, so that a failure names the action's step and not just the seed.
      expect(overflowingTexts(island), `step ${step}`).toEqual([])
      if (
        island.store.getState().saveState === 'dirty' &&
        island.runningSave === null &&
        random.chance(0.2)
      ) {
        releases.push(startTroubledSave(island, service, random))
      }
      if (random.chance(0.2)) releases.pop()?.()
    }
    // The order matters: the edit ends and the fonts arrive first, as both may still change texts.
    // Then the held responses are released, since ensureSaved could not finish while one is
    // pending.
    finishTextEdit(island)
    await showWithFonts(island, fonts)
    for (const release of releases) release?.()
    expect(await ensureSaved(island)).toBe(true)

    const savedAsHidden = service.nodes.filter(({ visible }) => !visible).map(({ id }) => id)
    // Layers that were hidden and then deleted are still in hiddenIds, so ids that the service no
    // longer has are dropped.
    expect(new Set(savedAsHidden)).toEqual(new Set([...hiddenIds].filter((id) => service.node(id))))
    await loadBackgrounds(island)
    // Opened from the service's document, so it can show only what was really saved.
    const reopened = (await open(fonts.withColdFamilies(service.document), service)).island
    await showWithFonts(reopened, fonts)
    expect(layerOutline(reopened)).toEqual(layerOutline(island))
    for (const surface of SURFACES) {
      expect(
        countDifferentPixels(viewPixels(reopened, surface), viewPixels(island, surface), 2),
        surface,
      ).toBe(0)
    }
  },
  30_000,
)
