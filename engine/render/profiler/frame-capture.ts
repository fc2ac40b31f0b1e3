/*
 * Turns a finished profiling session into a plain record, and that record into JSON for a flame
 * chart. The capture joins the node tree of a `ProfileStack` with figures copied from
 * `FrameStats`, and the export flattens the tree into open and close events. Node times count from
 * the stack's `frameStart`, so the exported profile runs from 0 to the capture's total time.
 */
import type { FrameStats } from './frame-stats'
import type { NodeProfile, ProfileStack } from './profile-stack'

const SPEEDSCOPE_SCHEMA = 'https://www.speedscope.app/file-format-schema.json'

export type FrameCapture = ReturnType<typeof buildFrameCapture>

/**
 * A node that is still open is absent from the roots, because the stack attaches a node only when
 * it ends.
 */
export function buildFrameCapture(stack: ProfileStack, stats: FrameStats, endTime: number) {
  return {
    timestamp: stack.frameStart,
    totalTimeMs: endTime - stack.frameStart,
    cpuTimeMs: stats.cpuTime,
    gpuTimeMs: stats.gpuTime,
    totalNodes: stats.totalNodes,
    culledNodes: stats.culledNodes,
    drawCalls: stats.drawCalls,
    scenePictureCacheHit: stats.scenePictureCacheHit,
    scenePictureMode: stats.scenePictureMode,
    scenePictureMissReason: stats.scenePictureMissReason,
    scenePictureDrawTimeMs: stats.scenePictureDrawTime,
    scenePictureRecordTimeMs: stats.scenePictureRecordTime,
    flushTimeMs: stats.flushTime,
    rootProfiles: stack.roots,
  }
}

/** The capture as JSON in speedscope's evented format, for flame chart viewers. */
export function toSpeedscope(capture: FrameCapture): string {
  const frames: { name: string }[] = []
  const frameIndices = new Map<string, number>()
  const events: { type: 'O' | 'C'; at: number; frame: number }[] = []

  function addEvents({ nodeId, name, startTime, endTime, children }: NodeProfile): void {
    const key = `${nodeId}\0${name}`
    // `push` returns the new length, so the first frame gets index 0. A repeated id and name reuse
    // their index.
    const frame = frameIndices.get(key) ?? frames.push({ name: `${name} (${nodeId})` }) - 1
    frameIndices.set(key, frame)
    events.push({ type: 'O', at: startTime, frame })
    // Children go between their parent's two events, which keeps the events properly nested.
    children.forEach(addEvents)
    events.push({ type: 'C', at: endTime, frame })
  }
  capture.rootProfiles.forEach(addEvents)

  const profile = {
    type: 'evented',
    name: 'Frame Render',
    unit: 'milliseconds',
    startValue: 0,
    endValue: capture.totalTimeMs,
    events,
  }
  const file = { $schema: SPEEDSCOPE_SCHEMA, shared: { frames }, profiles: [profile] }
  return JSON.stringify(file, null, 2)
}
