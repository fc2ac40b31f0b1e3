import type { NodeEvents } from '../document/graph/node-events'
import type { SceneGraph } from '../document/graph/scene-graph'
import type { NodeId } from '../document/records/node-id'
import type { EditorState, EditorTool, Viewport } from '../document/records/state/editor-state'

type RenderVersions = Pick<EditorState, 'renderVersion' | 'sceneVersion'>

/** All events are synchronous. The graph's preview updates are not forwarded. */
export interface EditorEvents
  extends Pick<NodeEvents, 'node:created' | 'node:updated' | 'node:reparented'> {
  'node:deleted': [id: NodeId]
  'node:reordered': [id: NodeId, parentId: NodeId, index: number]
  'render:requested': [versions: RenderVersions]
  'repaint:requested': [versions: RenderVersions]
  'selection:changed': [ids: NodeId[], oldIds: NodeId[]]
  'tool:changed': [tool: EditorTool, oldTool: EditorTool]
  'graph:replaced': [graph: SceneGraph]
  'page:changed': [pageId: NodeId, oldPageId: NodeId]
  'viewport:changed': [viewport: Viewport, oldViewport: Viewport]
  /**
   * Emitted before undo, redo and commands that remove or regroup nodes, so that a drag or text
   * edit can finish.
   */
  'history:will-change': []
  /** An edit has become an undo entry, which may be after its last render request. */
  'history:recorded': []
  'clipboard:images-missing': [report: { total: number; missing: number; fetchAttempted: boolean }]
}
