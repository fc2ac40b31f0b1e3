/*
 * Lays out a poster with a box of persimmons and returns the SVG artwork apart from its texts. The
 * frame's shape picks an arrange function, which places the box and the texts in frame
 * coordinates. The box is drawn in its own space of 640 units, then moved and scaled into place.
 * Headlines go through `fitText`, so whatever sits below them depends on the size and the number
 * of lines it returns.
 */
import { fitText } from '../fit-text'
import { persimmonFromAbove, softShadow } from '../persimmons'
import {
  type ComposePoster,
  colorsForVersion,
  type PosterFrame,
  type PosterText,
  shapeOf,
} from '../poster'

/**
 * `light` and `dark` are the ends of the background gradient, `shadow` tints the strokes around
 * the box, `note` colors the slogan and `seal` the character in the middle cell.
 */
const COLORS = [
  { light: '#ea7b3c', dark: '#c44d1c', shadow: '#7c2c0c', note: '#ffe3bf', seal: '#b6401a' },
  { light: '#3f7a62', dark: '#1f4c3c', shadow: '#0c2a20', note: '#dcebd2', seal: '#1f4c3c' },
  { light: '#a63f45', dark: '#6f1f2a', shadow: '#3c0c14', note: '#ffd9cf', seal: '#6f1f2a' },
  { light: '#4a6f9c', dark: '#274469', shadow: '#0f2440', note: '#dbe6f2', seal: '#274469' },
]
const CREAM = '#fff1d3'
/**
 * The side of the box in its own drawing units. The offsets in `giftBox` add up to it: 28 + 2 ×
 * 200 + 184 + 28 = 640, so they must change together.
 */
const BOX_SIZE = 640
/**
 * One angle per cell, row by row; the length also sets the number of cells. The middle entry just
 * holds its place, because the seal cell draws no fruit.
 */
const ROTATIONS = [0, 53, 16, 37, 0, 53, 74, 37, 0]

const NOTE = '一盒九格，送长辈、送同事都体面'
const HEADLINE_FACE = { family: 'Noto Serif SC', weight: 900 } as const
const NOTE_FACE = { family: 'Noto Sans SC', weight: 500 } as const

interface Arrangement {
  box: { x: number; y: number; side: number }
  texts: PosterText[]
}

/** A box of nine persimmons seen from above. The texts go above it, or beside it in wide frames. */
export const composePersimmonGiftBox: ComposePoster = (frame, headlineText, version) => {
  const colors = colorsForVersion(COLORS, version)
  const arrange = { tall: arrangeTall, square: arrangeSquare, wide: arrangeWide }[shapeOf(frame)]
  // An empty headline becomes the default text. The tall and wide layouts place other texts below
  // the last headline line, so at least one line must exist.
  const { box, texts } = arrange(frame, headlineText || '九枚如意', colors.note)
  const scale = box.side / BOX_SIZE
  // Texts do not pass through the artwork's transform, so position and size are scaled by hand.
  // With a side of 500 the scale is 0.78125 and the character's size 84.375. The baseline at 358
  // lies below the middle, 320, to center the glyph by eye.
  const seal: PosterText = {
    ...HEADLINE_FACE,
    content: '柿',
    size: 108 * scale,
    color: colors.seal,
    x: box.x + 320 * scale,
    y: box.y + 358 * scale,
    anchor: 'middle',
  }
  return {
    artwork: `<linearGradient id="paper" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="${colors.light}"/><stop offset="1" stop-color="${colors.dark}"/></linearGradient>
<rect width="${frame.width}" height="${frame.height}" fill="url(#paper)"/>
<g transform="translate(${box.x} ${box.y}) scale(${scale})">${giftBox(colors.shadow)}</g>`,
    texts: [...texts, seal],
  }
}

function arrangeTall(frame: PosterFrame, headlineText: string, noteColor: string): Arrangement {
  // Height beyond 1152 narrows the margin and lowers the headline. At 1440, `spare` is 288, the
  // margin 83.2 and the headline's top 181.4. The margin stops shrinking at 72; in shorter frames
  // it stays at 112 while the headline moves up.
  const spare = frame.height - 1152
  const margin = Math.max(72, 112 - Math.max(0, spare) * 0.1)
  const width = frame.width - 2 * margin
  const headline = headlineTexts(headlineText, {
    x: margin,
    y: 95 + spare * 0.3,
    width,
    maxLines: 2,
  })
  const noteLine = headline.at(-1)!.y + 62
  const boxTop = noteLine + 84
  // The 150 kept free are the 90 down to the foot line and 60 below it. If height is the limit,
  // the box gets narrower than the texts' width and is centered.
  const side = Math.min(width, frame.height - boxTop - 150)
  const footLine = boxTop + side + 90
  return {
    box: { x: (frame.width - side) / 2, y: boxTop, side },
    texts: [
      ...headline,
      note(NOTE, margin + 4, noteLine, noteColor),
      foot('净重 900 克', margin, footLine),
      { ...foot('中秋前发货', frame.width - margin, footLine), anchor: 'end' },
    ],
  }
}

function arrangeWide(frame: PosterFrame, headlineText: string, noteColor: string): Arrangement {
  const margin = 112
  const side = Math.min(BOX_SIZE, frame.width * 0.5)
  const box = { x: frame.width - margin - side, y: (frame.height - side) / 2, side }
  // The text column ends 44 before the box. A 1600 × 900 frame gives a side of 640, a box at x =
  // 848 and a column 692 wide.
  const width = box.x - margin - 44
  const headline = headlineTexts(headlineText, {
    x: margin,
    y: box.y,
    width,
    height: side * 0.6,
    maxLines: 3,
  })
  return {
    box,
    texts: [
      ...headline,
      ...noteColumn(margin, headline.at(-1)!.y + 66, width, noteColor),
      ...footColumn(margin, box.y + side),
    ],
  }
}

function arrangeSquare(frame: PosterFrame, headlineText: string, noteColor: string): Arrangement {
  const margin = 64
  // Side and margin are fixed here, so a larger frame adds space rather than a larger box. At 1080
  // × 1080 the box starts at 516 on both axes, which leaves the note 428.
  const side = 500
  const box = { x: frame.width - margin - side, y: frame.height - margin - side, side }
  const width = frame.width - 2 * margin
  return {
    box,
    texts: [
      ...headlineTexts(headlineText, { x: margin, y: margin, width, maxLines: 2, height: 200 }),
      ...noteColumn(margin, box.y + 28, box.x - margin - 24, noteColor),
      ...footColumn(margin, box.y + side),
    ],
  }
}

interface HeadlineConstraints {
  x: number
  y: number
  width: number
  /** The height is unlimited when absent. */
  height?: number
  maxLines: number
}

function headlineTexts(headlineText: string, available: HeadlineConstraints): PosterText[] {
  const { x, y, width, height = Number.POSITIVE_INFINITY, maxLines } = available
  const maxSize = Math.min(150, Math.max(104, width / 6))
  const fitted = fitText(headlineText, { ...HEADLINE_FACE, width, maxLines, maxSize })
  // Shrinks the text until its lines, 1.2 sizes apart, fit the height; the line breaks stay as
  // fitted. Two lines in a height of 200 get at most 83.3.
  const size = Math.min(fitted.size, height / (fitted.lines.length * 1.2))
  // `y` is the top of the block, while each text is placed by its baseline. Size 100 at y = 64
  // gives baselines at 152 and 272.
  return fitted.lines.map((content, index) => ({
    ...HEADLINE_FACE,
    content,
    size,
    color: CREAM,
    x,
    y: y + size * (0.88 + index * 1.2),
  }))
}

function noteColumn(x: number, y: number, width: number, color: string): PosterText[] {
  const { lines, size } = fitText(NOTE, { ...NOTE_FACE, width, maxLines: 3, maxSize: 30 })
  // The fitted size must come after `note`, whose default of 30 it overrides. The line distance
  // stays 44.
  return lines.map((line, index) => ({ ...note(line, x, y + index * 44, color), size }))
}

function footColumn(x: number, bottom: number): PosterText[] {
  return [foot('净重 900 克', x, bottom - 48), foot('中秋前发货', x, bottom - 4)]
}

function note(content: string, x: number, y: number, color: string): PosterText {
  return { ...NOTE_FACE, content, size: 30, color, x, y }
}

function foot(content: string, x: number, y: number): PosterText {
  return { content, family: 'Noto Sans SC', weight: 700, size: 28, color: CREAM, x, y }
}

function giftBox(shadow: string): string {
  // Later shapes cover earlier ones, so the shadow comes first and the cells last.
  return [
    boxShadow(shadow),
    `<rect width="640" height="640" rx="12" fill="#f3e3bf"/><rect x="14" y="14" width="612" height="612" rx="6" fill="#e2c992"/>`,
    ...ROTATIONS.map((rotation, index) =>
      cell(28 + (index % 3) * 200, 28 + Math.floor(index / 3) * 200, rotation, index === 4),
    ),
  ].join('')
}

function cell(x: number, y: number, rotation: number, holdsSeal: boolean): string {
  const tray = `<rect x="${x}" y="${y}" width="184" height="184" rx="6" fill="#c9a568"/><rect x="${x}" y="${y}" width="184" height="30" fill="#a98448" fill-opacity=".6"/>`
  if (holdsSeal) {
    return `${tray}<rect x="${x + 14}" y="${y + 14}" width="156" height="156" fill="#f6ead0"/>`
  }
  // The shadow's center lies 8 right of and 14 below the fruit's, as if lit from the top left.
  const shadow = softShadow({ x: x + 100, y: y + 106, rx: 94, ry: 90 }, '#6d4a1c', 0.45)
  return tray + shadow + persimmonFromAbove({ x: x + 92, y: y + 92, rotate: rotation, scale: 0.8 })
}

/**
 * Approximates a blurred shadow with concentric strokes. Uses stroke-opacity because element
 * opacity costs an offscreen layer.
 */
function boxShadow(color: string): string {
  // How far the strokes reach inward under the box, where the box drawn later covers their inner
  // edges.
  const hidden = 40
  const frames = Array.from({ length: 12 }, (_, index) => {
    const grow = index * 5 - 24
    // Puts the stroke's center line so that it spans from `hidden` inside to `grow` outside the
    // shifted box. For the last frame `grow` is 31: side 631 and width 71 reach 31 out and 40 in.
    // Where all twelve strokes overlap, the opacity adds up to about 0.55, and it fades outward.
    const middle = (grow - hidden) / 2
    const side = BOX_SIZE + 2 * middle
    return `<rect x="${14 - middle}" y="${22 - middle}" width="${side}" height="${side}" rx="4" fill="none" stroke="${color}" stroke-width="${grow + hidden}" stroke-linejoin="round" stroke-opacity=".065"/>`
  })
  return frames.join('')
}
