import { ancestorsOf, isDescendant } from '../../../engine/document/graph/traversal'
import { clamp } from '../../../engine/document/records/clamp'
import type { NodeChanges, SceneNode } from '../../../engine/document/records/scene-node'
import { DEFAULT_LINE_HEIGHT } from '../../document/read-layer-node'
import { DEFAULT_LAYER_FAMILY } from '../../fonts/default-family'
import type { Island } from '../island'
import { surfaceOf } from '../state'
import { keepTextSaveable } from '../text/keep-text-saveable'
import { withoutTracking } from '../tracking'
import { showHiddenPanel } from '../workspace/toggle-panel'
import { newLayerParentId } from './source-edit-group'
import { rememberVisibility } from './visibility'

/** The engine names drawn layers in English. */
const DRAWN_LAYER_NAMES = new Map([
  ['Rectangle', '矩形'],
  ['Ellipse', '圆形'],
  ['Text', '文字'],
])

export function defaultTextSize(island: Island): number {
  const { width, height } = island.store.getState().currentDocument.canvas
  return clamp(Math.round(Math.min(width / 32, height / 8)), 18, 512)
}

export function newTextFont(island: Island): NodeChanges {
  const fontSize = defaultTextSize(island)
  return { fontFamily: DEFAULT_LAYER_FAMILY, fontSize, lineHeight: DEFAULT_LINE_HEIGHT * fontSize }
}

/** Fits a node that was drawn, duplicated or brought back by undo into the document. */
export function prepareNewNode(island: Island, node: SceneNode): void {
  const { graph, state } = island.editor
  const { adapter, savedBody, rememberedVisibility } = island.store.getState()
  // The island creates some groups itself.
  const isFromUser = island.trackingDepth === 0
  const isStray = isFromUser && node.id !== adapter.frameId && node.parentId === state.currentPageId
  // A new separation replaces the recognized texts, but a copy of one is the user's own layer.
  const isCopyOfRecognized =
    isFromUser &&
    !adapter.metadataByNodeId.has(node.id) &&
    isDescendant(graph, node.id, savedBody.groups.ai_text_group_id)
  const chosenVisibility = rememberedVisibility.get(node.id)

  withoutTracking(island, () => {
    if (chosenVisibility !== undefined) {
      // Undo restores `visible` as it was at deletion, when a view may have been hiding the node.
      graph.updateNode(node.id, { visible: chosenVisibility })
    } else if (node.type === 'TEXT' && node.text === '' && state.activeTool === 'TEXT') {
      graph.updateNode(node.id, newTextFont(island))
    }
    const name = isStray && DRAWN_LAYER_NAMES.get(node.name)
    if (name) graph.updateNode(node.id, { name })
    // A duplicate of recognized text has no recognition. Text being drawn is still empty.
    if (node.text) keepTextSaveable(island, node.id, node)
    if (isStray || isCopyOfRecognized) graph.reparentNode(node.id, newLayerParentId(island))
  })
  if (chosenVisibility === undefined) {
    showAncestors(island, node)
    if (isFromUser) showHiddenPanel(island, surfaceOf(island.store.getState().viewMode))
  }
  rememberVisibility(island, node.id)
}

/** A new layer in a hidden group would be invisible. */
function showAncestors(island: Island, node: SceneNode): void {
  const { graph } = island.editor
  for (const { id, visible } of ancestorsOf(graph, node.id)) {
    if (visible) continue
    withoutTracking(island, () => graph.updateNode(id, { visible: true }))
    rememberVisibility(island, id)
  }
}
