const DRAW_FUNCTIONS = [
  'drawArrays',
  'drawElements',
  'drawArraysInstanced',
  'drawElementsInstanced',
] as const

type DrawFunctions = Partial<Pick<WebGL2RenderingContext, (typeof DRAW_FUNCTIONS)[number]>>

/** Counts the draw calls of everyone who uses the context, by wrapping its draw functions. */
export class DrawCallCounter {
  count = 0
  private originals: DrawFunctions | null = null

  constructor(private gl: WebGL2RenderingContext | null) {}

  enable(): void {
    const { gl } = this
    if (!gl || this.originals) return
    this.originals = Object.fromEntries(DRAW_FUNCTIONS.map((name) => [name, gl[name]]))
    for (const name of DRAW_FUNCTIONS) {
      const draw = gl[name]
      gl[name] = (...args: number[]) => {
        this.count++
        Reflect.apply(draw, gl, args)
      }
    }
  }

  disable(): void {
    if (this.gl) Object.assign(this.gl, this.originals)
    this.originals = null
  }

  /** Resets the count and returns its previous value. */
  reset(): number {
    const { count } = this
    this.count = 0
    return count
  }

  destroy(): void {
    this.disable()
    this.gl = null
  }
}
