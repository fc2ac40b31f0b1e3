import { clamp } from '../../document/records/clamp'
import type { Viewport } from '../../document/records/state/editor-state'

const FRAME_MS = 1000 / 60
const SHORTEST_WINDOW_MS = 2 * FRAME_MS
const LONGEST_WINDOW_MS = 18 * FRAME_MS
const RAPID_INTERVAL_MS = 4 * FRAME_MS
const MAX_INTERVAL_SAMPLE_MS = 500
const MAX_RECORD_SAMPLE_MS = 1000
const SAMPLE_WEIGHT = 0.2

/**
 * How long after a pan or zoom the old backing image is shown scaled. It adapts to how fast this
 * machine rebuilds the image and how fast the user moves.
 */
export interface PreviewWindow {
  /** When the window ends, on the renderer's clock. */
  until: number
  sceneBackingAverageRecordMs: number
  sceneBackingAverageViewportIntervalMs: number
  sceneBackingLastViewportEventAt: number
  lastSceneViewport: Viewport | null
}

export function createPreviewWindow(): PreviewWindow {
  return {
    until: 0,
    sceneBackingAverageRecordMs: 40,
    sceneBackingAverageViewportIntervalMs: 80,
    sceneBackingLastViewportEventAt: 0,
    lastSceneViewport: null,
  }
}

function movingAverage(average: number, sampleMs: number, maxSampleMs: number): number {
  return average * (1 - SAMPLE_WEIGHT) + clamp(sampleMs, 1, maxSampleMs) * SAMPLE_WEIGHT
}

/** Opens the window when the viewport differs from the previous frame's. */
export function trackSceneViewport(
  preview: PreviewWindow,
  { panX, panY, zoom }: Viewport,
  now: number,
): void {
  const last = preview.lastSceneViewport
  if (last?.panX === panX && last.panY === panY && last.zoom === zoom) return
  if (preview.sceneBackingLastViewportEventAt > 0) {
    const interval = now - preview.sceneBackingLastViewportEventAt
    preview.sceneBackingAverageViewportIntervalMs = movingAverage(
      preview.sceneBackingAverageViewportIntervalMs,
      interval,
      MAX_INTERVAL_SAMPLE_MS,
    )
  }
  preview.sceneBackingLastViewportEventAt = now
  preview.lastSceneViewport = { panX, panY, zoom }
  preview.until = now + windowLengthMs(preview)
}

function windowLengthMs({
  sceneBackingAverageRecordMs,
  sceneBackingAverageViewportIntervalMs: intervalMs,
}: PreviewWindow): number {
  const recordMs = clamp(sceneBackingAverageRecordMs, SHORTEST_WINDOW_MS, LONGEST_WINDOW_MS)
  return intervalMs > RAPID_INTERVAL_MS ? recordMs : Math.max(recordMs, intervalMs)
}

export function trackRecordTime(preview: PreviewWindow, elapsedMs: number): void {
  preview.sceneBackingAverageRecordMs = movingAverage(
    preview.sceneBackingAverageRecordMs,
    elapsedMs,
    MAX_RECORD_SAMPLE_MS,
  )
}
