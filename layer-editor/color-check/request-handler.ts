import { clamp } from '../../engine/document/records/clamp'
import { analyzeRoi } from './analysis/analyze-roi'
import type { RgbaImage } from './analysis/region'
import {
  type ColorCheckInput,
  type ColorCheckReply,
  type ColorCheckRequest,
  type ColorCheckResult,
  uncertainColorCheck,
} from './color-check-protocol'

/** The worker's side of the protocol. The handler keeps the last source image and never throws. */
export function createRequestHandler(
  readPixels: (source: ImageBitmap) => RgbaImage,
): (request: ColorCheckRequest) => ColorCheckReply {
  let image: RgbaImage | null = null

  function initialize(source: ImageBitmap): ColorCheckResult {
    try {
      image = readPixels(source)
    } finally {
      source.close()
    }
    return { status: 'passed', confidence: 1, reason: 'source_ready' }
  }

  function check({ box, currentColor }: ColorCheckInput): ColorCheckResult {
    if (!image) throw new Error('Source unavailable')
    const { status, reason, score = 0, color } = analyzeRoi(image, box, currentColor)
    return {
      status: status === 'candidate' ? 'uncertain' : status,
      confidence: clamp(score, 0, 1),
      reason,
      ...(status === 'corrected' && { color }),
    }
  }

  return (request) => {
    const { id } = request
    try {
      const result =
        request.type === 'initialize' ? initialize(request.source) : check(request.input)
      return { id, result }
    } catch {
      // The layer keeps its color and records this reason; there is nothing to tell the user.
      return { id, result: uncertainColorCheck('check_failed') }
    }
  }
}
