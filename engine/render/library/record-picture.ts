import type { Canvas, InputRect, SkPicture } from 'canvaskit-wasm'
import { deleteAfter } from './deletion'
import type { GraphicsLibrary } from './graphics-library'

/**
 * Records `draw` into a picture that the caller deletes. The library skips the whole picture when
 * `cullRect` is outside the clip, so it must cover everything that is drawn.
 */
export function recordPicture(
  library: GraphicsLibrary,
  cullRect: InputRect,
  draw: (canvas: Canvas) => void,
): SkPicture {
  return deleteAfter(new library.PictureRecorder(), (recorder) => {
    draw(recorder.beginRecording(cullRect))
    return recorder.finishRecordingAsPicture()
  })
}
