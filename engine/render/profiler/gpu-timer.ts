const MAX_PENDING_QUERIES = 4
const NANOSECONDS_PER_MS = 1_000_000

/** `EXT_disjoint_timer_query_webgl2`, which the DOM typings lack. */
interface TimerQueryExtension {
  TIME_ELAPSED_EXT: GLenum
  GPU_DISJOINT_EXT: GLenum
}

/** Times frames on the GPU. Results arrive some frames late; nothing here waits for them. */
export class GpuTimer {
  /** The latest result in milliseconds; NaN until one arrives. */
  lastGpuTime = Number.NaN
  private readonly extension: TimerQueryExtension | null
  private active: WebGLQuery | null = null
  /** Ended queries, oldest first. */
  private pending: WebGLQuery[] = []

  constructor(private readonly gl: WebGL2RenderingContext | null) {
    this.extension = gl?.getExtension('EXT_disjoint_timer_query_webgl2') ?? null
  }

  beginFrame(): void {
    const { gl, extension } = this
    // A frame that threw has left its query active, and WebGL allows only one.
    if (!gl || !extension || this.active || this.pending.length >= MAX_PENDING_QUERIES) return
    this.active = gl.createQuery()
    if (this.active) gl.beginQuery(extension.TIME_ELAPSED_EXT, this.active)
  }

  endFrame(): void {
    const { gl, extension, active } = this
    if (!gl || !extension || !active) return
    gl.endQuery(extension.TIME_ELAPSED_EXT)
    this.pending.push(active)
    this.active = null
  }

  /** The newest time that has arrived since the last poll. */
  pollResults(): number | null {
    const { gl, extension } = this
    if (!gl || !extension) return null
    // The flag is set when the results are invalid, as after a change of the GPU's clock rate.
    const isDisjoint = gl.getParameter(extension.GPU_DISJOINT_EXT)
    const unavailable: WebGLQuery[] = []
    let time: number | null = null
    for (const query of this.pending) {
      if (!gl.getQueryParameter(query, gl.QUERY_RESULT_AVAILABLE)) {
        unavailable.push(query)
        continue
      }
      if (!isDisjoint) time = gl.getQueryParameter(query, gl.QUERY_RESULT) / NANOSECONDS_PER_MS
      gl.deleteQuery(query)
    }
    this.pending = unavailable
    this.lastGpuTime = time ?? this.lastGpuTime
    return time
  }

  destroy(): void {
    this.endFrame()
    for (const query of this.pending) this.gl?.deleteQuery(query)
    this.pending = []
  }
}
