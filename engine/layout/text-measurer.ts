import type { Size } from '../document/records/point'
import type { SceneNode } from '../document/records/scene-node'

/** Returns null when it can't measure the node, for example while its fonts load. */
export type TextMeasurer = (node: SceneNode, maxWidth?: number) => Size | null

// The one link from layout to the renderer, shared by every editor of the window.
let measurer: TextMeasurer | null = null

export function getTextMeasurer(): TextMeasurer | null {
  return measurer
}

export function setTextMeasurer(next: TextMeasurer | null = null): void {
  measurer = next
}
