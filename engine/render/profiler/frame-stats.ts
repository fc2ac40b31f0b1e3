const HISTORY_SIZE = 120

export type ScenePictureMode = 'hit' | 'record' | 'volatile' | 'none'

/** The last frame's figures and a history of recent frames. Times are in milliseconds. */
export class FrameStats {
  /** The time since the previous frame. */
  frameTime = 0
  cpuTime = 0
  /** NaN while the GPU timer has no result. */
  gpuTime = 0

  minFrameTime = Infinity
  maxFrameTime = 0
  avgFrameTime = 0
  minCpuTime = Infinity
  maxCpuTime = 0
  avgCpuTime = 0
  minGpuTime = Infinity
  maxGpuTime = 0
  avgGpuTime = 0
  smoothedFps = 0

  totalNodes = 0
  culledNodes = 0
  drawCalls = 0
  scenePictureCacheHit = false
  scenePictureMode: ScenePictureMode = 'none'
  scenePictureMissReason = ''
  scenePictureDrawTime = 0
  scenePictureRecordTime = 0
  flushTime = 0

  // Ring buffers: `bufferIndex` is the next slot to write, `bufferCount` the number of filled ones.
  readonly frameTimeBuffer = new Float64Array(HISTORY_SIZE)
  readonly cpuTimeBuffer = new Float64Array(HISTORY_SIZE)
  readonly gpuTimeBuffer = new Float64Array(HISTORY_SIZE)
  bufferIndex = 0
  bufferCount = 0
  lastTimestamp = 0

  recordFrame(cpuTime: number, timestamp: number): void {
    if (this.lastTimestamp > 0) this.frameTime = timestamp - this.lastTimestamp
    this.lastTimestamp = timestamp
    this.cpuTime = cpuTime

    this.frameTimeBuffer[this.bufferIndex] = this.frameTime
    this.cpuTimeBuffer[this.bufferIndex] = cpuTime
    this.gpuTimeBuffer[this.bufferIndex] = this.gpuTime
    this.bufferIndex = (this.bufferIndex + 1) % HISTORY_SIZE
    this.bufferCount = Math.min(this.bufferCount + 1, HISTORY_SIZE)
    this.summarizeHistory()
  }

  /** The recent frames' times, oldest first. */
  history(): { cpuTime: number; gpuTime: number }[] {
    const oldest = this.bufferIndex - this.bufferCount + HISTORY_SIZE
    return Array.from({ length: this.bufferCount }, (_, index) => {
      const slot = (oldest + index) % HISTORY_SIZE
      return { cpuTime: this.cpuTimeBuffer[slot]!, gpuTime: this.gpuTimeBuffer[slot]! }
    })
  }

  private summarizeHistory(): void {
    const frame = summarize(this.frameTimeBuffer, this.bufferCount)
    this.minFrameTime = frame.min
    this.maxFrameTime = frame.max
    this.avgFrameTime = frame.mean
    this.smoothedFps = frame.mean > 0 ? 1000 / frame.mean : 0

    const cpu = summarize(this.cpuTimeBuffer, this.bufferCount)
    this.minCpuTime = cpu.min
    this.maxCpuTime = cpu.max
    this.avgCpuTime = cpu.mean

    const gpu = summarize(this.gpuTimeBuffer, this.bufferCount)
    this.minGpuTime = gpu.min
    this.maxGpuTime = gpu.max
    this.avgGpuTime = gpu.mean
  }
}

/** A NaN sample makes the mean NaN, but leaves the extremes alone. */
function summarize(buffer: Float64Array, count: number) {
  let min = Infinity
  let max = 0
  let sum = 0
  for (const sample of buffer.subarray(0, count)) {
    if (sample < min) min = sample
    if (sample > max) max = sample
    sum += sample
  }
  return { min, max, mean: sum / count }
}
