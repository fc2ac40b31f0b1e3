/*
 * Coordinates the timers, counters, statistics and on-screen panel that measure a renderer.
 * Between `beginFrame` and `endFrame` the renderer reports phases and scene figures, and the end
 * of the frame adds the GPU time and draw calls before storing the frame in the shared
 * `FrameStats`, which the panel and captures read. Showing the panel turns frame timing on,
 * whereas a capture is a separate session that works without it. Draw calls are counted while
 * either is active.
 */
import type { Canvas, Typeface } from 'canvaskit-wasm'
import type { NodeId } from '../../document/records/node-id'
import type { GraphicsLibrary } from '../library/graphics-library'
import { DrawCallCounter } from './draw-call-counter'
import { buildFrameCapture, type FrameCapture, toSpeedscope } from './frame-capture'
import { FrameStats, type ScenePictureMode } from './frame-stats'
import { GpuTimer } from './gpu-timer'
import { PhaseTimer } from './phase-timer'
import { ProfileStack } from './profile-stack'
import { ProfilerHud } from './profiler-hud'

/**
 * Measures one renderer's frames, for developers. While hidden and not capturing, it only stores
 * what the frame reports: it reads no clock and leaves the WebGL context alone.
 */
export class RenderProfiler {
  enabled = false
  hudVisible = false
  readonly stats = new FrameStats()
  readonly phases: PhaseTimer
  readonly gpuTimer: GpuTimer
  readonly drawCallCounter: DrawCallCounter
  private hud: ProfilerHud | null = null
  private typeface: Typeface | null = null
  /**
   * Not null exactly while a capture is running.
   */
  private captureSession: ProfileStack | null = null
  private lastCapture: FrameCapture | null = null
  private renderStartTime = 0

  constructor(
    private readonly library: GraphicsLibrary,
    gl: WebGL2RenderingContext | null,
    private readonly now: () => number,
  ) {
    this.phases = new PhaseTimer(now)
    this.gpuTimer = new GpuTimer(gl)
    this.drawCallCounter = new DrawCallCounter(gl)
  }

  get capturing(): boolean {
    return this.captureSession !== null
  }

  /** Takes effect with the next frame, which the caller requests. */
  setVisible(visible: boolean): void {
    this.hudVisible = visible
    this.enabled = visible
    this.phases.enabled = visible
    this.syncInstrumentation()
  }

  toggle(): void {
    this.setVisible(!this.hudVisible)
  }

  /**
   * Must run after each change to `enabled` or the capture session, since it derives the counter's
   * state from both. Repeated calls do no harm, because the counter does not wrap its functions
   * twice.
   */
  syncInstrumentation(): void {
    if (this.enabled || this.capturing) this.drawCallCounter.enable()
    else this.drawCallCounter.disable()
  }

  beginFrame(): void {
    if (!this.enabled) return
    this.renderStartTime = this.now()
    this.phases.beginPhase('frame')
    this.gpuTimer.beginFrame()
    // The count starts anew, so at the end of the frame it covers that frame alone.
    this.drawCallCounter.reset()
  }

  endFrame(): void {
    if (!this.enabled) return
    const { stats, gpuTimer } = this
    // Ending comes first so that this frame's query is already pending when the results are
    // polled.
    gpuTimer.endFrame()
    gpuTimer.pollResults()
    const endTime = this.now()
    // Must precede `recordFrame`, which copies this value into the history. Until a newer result
    // arrives, the previous GPU time is repeated.
    stats.gpuTime = gpuTimer.lastGpuTime
    stats.drawCalls = this.drawCallCounter.count
    stats.recordFrame(endTime - this.renderStartTime, endTime)
    this.phases.endPhase('frame')
  }

  beginPhase(name: string): void {
    if (this.enabled) this.phases.beginPhase(name)
  }

  endPhase(name: string): void {
    if (this.enabled) this.phases.endPhase(name)
  }

  /** Runs `work` as a phase and returns its duration, which is 0 unless profiling or capturing. */
  measure(phase: string, work: () => void): number {
    if (!this.enabled && !this.capturing) {
      work()
      return 0
    }
    // During a capture with the panel hidden, the phase calls do nothing, but the duration is
    // still measured and returned.
    const start = this.now()
    this.beginPhase(phase)
    work()
    this.endPhase(phase)
    return this.now() - start
  }

  setNodeCounts(total: number, culled: number): void {
    this.stats.totalNodes = total
    this.stats.culledNodes = culled
  }

  setCacheHit(hit: boolean): void {
    if (hit) this.setScenePictureMode('hit')
    else this.setScenePictureMode('none', this.stats.scenePictureMissReason)
  }

  /**
   * Without a reason the previous one is cleared, so a hit does not show an old miss.
   */
  setScenePictureMode(mode: ScenePictureMode, reason = ''): void {
    this.stats.scenePictureCacheHit = mode === 'hit'
    this.stats.scenePictureMode = mode
    this.stats.scenePictureMissReason = reason
  }

  setScenePictureDrawTime(ms: number): void {
    this.stats.scenePictureDrawTime = ms
  }

  setScenePictureRecordTime(ms: number): void {
    this.stats.scenePictureRecordTime = ms
  }

  setFlushTime(ms: number): void {
    this.stats.flushTime = ms
  }

  beginCapture(): void {
    // Beginning again during a capture drops the nodes gathered so far.
    this.captureSession = new ProfileStack(this.now)
    // Node times are counted from this moment.
    this.captureSession.reset(this.now())
    this.syncInstrumentation()
  }

  endCapture(): FrameCapture | null {
    if (!this.captureSession) return null
    // The frame figures are whatever the statistics hold now, while the total time runs from
    // `beginCapture`.
    this.lastCapture = buildFrameCapture(this.captureSession, this.stats, this.now())
    this.captureSession = null
    // The session is already null here, so the draw functions are unwrapped unless the panel still
    // needs them.
    this.syncInstrumentation()
    return this.lastCapture
  }

  /** The scene walk does not call this: a capture holds only the nodes that its caller opens. */
  beginNode(nodeId: NodeId, name: string, type: string, culled: boolean): void {
    this.captureSession?.begin(nodeId, name, type, culled)
  }

  /**
   * The caller passes the counter's value from when it opened the node: a start of 3 and a count
   * of 5 give 2 draw calls, including those of the node's children. The counter must not be reset
   * in between.
   */
  endNode(drawCallsAtStart: number): void {
    this.captureSession?.end(this.drawCallCounter.count - drawCallsAtStart)
  }

  getLastCapture(): FrameCapture | null {
    return this.lastCapture
  }

  /**
   * Exports the last finished capture, even while another is running; null if there is none.
   */
  exportSpeedscope(): string | null {
    return this.lastCapture && toSpeedscope(this.lastCapture)
  }

  downloadSpeedscope(): void {
    const json = this.exportSpeedscope()
    // Outside a browser there is no `document`, and nothing is downloaded.
    if (!json || typeof document === 'undefined') return
    const link = document.createElement('a')
    link.href = URL.createObjectURL(new Blob([json], { type: 'application/json' }))
    link.download = `tessaline-frame-${Date.now()}.speedscope.json`
    link.click()
    // An object URL keeps its blob in memory until it is revoked or the page goes away.
    URL.revokeObjectURL(link.href)
  }

  /** The caller keeps the typeface alive. */
  setTypeface(typeface: Typeface): void {
    // Kept for a panel that is created later; an existing one is updated at once.
    this.typeface = typeface
    this.hud?.setTypeface(typeface)
  }

  drawHUD(canvas: Canvas, showRulers: boolean): void {
    if (!this.hudVisible) return
    // The panel is created when first drawn, so a profiler that is never shown allocates no paints
    // or font. Hiding keeps it for the next time.
    this.hud ??= new ProfilerHud(this.library, this.typeface)
    this.hud.draw(canvas, this.stats, this.phases.averages, showRulers)
  }

  destroy(): void {
    this.gpuTimer.destroy()
    // Restores the context's own draw functions before letting go of it.
    this.drawCallCounter.destroy()
    this.hud?.destroy()
    this.hud = null
    this.phases.clearPhases()
  }
}
