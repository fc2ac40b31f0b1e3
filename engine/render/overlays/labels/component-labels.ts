/*
 * Draws an icon and a name above each component, and finds the component whose label is under a
 * point. Both use the same measures from the component's top-left corner, so a change to `LABEL`
 * moves the drawn text and its hit area together. Drawing takes the components for the visible
 * area from the label cache, while hit testing searches wider lists.
 */
import type { Canvas, Paint } from 'canvaskit-wasm'
import type { NodeId } from '../../../document/records/node-id'
import type { ScreenPoint } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { componentColor } from '../../../document/records/state/overlay-style'
import { drawDiamond } from '../diamond'
import { drawLabelText, labelWidth } from '../label-text'
import { type OverlayPass, overlayFill } from '../overlay-pass'
import { pageToScreen } from '../screen-space'
import { fitText } from './fit-text'
import type { LabelCache, LabelEntry } from './label-cache'
import { findTopmost, isInLabelBox, type LabelQuery } from './label-hit'

// These measures are in screen pixels from the component's top-left corner.
const LABEL = { textX: 14, baseline: -6, height: 11 }
/**
 * The center of the icon, to the left of the text and above the component's edge.
 */
const ICON = { x: 5, y: -9.25, halfDiagonal: 5 }
/**
 * Four small diamonds, each 3.25 from the center in x and y. They reach 5.5 out, and neighbors are
 * 2 apart at their tips.
 */
const SET_ICON = { offset: 3.25, halfDiagonal: 2.25 }

export function drawComponentLabels(pass: OverlayPass, canvas: Canvas, labels: LabelCache): void {
  const { graph, viewport, worldViewport } = pass
  const font = pass.text.componentLabelFont
  if (!font) return
  for (const { node, absX, absY } of labels.getComponents(graph, worldViewport)) {
    // The name has to fit the component's width on screen, less the icon's space: 100 wide at zoom
    // 0.5 leaves 50 - 14 = 36.
    const text = fitText(pass.text, font, node.name, node.width * viewport.zoom - LABEL.textX)
    if (!text) continue
    const { x, y } = pageToScreen(viewport, { x: absX, y: absY })
    const paint = overlayFill(pass, componentColor)
    const iconCenter = { x: x + ICON.x, y: y + ICON.y }
    if (node.type === 'COMPONENT_SET') drawSetIcon(canvas, iconCenter, paint)
    else drawDiamond(canvas, iconCenter, ICON.halfDiagonal, paint)
    drawLabelText(
      pass.text,
      canvas,
      font,
      text,
      { x: x + LABEL.textX, y: y + LABEL.baseline },
      paint,
    )
  }
}

function drawSetIcon(canvas: Canvas, center: ScreenPoint, paint: Paint): void {
  const { offset, halfDiagonal } = SET_ICON
  for (const x of [center.x - offset, center.x + offset]) {
    for (const y of [center.y - offset, center.y + offset])
      drawDiamond(canvas, { x, y }, halfDiagonal, paint)
  }
}

/** A component that shows no label is still hit where its label would be. */
export function hitTestComponentLabel(
  query: LabelQuery,
  labels: LabelCache,
  pageId: NodeId,
): SceneNode | null {
  const { graph, text, font } = query
  if (!font) return null
  const { textX, baseline, height } = LABEL
  const isHit = (node: SceneNode, { absX, absY }: LabelEntry) => {
    // Measures the full name, not the shortened text that is drawn. As a function, it lets the hit
    // test decide whether to measure.
    const measureWidth = () => textX + labelWidth(text, font, node.name)
    // The box reaches from 17 to 6 pixels above the component's top edge and starts at its left
    // edge, so the icon can be hit too.
    const box = { y: baseline - height, height, measureWidth }
    return isInLabelBox(query, { x: absX, y: absY }, 0, box)
  }
  // The components at any depth are searched only when the first list has no hit, so a hit there
  // wins over a deeper one.
  return (
    findTopmost(graph, labels.getAllComponents(), isHit) ??
    findTopmost(graph, labels.getComponentsAtAnyDepth(graph, pageId), isHit)
  )
}
