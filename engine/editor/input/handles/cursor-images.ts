/*
 * Draws CSS cursors from two inline SVG arrows, turned to the requested angle. Each exported
 * function closes over one arrow and its own cache, which is filled as angles are first asked for.
 */
import { normalizeDegrees } from '../../../document/geometry/rotation'

const IMAGE_SIZE = 24
/**
 * In view box units, so the curved arrow gets a stroke of 33.33 * 24 / 640 = 1.25 pixels.
 */
const OUTLINE_WIDTH = 33.33

interface CursorImage {
  viewBox: string
  /** The center of rotation, in view box units. */
  pivot: string
  path: string
}

const STRAIGHT_ARROW: CursorImage = {
  viewBox: '0 0 1024 1024',
  pivot: '512 512',
  path: 'M72 512L312 322V452H712V322L952 512L712 702V572H312V702Z',
}

const CURVED_ARROW: CursorImage = {
  viewBox: '680 1800 640 620',
  pivot: '1002 2110',
  path: 'M1222 1990L1092 1885V1955A245 245 0 0 0 847 2200H777L882 2330L987 2200H917A175 175 0 0 1 1092 2025V2095Z',
}

/**
 * Returns a function from a clockwise angle in degrees to a CSS cursor, cached per whole degree.
 */
function rotatedCursors({ viewBox, pivot, path }: CursorImage): (angle: number) => string {
  const cursors = new Map<number, string>()

  function createCursor(degrees: number): string {
    const outline = `<path d="${path}" fill="#000" stroke="#fff" stroke-width="${OUTLINE_WIDTH}" stroke-linejoin="round"/>`
    const content =
      degrees === 0 ? outline : `<g transform="rotate(${degrees} ${pivot})">${outline}</g>`
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${IMAGE_SIZE}" height="${IMAGE_SIZE}" viewBox="${viewBox}">${content}</svg>`
    const hotspot = IMAGE_SIZE / 2
    // Unescaped, the "#" of the colors would start a URL fragment and the double quotes would end
    // the CSS string.
    return `url("data:image/svg+xml,${encodeURIComponent(svg)}") ${hotspot} ${hotspot}, auto`
  }

  return (angle) => {
    // Rounding comes first, so 359.7 is normalized as 360.
    const degrees = normalizeDegrees(Math.round(angle))
    const cursor = cursors.get(degrees) ?? createCursor(degrees)
    cursors.set(degrees, cursor)
    return cursor
  }
}

export const resizeCursorForAngle = rotatedCursors(STRAIGHT_ARROW)
export const rotateCursorForAngle = rotatedCursors(CURVED_ARROW)
