import type { SkPicture } from 'canvaskit-wasm'
import type { NodeId } from '../../document/records/node-id'
import type { SceneNode } from '../../document/records/scene-node'
import type { PaintContext } from '../paint/paint-context'
import type { WorldViewport } from './camera'
import type { OverlayState } from './overlay-state'

/** The recorded content of nodes with effects. `node` tells graphs with equal ids apart. */
export type NodePictureCache = Map<
  NodeId,
  { picture: SkPicture; node: SceneNode; fontGeneration: number }
>

/** What a walk found out about the scene. */
interface SceneStats {
  nodeCount: number
  culledCount: number
  /** Something was sized in screen pixels, so a recording is valid only at this zoom. */
  dependsOnZoom: boolean
}

export function createSceneStats(): SceneStats {
  return { nodeCount: 0, culledCount: 0, dependsOnZoom: false }
}

/** One walk over a scene: a frame, a recording or an export. */
export interface ScenePass extends PaintContext {
  readonly overlay: OverlayState
  /** Nodes outside it are culled. */
  readonly worldViewport: Readonly<WorldViewport>
  readonly zoom: number
  /** Null draws every node directly, for a graph whose changes nobody reports to the renderer. */
  readonly nodePictureCache: NodePictureCache | null
  readonly stats: SceneStats
}
