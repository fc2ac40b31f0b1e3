import type { SceneNode } from '../../../engine/document/records/scene-node'
import { resolveCharacterStyle } from '../../../engine/fonts/node-fonts'
import { type ResolvedFace, resolveFace } from '../../fonts/family-weights'
import { isLocalFontId } from '../../fonts/local-font-id'
import type { Island } from '../island'
import { invalidatePreviews } from '../preview/invalidate-previews'
import { selectedNode } from '../selection'
import { ensureFaceLoaded, resolveFamilyInfo } from './load-face'

interface LocalFaceUse extends ResolvedFace {
  node: SceneNode
  family: string
}

/** One use of each machine face in the document, by a key of family, weight and slant. */
export function documentLocalFontKeys({ editor }: Island): Map<string, LocalFaceUse> {
  const uses = new Map<string, LocalFaceUse>()
  for (const node of editor.graph.getAllNodes()) {
    if (node.type !== 'TEXT') continue
    for (const run of [undefined, ...node.styleRuns.map(({ style }) => style)]) {
      if (!isLocalFontId(run?.fontFamily || node.fontFamily)) continue
      const { fontFamily: family, fontWeight: weight, italic } = resolveCharacterStyle(node, run)
      uses.set(`${family}|${weight}|${italic}`, { node, family, weight, italic })
    }
  }
  return uses
}

/** Loads the document's machine faces and redraws. Stops when `localFontEpoch` changes. */
export async function reloadDocumentLocalFaces(island: Island, epoch: number): Promise<void> {
  const isCurrent = () => island.localFontEpoch === epoch
  for (const { node, family, weight, italic } of documentLocalFontKeys(island).values()) {
    const info = await resolveFamilyInfo(island, family, isCurrent)
    if (info) await ensureFaceLoaded(island, node, info, resolveFace(info, weight, italic))
    if (!isCurrent()) return
  }
  refreshTextRendering(island)
}

/** Loads the faces that an edit, undo or reload brings in. Returns the unsubscribe function. */
export function watchDocumentLocalFaces(island: Island): () => void {
  const listKeys = () => [...documentLocalFontKeys(island).keys()].sort().join()
  let knownKeys = listKeys()
  return island.store.subscribe(({ viewTick }, previous) => {
    if (viewTick === previous.viewTick) return
    const keys = listKeys()
    if (keys === knownKeys) return
    knownKeys = keys
    island.localFontsLoad = Promise.all([
      island.localFontsLoad,
      reloadDocumentLocalFaces(island, island.localFontEpoch),
    ])
  })
}

/** Redraws all text after the available faces have changed. */
export function refreshTextRendering(island: Island): void {
  const { editor } = island
  const node = selectedNode(island)
  invalidatePreviews(island)
  editor.requestRender()
  if (node && node.id === editor.state.editingTextId) editor.textEditor?.rebuildParagraph(node)
}
