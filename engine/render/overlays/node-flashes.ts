/*
 * Keeps track of highlighted nodes and draws a rounded ring around each, with an opacity worked
 * out from the clock. Flashes and done flashes carry a start time and expire, while active marks
 * pulse until they are marked done or cleared. The methods called between frames only edit these
 * collections. `drawFlashes` then reads the clock once, drops what has expired and draws the rest,
 * so every ring of a frame is based on the same moment.
 */
import type { Canvas } from 'canvaskit-wasm'
import type { Rgb } from '../../document/records/color'
import type { NodeId } from '../../document/records/node-id'
import {
  aiActiveColor,
  aiDoneColor,
  aiPulsePeriodMs,
  flashColor,
} from '../../document/records/state/overlay-style'
import { type OverlayPass, overlayStroke } from './overlay-pass'
import { withNodeAxes } from './screen-space'

const FLASH = { fadeInMs: 200, holdUntilMs: 600, durationMs: 900, startMargin: 30 }
const DONE_FLASH = { durationMs: 800, fadeInShare: 0.3 }
const PULSE = { minOpacity: 0.3, maxOpacity: 0.8 }
const RING = { margin: 5, width: 2, radius: 4 }

interface NodeFlash {
  nodeId: NodeId
  startTime: number
}

/**
 * Animated rings around nodes: a flash, and the marks of an assistant working on a node. They
 * advance only when frames are drawn, so a host asks for frames while `hasActiveFlashes`.
 */
export class NodeFlashes {
  private _flashes: NodeFlash[] = []
  private _aiDoneFlashes: NodeFlash[] = []
  private readonly _aiActiveNodes = new Set<NodeId>()

  /** `now` returns milliseconds of a monotonic clock. */
  constructor(private readonly now: () => number) {}

  /**
   * Expired entries are removed only by drawing, so this stays true until a frame has been drawn
   * after the last one ends.
   */
  get hasActiveFlashes(): boolean {
    return this._flashes.length + this._aiDoneFlashes.length + this._aiActiveNodes.size > 0
  }

  /**
   * Flashing a node again adds a second entry, which runs beside the first.
   */
  flashNode(nodeId: NodeId): void {
    this._flashes.push({ nodeId, startTime: this.now() })
  }

  aiMarkActive(nodeIds: readonly NodeId[]): void {
    for (const id of nodeIds) this._aiActiveNodes.add(id)
  }

  /** Ends the mark of each marked node with a done flash. */
  aiMarkDone(nodeIds: readonly NodeId[]): void {
    // `delete` returns whether the id was marked, so this filter also unmarks. Unmarked ids, and
    // repeats of an id, add no flash.
    this.aiFlashDone(nodeIds.filter((id) => this._aiActiveNodes.delete(id)))
  }

  aiFlashDone(nodeIds: readonly NodeId[]): void {
    const startTime = this.now()
    for (const nodeId of nodeIds) this._aiDoneFlashes.push({ nodeId, startTime })
  }

  aiClearActive(): void {
    this._aiActiveNodes.clear()
  }

  /**
   * Plain flashes are kept and run to their end.
   */
  aiClearAll(): void {
    this.aiClearActive()
    this._aiDoneFlashes = []
  }

  drawFlashes(pass: OverlayPass, canvas: Canvas): void {
    if (!this.hasActiveFlashes) return
    const now = this.now()
    // This runs before drawing, so the opacity functions never see an age beyond the duration,
    // where their results would turn negative.
    this._flashes = this._flashes.filter(
      ({ nodeId, startTime }) => now - startTime <= FLASH.durationMs && pass.graph.getNode(nodeId),
    )
    this._aiDoneFlashes = this._aiDoneFlashes.filter(
      ({ startTime }) => now - startTime <= DONE_FLASH.durationMs,
    )

    // Newest first, so that the oldest ring ends up on top.
    for (const { nodeId, startTime } of this._flashes.toReversed()) {
      const { opacity, extraMargin } = flashAt(now - startTime)
      drawRing(pass, canvas, nodeId, flashColor, opacity, extraMargin)
    }
    for (const nodeId of this._aiActiveNodes)
      drawRing(pass, canvas, nodeId, aiActiveColor, pulseOpacityAt(now))
    for (const { nodeId, startTime } of this._aiDoneFlashes.toReversed()) {
      drawRing(pass, canvas, nodeId, aiDoneColor, doneOpacityAt(now - startTime))
    }
  }
}

/** The ring closes in while it fades in, holds, then fades out. */
function flashAt(ageMs: number): { opacity: number; extraMargin: number } {
  const { fadeInMs, holdUntilMs, durationMs, startMargin } = FLASH
  // At 100 ms the eased value is 0.5: half opacity, with the ring 15 pixels outside its final
  // place.
  if (ageMs < fadeInMs) {
    const eased = easeInOutQuad(ageMs / fadeInMs)
    return { opacity: eased, extraMargin: (1 - eased) * startMargin }
  }
  // Stays 0 through the hold. At 750 ms it is 150 / 300 = 0.5, which gives an opacity of 0.75.
  const fadedOut = Math.max(0, ageMs - holdUntilMs) / (durationMs - holdUntilMs)
  return { opacity: 1 - fadedOut ** 2, extraMargin: 0 }
}

function easeInOutQuad(progress: number): number {
  // The two parabolas meet at 0.5, so the motion has no jump.
  return progress < 0.5 ? 2 * progress ** 2 : 1 - (2 - 2 * progress) ** 2 / 2
}

function pulseOpacityAt(nowMs: number): number {
  // The phase comes from the clock and not from when a node was marked, so all active rings pulse
  // in step, between 0.3 and 0.8.
  const wave = 0.5 + 0.5 * Math.sin((2 * Math.PI * (nowMs % aiPulsePeriodMs)) / aiPulsePeriodMs)
  return PULSE.minOpacity + (PULSE.maxOpacity - PULSE.minOpacity) * wave
}

function doneOpacityAt(ageMs: number): number {
  const { durationMs, fadeInShare } = DONE_FLASH
  const progress = ageMs / durationMs
  // Rises over the first 240 of 800 ms, then falls linearly: at 520 ms progress is 0.65 and the
  // opacity 0.35 / 0.7 = 0.5.
  return progress < fadeInShare ? progress / fadeInShare : (1 - progress) / (1 - fadeInShare)
}

function drawRing(
  pass: OverlayPass,
  canvas: Canvas,
  nodeId: NodeId,
  color: Rgb,
  opacity: number,
  extraMargin = 0,
): void {
  const node = pass.graph.getNode(nodeId)
  // A node may be deleted while its ring is still due.
  if (!node) return
  const library = pass.graphicsLibrary
  const margin = RING.margin + extraMargin
  withNodeAxes(pass, canvas, node, ({ width, height }) => {
    // The stroke is centered on this rectangle, so a ring at rest covers 4 to 6 pixels outside the
    // node's box.
    const rect = library.LTRBRect(-margin, -margin, width + margin, height + margin)
    canvas.drawRRect(
      library.RRectXY(rect, RING.radius, RING.radius),
      overlayStroke(pass, color, opacity, RING.width),
    )
  })
}
