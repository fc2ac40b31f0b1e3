/*
 * Finds which part of a single selected flex frame a page point is over, for hover highlights and
 * for opening a padding edit. The point is converted to the frame's own coordinates, in which the
 * gaps, padding bands and children are all measured. Gaps are tried first, then paddings, then
 * children, and a point that matches none of them belongs to the frame itself.
 */
import {
  PADDING_FIELDS,
  PADDING_SIDES,
  paddingBand,
  spacingGaps,
} from '../../../document/geometry/auto-layout-regions'
import { rectCenter, rectContains } from '../../../document/geometry/bounds'
import { pageToLocal } from '../../../document/geometry/node-transform'
import { flowChildren, isFlex } from '../../../document/graph/flow-children'
import type { BoundsRect, LocalPoint, PagePoint } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import type { AutoLayoutHover } from '../../../document/records/state/overlay-hints'
import {
  layoutValueHitTolerance,
  paddingHitDepth,
  spacingHitMargin,
} from '../../../document/records/state/overlay-style'
import type { Editor } from '../../create-editor'
import { singleSelectedNode } from '../tool-context'

type HoveredPart = Omit<AutoLayoutHover, 'nodeId'>

/** The part of the selected row or column that lies under the point. */
export function hitTestAutoLayoutHover(editor: Editor, point: PagePoint): AutoLayoutHover | null {
  const { graph } = editor
  const frame = singleSelectedNode(editor)
  if (!frame || !isFlex(frame)) return null
  const local = pageToLocal(frame, graph, point)
  if (!rectContains({ x: 0, y: 0, width: frame.width, height: frame.height }, local)) return null

  const children = flowChildren(graph, frame)
  // The order matters because a widened gap overlaps the children beside it, which would otherwise
  // hide its margin.
  const part =
    hitSpacing(frame, children, local) ?? hitPadding(frame, local) ?? hitChild(children, local)
  return { nodeId: frame.id, ...(part ?? { kind: 'frame' }) }
}

function hitSpacing(
  frame: SceneNode,
  children: readonly SceneNode[],
  point: LocalPoint,
): HoveredPart | null {
  for (const gap of spacingGaps(frame, children)) {
    const widened =
      frame.layoutMode === 'HORIZONTAL'
        ? { ...gap, x: gap.x - spacingHitMargin, width: gap.width + 2 * spacingHitMargin }
        : { ...gap, y: gap.y - spacingHitMargin, height: gap.height + 2 * spacingHitMargin }
    if (!rectContains(widened, point)) continue
    return { kind: isOnValueLabel(gap, point) ? 'spacing-value' : 'spacing', index: gap.index }
  }
  return null
}

/**
 * Just the padding results carry a side, which the padding editor needs to open an edit.
 */
function hitPadding(frame: SceneNode, point: LocalPoint): HoveredPart | null {
  for (const side of PADDING_SIDES) {
    const padding = frame[PADDING_FIELDS[side]]
    if (padding <= 0) continue
    // The label is tested before the edge band because it sits in the middle of the padding, which
    // may be deeper than the band.
    if (isOnValueLabel(paddingBand(frame, side), point)) return { kind: 'padding-value', side }
    if (rectContains(paddingBand(frame, side, Math.min(padding, paddingHitDepth)), point))
      return { kind: 'padding', side }
  }
  return null
}

function hitChild(children: readonly SceneNode[], point: LocalPoint): HoveredPart | null {
  // Where children overlap, the first in the flow wins. The index counts flow children, not the
  // frame's childIds.
  const index = children.findIndex((child) => rectContains(child, point))
  return index < 0 ? null : { kind: 'children', index }
}

function isOnValueLabel(region: BoundsRect, point: LocalPoint): boolean {
  const { x, y } = rectCenter(region)
  // The larger of the two distances makes the target a square around the center.
  return Math.max(Math.abs(point.x - x), Math.abs(point.y - y)) <= layoutValueHitTolerance
}
