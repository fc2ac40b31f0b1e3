import type { Path, PathBuilder } from 'canvaskit-wasm'
import { deleteAfter } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'

/** What path emitters write into: a `PathBlobWriter` or the library's `PathBuilder`. */
export interface PathSink {
  moveTo(x: number, y: number): void
  lineTo(x: number, y: number): void
  cubicTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void
  close(): void
}

/** Builds a path that the caller deletes. Any winding rule but "EVENODD" is nonzero. */
export function buildPath(
  library: GraphicsLibrary,
  write: (builder: PathBuilder) => void,
  windingRule = 'NONZERO',
): Path {
  return deleteAfter(new library.PathBuilder(), (builder) => {
    write(builder)
    const path = builder.detach()
    if (windingRule === 'EVENODD') path.setFillType(library.FillType.EvenOdd)
    return path
  })
}
