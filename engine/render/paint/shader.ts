import type { Paint, Shader } from 'canvaskit-wasm'
import type { Matrix3 } from '../../document/geometry/matrix3'
import type { Transform2x3 } from '../../document/records/paint'

/** Hands a new shader over to the paint, which keeps its own reference; false without a shader. */
export function adoptShader(paint: Paint, shader: Shader | null): boolean {
  if (!shader) return false
  paint.setShader(shader)
  shader.delete()
  return true
}

export function toMatrix3({ m00, m01, m02, m10, m11, m12 }: Transform2x3): Matrix3 {
  return [m00, m01, m02, m10, m11, m12, 0, 0, 1]
}
