import type { SkPicture } from 'canvaskit-wasm'
import type { NodeId } from '../../document/records/node-id'
import type { SceneNode } from '../../document/records/scene-node'
import type { PaintContext } from '../paint/paint-context'
import type { WorldViewport } from './camera'
import type { OverlayState } from './overlay-state'

/** Pictures of nodes with effects. `node` detects a node with the same id in another graph. */
export type NodePictureCache = Map<
  NodeId,
  { picture: SkPicture; node: SceneNode; fontGeneration: number }
>

/** What a walk found out about the scene. */
interface SceneStats {
  nodeCount: number
  culledCount: number
  /** Whether something was sized in screen pixels, which ties a recording to this zoom. */
  dependsOnZoom: boolean
}

export function createSceneStats(): SceneStats {
  return { nodeCount: 0, culledCount: 0, dependsOnZoom: false }
}

/** One walk over a scene: a frame, a recording or an export. */
export interface ScenePass extends PaintContext {
  readonly overlay: OverlayState
  /** Nodes outside this rectangle are culled. */
  readonly worldViewport: Readonly<WorldViewport>
  readonly zoom: number
  /** Null draws every node directly, for a graph whose changes nobody reports to the renderer. */
  readonly nodePictureCache: NodePictureCache | null
  readonly stats: SceneStats
}
