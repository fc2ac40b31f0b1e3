import { hitTestChildren, hitTestFrameAt } from '../geometry/hit-test'
import { absoluteBoxOrigin, absolutePosition } from '../geometry/node-transform'
import { type Color, defaultDocumentColorSpace } from '../records/color'
import type { CopyMode } from '../records/copy-node'
import { createSceneNode } from '../records/create-scene-node'
import { createEmitter, type Unsubscribe } from '../records/emitter'
import { type NodeId, nextNodeId } from '../records/node-id'
import type { BoundsRect, PagePoint } from '../records/point'
import { randomHexId } from '../records/random-id'
import {
  CONTAINER_TYPES,
  type NodeChanges,
  type SceneNode,
  type SceneNodeType,
} from '../records/scene-node'
import type {
  ResolvedVariableValue,
  Variable,
  VariableCollection,
  VariableType,
  VariableValue,
} from '../records/variable'
import { cloneTree } from './clone-tree'
import { GLYPH_AFFECTING_KEYS, LAYOUT_AFFECTING_KEYS, TEXT_PICTURE_KEYS } from './field-sets'
import type { GraphCore } from './graph-core'
import * as instances from './instances'
import { type NodeEventHandlers, type NodeEvents, subscribeToNodeEvents } from './node-events'
import { asColor, asNumber, resolveVariable, resolveVariableForNode } from './resolve-variable'
import { swapInstanceComponent } from './swap-component'
import { type SyncedChanges, type SyncOptions, syncInstances } from './sync-instances'
import {
  childrenOf,
  countDescendants,
  flattenTree,
  isDescendant,
  type TreeEntry,
} from './traversal'
import * as tree from './tree-edits'
import { updateNode, updateNodePreview } from './update-node'
import { bindVariable, unbindVariable } from './variable-bindings'
import * as modes from './variable-modes'
import * as variables from './variables'

type ScopeDepth = 'previewMutationDepth' | 'sourceMetadataPreservationDepth' | 'layoutMutationDepth'

/**
 * The document: a flat map of nodes under a root whose children are the pages, with its images and
 * variables. A missing id or a wrong node type makes an operation do nothing.
 */
export class SceneGraph implements GraphCore {
  static readonly LAYOUT_AFFECTING_KEYS = LAYOUT_AFFECTING_KEYS
  static readonly TEXT_PICTURE_KEYS = TEXT_PICTURE_KEYS
  static readonly GLYPH_AFFECTING_KEYS = GLYPH_AFFECTING_KEYS

  /** Shows whether pasted nodes come from this document. Node ids don't: they repeat in every window. */
  documentId = randomHexId()
  nodes = new Map<NodeId, SceneNode>()
  /** Encoded image files by `hashImageBytes`. */
  images = new Map<string, Uint8Array>()
  variables = new Map<string, Variable>()
  variableCollections = new Map<string, VariableCollection>()
  /** Mode ids by collection id. */
  activeMode = new Map<string, string>()
  /** Instance ids by component id. */
  instanceIndex = new Map<NodeId, Set<NodeId>>()
  rootId: NodeId
  figKiwiVersion: number | null = null
  figSchemaDeflated: Uint8Array | null = null
  documentColorSpace = defaultDocumentColorSpace()
  emitter = createEmitter<NodeEvents>()
  absPosCache = new Map<NodeId, PagePoint>()
  previewMutationDepth = 0
  sourceMetadataPreservationDepth = 0
  layoutMutationDepth = 0
  /** Incremented by every preview update; renderer caches compare it. */
  positionPreviewVersion = 0

  constructor() {
    const root = createSceneNode(nextNodeId, 'FRAME', { name: 'Document', width: 0, height: 0 })
    this.nodes.set(root.id, root)
    this.rootId = root.id
    this.addPage('Page 1')
  }

  addPage(name: string): SceneNode {
    return this.createNode('CANVAS', this.rootId, { name, width: 0, height: 0 })
  }

  getPages(includeInternal = false): SceneNode[] {
    return this.getChildren(this.rootId).filter(
      (node) => node.type === 'CANVAS' && (includeInternal || !node.internalOnly),
    )
  }

  getAllNodes(): IterableIterator<SceneNode> {
    return this.nodes.values()
  }

  getNode(id: NodeId): SceneNode | undefined {
    return this.nodes.get(id)
  }

  getChildren(id: NodeId): SceneNode[] {
    return childrenOf(this, id)
  }

  isContainer(id: NodeId): boolean {
    const node = this.getNode(id)
    return node !== undefined && CONTAINER_TYPES.has(node.type)
  }

  /** A node counts as its own descendant. */
  isDescendant(id: NodeId, ancestorId: NodeId): boolean {
    return isDescendant(this, id, ancestorId)
  }

  countDescendants(id: NodeId): number {
    return countDescendants(this, id)
  }

  /** Everything below the start node, each parent before its children. */
  flattenTree(startId = this.rootId, depth = 0): TreeEntry[] {
    return flattenTree(this, startId, depth)
  }

  onNodeEvents(handlers: NodeEventHandlers): Unsubscribe {
    return subscribeToNodeEvents(this.emitter, handlers)
  }

  generateNodeId(): NodeId {
    let id = nextNodeId()
    while (this.nodes.has(id)) id = nextNodeId()
    return id
  }

  /** Stores a record; listing it in the parent's `childIds` is up to the caller. */
  registerNode(node: SceneNode, parentId: NodeId | null): SceneNode {
    return tree.registerNode(this, node, parentId)
  }

  /** Creates the parent's topmost child. It starts without children, whatever the overrides say. */
  createNode(type: SceneNodeType, parentId: NodeId, overrides: Partial<SceneNode> = {}): SceneNode {
    return tree.addNode(
      this,
      createSceneNode(() => this.generateNodeId(), type, overrides),
      parentId,
    )
  }

  /** Like `createNode`, but with the given id. An existing node with that id is replaced. */
  createNodeWithId(
    id: NodeId,
    type: SceneNodeType,
    parentId: NodeId | null,
    overrides: Partial<SceneNode> = {},
  ): SceneNode {
    const node = createSceneNode(() => id, type, overrides)
    node.id = id
    return tree.addNode(this, node, parentId)
  }

  /** Assigns the values without copying them. Neither measures text nor runs layout. */
  updateNode(id: NodeId, changes: NodeChanges): void {
    if (this.previewMutationDepth > 0) this.updateNodePreview(id, changes)
    else updateNode(this, id, changes)
  }

  /** A transient update during a drag: no edited fields, no style or binding bookkeeping. */
  updateNodePreview(id: NodeId, changes: NodeChanges): void {
    updateNodePreview(this, id, changes)
  }

  updateNodePositionPreview(id: NodeId, x: number, y: number): void {
    this.updateNodePreview(id, { x, y })
  }

  /** Makes every `updateNode` inside the callback a preview update. */
  runPreviewUpdates(callback: () => void): void {
    this.runInScope('previewMutationDepth', callback)
  }

  /** Keeps updates inside the callback out of `source.editedFields`. */
  preserveSourceMetadataDuring(callback: () => void): void {
    this.runInScope('sourceMetadataPreservationDepth', callback)
  }

  withLayoutMutations(callback: () => void): void {
    this.runInScope('layoutMutationDepth', callback)
  }

  get isApplyingLayout(): boolean {
    return this.layoutMutationDepth > 0
  }

  /** Makes the node the parent's topmost child. Its center stays where it is on the page. */
  reparentNode(id: NodeId, parentId: NodeId): void {
    tree.reparentNode(this, id, parentId)
  }

  /**
   * Moves the node to `index`, keeping its `x` and `y`. The index counts from the bottom, in the
   * child list without the moved node.
   */
  reorderChild(id: NodeId, parentId: NodeId, index: number): void {
    tree.reorderChild(this, id, parentId, index)
  }

  /** Like `reorderChild`, but its event reports the index as it was given. */
  insertChildAt(id: NodeId, parentId: NodeId, index: number): void {
    tree.insertChildAt(this, id, parentId, index)
  }

  /** Deletes the subtree bottom-up. */
  deleteNode(id: NodeId): void {
    tree.deleteNode(this, id)
  }

  /** Null for a missing node and for a parent inside the subtree. */
  cloneTree(id: NodeId, parentId: NodeId, overrides: Partial<SceneNode> = {}): SceneNode | null {
    return cloneTree(this, id, parentId, overrides)
  }

  clearAbsPosCache(): void {
    // Map.clear() allocates a new table even when the map is empty.
    if (this.absPosCache.size > 0) this.absPosCache.clear()
  }

  /**
   * The node's own top-left corner, which moves with rotation and flips. Cached: don't mutate it.
   */
  getAbsolutePosition(id: NodeId): Readonly<PagePoint> {
    const cached = this.absPosCache.get(id)
    if (cached) return cached
    const node = this.getNode(id)
    if (!node) return { x: 0, y: 0 }
    const position = absolutePosition(node, this)
    this.absPosCache.set(id, position)
    return position
  }

  /** The top-left corner of the node's upright box: its center on the page minus half its size. */
  getBoxOrigin(id: NodeId): PagePoint {
    const node = this.getNode(id)
    return node ? absoluteBoxOrigin(node, this) : { x: 0, y: 0 }
  }

  /** The node's upright box on the page. */
  getAbsoluteBounds(id: NodeId): BoundsRect {
    const node = this.getNode(id)
    return { ...this.getBoxOrigin(id), width: node?.width ?? 0, height: node?.height ?? 0 }
  }

  /** The topmost node under a page point; groups, components and instances are returned whole. */
  hitTest(x: number, y: number, containerId = this.rootId): SceneNode | null {
    return hitTestChildren(this, x, y, containerId, false)
  }

  hitTestDeep(x: number, y: number, containerId = this.rootId): SceneNode | null {
    return hitTestChildren(this, x, y, containerId, true)
  }

  /** The deepest unlocked container under a page point, outside the excluded subtrees. */
  hitTestFrame(
    x: number,
    y: number,
    excludedIds: ReadonlySet<NodeId>,
    startId = this.rootId,
  ): SceneNode | null {
    return hitTestFrameAt(this, { x, y }, startId, excludedIds)
  }

  addVariable(variable: Variable): void {
    variables.addVariable(this, variable)
  }

  /** Removes the variable and every binding to it. */
  removeVariable(id: string): void {
    variables.removeVariable(this, id)
  }

  /** Throws when the collection is missing. */
  createVariable(
    name: string,
    type: VariableType,
    collectionId: string,
    value?: VariableValue,
  ): Variable {
    return variables.createVariable(this, name, type, collectionId, value)
  }

  addCollection(collection: VariableCollection): void {
    variables.addCollection(this, collection)
  }

  createCollection(name: string): VariableCollection {
    return variables.createCollection(this, name)
  }

  removeCollection(id: string): void {
    variables.removeCollection(this, id)
  }

  getVariablesForCollection(collectionId: string): Variable[] {
    return variables.getVariablesForCollection(this, collectionId)
  }

  getVariablesByType(type: VariableType): Variable[] {
    return [...this.variables.values()].filter((variable) => variable.type === type)
  }

  getActiveModeId(collectionId: string): string {
    return modes.getActiveModeId(this, collectionId)
  }

  /** The mode that the node or its nearest ancestor picks, else the active one. */
  getNodeVariableModeId(nodeId: NodeId, collectionId: string): string {
    return modes.getNodeVariableModeId(this, nodeId, collectionId)
  }

  setActiveMode(collectionId: string, modeId: string): void {
    this.activeMode.set(collectionId, modeId)
  }

  /**
   * The new mode starts with the values of the source mode, by default those of the default mode.
   */
  addMode(collectionId: string, modeId: string, name: string, sourceModeId?: string): void {
    modes.addMode(this, collectionId, modeId, name, sourceModeId)
  }

  /** Never removes the last mode. */
  removeMode(collectionId: string, modeId: string): void {
    modes.removeMode(this, collectionId, modeId)
  }

  renameMode(collectionId: string, modeId: string, name: string): void {
    modes.renameMode(this, collectionId, modeId, name)
  }

  setDefaultMode(collectionId: string, modeId: string): void {
    modes.setDefaultMode(this, collectionId, modeId)
  }

  resolveVariable(
    id: string,
    modeId?: string,
    visited?: Set<string>,
  ): ResolvedVariableValue | undefined {
    return resolveVariable(this, id, modeId, visited)
  }

  resolveColorVariable(id: string): Color | undefined {
    return asColor(this.resolveVariable(id))
  }

  resolveNumberVariable(id: string): number | undefined {
    return asNumber(this.resolveVariable(id))
  }

  resolveColorVariableForNode(nodeId: NodeId, id: string): Color | undefined {
    return asColor(resolveVariableForNode(this, nodeId, id))
  }

  resolveNumberVariableForNode(nodeId: NodeId, id: string): number | undefined {
    return asNumber(resolveVariableForNode(this, nodeId, id))
  }

  /** Throws, changing nothing, when the variable is missing or doesn't fit the key. */
  bindVariable(nodeId: NodeId, key: string, variableId: string): void {
    bindVariable(this, nodeId, key, variableId)
  }

  unbindVariable(nodeId: NodeId, key: string): void {
    unbindVariable(this, nodeId, key)
  }

  /** Null unless the id names a COMPONENT and the parent lies outside it. */
  createInstance(
    componentId: NodeId,
    parentId: NodeId,
    overrides: Partial<SceneNode> = {},
  ): SceneNode | null {
    return instances.createInstance(this, componentId, parentId, overrides)
  }

  populateInstanceChildren(instanceId: NodeId, componentId: NodeId, mode: CopyMode = 'deep'): void {
    instances.populateInstanceChildren(this, instanceId, componentId, mode)
  }

  swapInstanceComponent(instanceId: NodeId, componentId: NodeId): void {
    swapInstanceComponent(this, instanceId, componentId)
  }

  /** Emits no update events; the caller invalidates renderer caches from the result. */
  syncInstances(componentId: NodeId, options?: SyncOptions): SyncedChanges {
    return syncInstances(this, componentId, options)
  }

  /** Makes the instance a FRAME, without an event. */
  detachInstance(instanceId: NodeId): void {
    instances.detachInstance(this, instanceId)
  }

  getMainComponent(id: NodeId): SceneNode | undefined {
    return instances.getMainComponent(this, id)
  }

  getInstances(componentId: NodeId): SceneNode[] {
    return instances.getInstances(this, componentId)
  }

  private runInScope(depth: ScopeDepth, callback: () => void): void {
    this[depth]++
    try {
      callback()
    } finally {
      this[depth]--
    }
  }
}
