import { reorderInAutoLayout } from './commands/auto-layout/reorder-in-auto-layout'
import { setLayoutMode } from './commands/auto-layout/set-layout-mode'
import { removeCanvasRenderer, setGraphicsLibrary } from './commands/canvases'
import { copySelectionAsText, writeCopyData } from './commands/clipboard/copy'
import { copySelectionAsJSX } from './commands/clipboard/copy-as-jsx'
import { copySelectionAsSVG } from './commands/clipboard/copy-as-svg'
import { duplicateSelected } from './commands/clipboard/duplicate'
import { storeImage } from './commands/clipboard/images'
import { pasteFromHTML } from './commands/clipboard/paste'
import { placeFiles, placeImageFiles } from './commands/clipboard/place-files'
import {
  createComponentFromSelection,
  createComponentSetFromComponents,
} from './commands/components/create-component'
import { focusComponent, goToMainComponent } from './commands/components/focus-component'
import {
  getInstanceComponentPropertyDefinitions,
  getInstanceComponentPropertyValue,
  setInstanceComponentProperty,
  switchInstanceVariant,
} from './commands/components/instance-properties'
import { createInstanceFromComponent, detachInstance } from './commands/components/instances'
import {
  addPropertyDefinition,
  getComponentSetPropertyDefs,
  removePropertyDefinition,
  renamePropertyDefinition,
} from './commands/components/property-definitions'
import {
  collectVariantOptions,
  findVariantByValues,
  getComponentSetVariantConflicts,
  getDefaultVariantForComponentSet,
} from './commands/components/variants'
import {
  getChildren,
  getImage,
  getLayerTree,
  getNode,
  getPages,
  replaceGraph,
} from './commands/graph-access'
import {
  commitDuplicateMove,
  commitMove,
  commitMoveWithReparent,
} from './commands/history/commit-move'
import {
  commitGroupResize,
  commitNodeUpdate,
  commitResize,
  commitRotation,
} from './commands/history/commit-update'
import { restorePageFromSnapshot, snapshotPage } from './commands/history/page-snapshot'
import { pushUndoEntry, redoAction, undoAction } from './commands/history/undo-redo'
import {
  enterContainer,
  exitContainer,
  validateEnteredContainer,
} from './commands/navigation/entered-container'
import {
  setAutoLayoutHover,
  setDropTarget,
  setHoveredNode,
  setLayoutInsertIndicator,
  setMarquee,
  setRotationPreview,
  setSnapGuides,
} from './commands/navigation/overlay-hints'
import {
  addPage,
  deletePage,
  movePage,
  renamePage,
  setPageColor,
} from './commands/navigation/pages'
import { hitTestAtPoint, selectAtPoint } from './commands/navigation/select-at-point'
import {
  clearSelection,
  getSelectedNode,
  getSelectedNodes,
  select,
  selectAll,
  selectInverse,
} from './commands/navigation/selection'
import { clearPageViewports, switchPage } from './commands/navigation/switch-page'
import {
  applyZoom,
  pan,
  screenToCanvas,
  setZoomAroundPoint,
  zoomTo100,
  zoomToBounds,
  zoomToFit,
  zoomToLevel,
  zoomToSelection,
} from './commands/navigation/viewport'
import { alignNodes, canDistributeNodes, distributeNodes } from './commands/nodes/align'
import { setDocumentColorSpace } from './commands/nodes/color-space'
import { flipNodes, rotateNodes } from './commands/nodes/flip-rotate'
import { flushNudge, nudgeSelected } from './commands/nodes/nudge'
import { setOpacity, updateNode, updateNodeWithUndo } from './commands/nodes/update-node'
import { adoptNodesIntoSection } from './commands/shapes/adopt-into-section'
import { createShape } from './commands/shapes/create-shape'
import { createFrameFromPreset, resizeFrameToPreset } from './commands/shapes/frame-presets'
import {
  penAddVertex,
  penCancel,
  penCommit,
  penSetClosingToFirst,
  penSetDragTangent,
  penSetKnotPosition,
  penSetPendingClose,
} from './commands/shapes/pen'
import { setTool } from './commands/shapes/set-tool'
import { booleanOperationSelected } from './commands/structure/boolean-operation'
import { deleteSelected } from './commands/structure/delete'
import {
  flattenSelected,
  outlineStrokeSelected,
  outlineTextSelected,
} from './commands/structure/flatten'
import { previewRenameSelected, renameNode, renameSelected } from './commands/structure/rename'
import { reorderChildWithUndo } from './commands/structure/reorder-child'
import { isTopLevel, moveToPage, reparentNodes } from './commands/structure/reparent'
import { bringForward, bringToFront, sendBackward, sendToBack } from './commands/structure/stacking'
import {
  toggleLock,
  toggleNodeLock,
  toggleNodeVisibility,
  toggleVisibility,
} from './commands/structure/toggles'
import { ungroupSelected } from './commands/structure/ungroup'
import { replaceNodeWithVectorFrame } from './commands/structure/vectorize'
import {
  frameSelection,
  groupSelected,
  wrapInAutoLayout,
  wrapSelectionInContainer,
} from './commands/structure/wrap'
import { loadFontsForNodes } from './commands/text/load-fonts'
import { commitTextEdit, fitEditedText, startTextEditing } from './commands/text/text-editing'
import { bindVariable, unbindVariable } from './commands/variables/bindings'
import {
  addMode,
  duplicateMode,
  removeMode,
  renameMode,
  setActiveMode,
  setDefaultMode,
} from './commands/variables/modes'
import {
  getCollection,
  getCollectionCount,
  getCollections,
  getVariable,
  getVariableCount,
  getVariablesByType,
  getVariablesForCollection,
  resolveColorVariable,
  resolveNumberVariable,
} from './commands/variables/queries'
import {
  addCollection,
  addVariable,
  removeCollection,
  removeVariable,
  renameCollection,
  renameVariable,
  updateVariableValue,
} from './commands/variables/variables'
import { setComponentSyncPaused } from './component-sync'

/** Each function listed here becomes a member of `Editor`, bound to that editor's context. */
export const editorCommands = {
  getNode,
  getImage,
  getChildren,
  getPages,
  getLayerTree,
  replaceGraph,
  setGraphicsLibrary,
  removeCanvasRenderer,

  select,
  clearSelection,
  selectAll,
  selectInverse,
  getSelectedNodes,
  getSelectedNode,
  hitTestAtPoint,
  selectAtPoint,
  enterContainer,
  exitContainer,
  validateEnteredContainer,

  setMarquee,
  setSnapGuides,
  setRotationPreview,
  setHoveredNode,
  setDropTarget,
  setLayoutInsertIndicator,
  setAutoLayoutHover,

  switchPage,
  addPage,
  deletePage,
  movePage,
  renamePage,
  setPageColor,
  clearPageViewports,

  screenToCanvas,
  setZoomAroundPoint,
  applyZoom,
  pan,
  zoomToBounds,
  zoomToFit,
  zoomTo100,
  zoomToLevel,
  zoomToSelection,

  setTool,
  createShape,
  createFrameFromPreset,
  resizeFrameToPreset,
  adoptNodesIntoSection,
  penAddVertex,
  penSetDragTangent,
  penSetClosingToFirst,
  penSetPendingClose,
  penSetKnotPosition,
  penCommit,
  penCancel,

  updateNode,
  updateNodeWithUndo,
  setOpacity,
  nudgeSelected,
  flushNudge,
  alignNodes,
  canDistributeNodes,
  distributeNodes,
  flipNodes,
  rotateNodes,
  setDocumentColorSpace,

  isTopLevel,
  reparentNodes,
  moveToPage,
  bringForward,
  sendBackward,
  bringToFront,
  sendToBack,
  wrapSelectionInContainer,
  wrapInAutoLayout,
  groupSelected,
  frameSelection,
  ungroupSelected,
  booleanOperationSelected,
  replaceNodeWithVectorFrame,
  flattenSelected,
  outlineTextSelected,
  outlineStrokeSelected,
  reorderChildWithUndo,
  toggleNodeVisibility,
  toggleNodeLock,
  toggleVisibility,
  toggleLock,
  renameNode,
  previewRenameSelected,
  renameSelected,
  deleteSelected,

  writeCopyData,
  pasteFromHTML,
  duplicateSelected,
  storeImage,
  placeFiles,
  placeImageFiles,
  copySelectionAsText,
  copySelectionAsSVG,
  copySelectionAsJSX,

  setLayoutMode,
  reorderInAutoLayout,

  createComponentFromSelection,
  createComponentSetFromComponents,
  createInstanceFromComponent,
  setComponentSyncPaused,
  detachInstance,
  focusComponent,
  goToMainComponent,
  getComponentSetPropertyDefs,
  addPropertyDefinition,
  removePropertyDefinition,
  renamePropertyDefinition,
  collectVariantOptions,
  findVariantByValues,
  getDefaultVariantForComponentSet,
  getComponentSetVariantConflicts,
  getInstanceComponentPropertyDefinitions,
  getInstanceComponentPropertyValue,
  setInstanceComponentProperty,
  switchInstanceVariant,

  getVariable,
  getVariablesByType,
  getVariablesForCollection,
  getVariableCount,
  getCollection,
  getCollections,
  getCollectionCount,
  resolveColorVariable,
  resolveNumberVariable,
  addVariable,
  removeVariable,
  renameVariable,
  updateVariableValue,
  addCollection,
  removeCollection,
  renameCollection,
  addMode,
  duplicateMode,
  removeMode,
  renameMode,
  setDefaultMode,
  setActiveMode,
  bindVariable,
  unbindVariable,

  startTextEditing,
  fitEditedText,
  commitTextEdit,
  loadFontsForNodes,

  undoAction,
  redoAction,
  pushUndoEntry,
  commitMove,
  commitMoveWithReparent,
  commitDuplicateMove,
  commitResize,
  commitGroupResize,
  commitRotation,
  commitNodeUpdate,
  snapshotPage,
  restorePageFromSnapshot,
}
