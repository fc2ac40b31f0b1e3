/*
 * Composes a still life of persimmons with the headline either as a vertical column at the right
 * or as horizontal lines at the top left. The headline's characters decide between the two, and
 * the frame's shape sets the scale of the fruit. The texts are laid out before the artwork,
 * because the small accent bar sits below the last horizontal note.
 */
import { fitText } from '../fit-text'
import { leaf, persimmon, softShadow } from '../persimmons'
import {
  type ComposePoster,
  colorsForVersion,
  type PosterFrame,
  type PosterText,
  shapeOf,
} from '../poster'

const COLORS = [
  { glow: '#3a5a47', ground: '#24402f', edge: '#152620', floor: '#13231d', note: '#e9b27a' },
  { glow: '#4a5b85', ground: '#27345a', edge: '#161d37', floor: '#131a30', note: '#f0b98a' },
  { glow: '#8a4a48', ground: '#5d2a2f', edge: '#34161b', floor: '#2c1217', note: '#f0b98a' },
  { glow: '#7b6a45', ground: '#51432a', edge: '#2d2517', floor: '#261f13', note: '#f3bd80' },
]
const CREAM = '#f4e6c6'
const MARGIN = 84

/** Three persimmons on a dark table with the headline in a column at the right. */
export const composePersimmonCover: ComposePoster = (frame, headlineText, version) => {
  const colors = colorsForVersion(COLORS, version)
  const headline = headlineText || '柿柿如意'
  // Only Chinese characters are set vertically.
  const inColumn = /^\p{Script=Han}{1,7}$/u.test(headline)
  const shape = shapeOf(frame)
  const wide = shape === 'wide'

  const scale = { tall: 1, square: 0.72, wide: 0.84 }[shape]
  // 446 is the x of the large persimmon inside the drawing, so this puts that fruit at 40% or 68%
  // of a wide frame. At a width of 1536 with a column, left is 614.4 - 374.6, or about 240.
  const left = wide ? frame.width * (inColumn ? 0.4 : 0.68) - 446 * scale : 0
  const texts = inColumn
    ? columnTexts(frame, headline, colors.note)
    : lineTexts(headline, wide ? frame.width * 0.42 : frame.width - 144, shape === 'square' ? 2 : 3)
  // Both cases leave 28 below the last note's baseline. In the column layout the second note is at
  // 168, hence 196.
  const lineTop = inColumn ? 196 : texts.at(-1)!.y + 28

  // The fruit drawing is 1152 high and aligned to the bottom edge. The floor begins 252 scaled
  // units above that edge, behind the fruit, so both must use the same scale.
  return {
    artwork: `<radialGradient id="ground" gradientUnits="userSpaceOnUse" cx="${frame.width * 0.29}" cy="${frame.height * 0.29}" r="${Math.max(frame.width, frame.height) * 0.78}"><stop offset="0" stop-color="${colors.glow}"/><stop offset=".55" stop-color="${colors.ground}"/><stop offset="1" stop-color="${colors.edge}"/></radialGradient>
<rect width="${frame.width}" height="${frame.height}" fill="url(#ground)"/>
${floor(frame, frame.height - 252 * scale, colors.floor)}
<g transform="translate(${left} ${frame.height - 1152 * scale}) scale(${scale})">${persimmons()}</g>
<rect x="72" y="${lineTop}" width="44" height="4" fill="#e8692a"/>`,
    texts,
  }
}

function columnTexts(frame: PosterFrame, headline: string, noteColor: string): PosterText[] {
  const tall = shapeOf(frame) === 'tall'
  // Tall frames keep 608 units of height free for the fruit below the column.
  const available = tall ? frame.height - 608 : frame.height - 174
  // Each character takes 1.0625 times the size. In an 864x1152 frame 544 units are available, so
  // four characters get 128 and seven about 73.
  const size = Math.min(tall ? 168 : 140, available / ([...headline].length * 1.0625))
  const right = frame.width - MARGIN
  // The headline column ends at the right margin. The small column is centered 46 to the left of
  // it, which leaves 30 between them, as its characters are 32 wide.
  return [
    {
      content: headline,
      family: 'Noto Serif SC',
      weight: 900,
      size,
      color: CREAM,
      x: right - size / 2,
      y: 57 + size * 0.883,
      anchor: 'middle',
      columnStep: size * 1.0625,
    },
    {
      content: '秋日限定礼盒',
      family: 'Noto Serif SC',
      weight: 600,
      size: 32,
      color: noteColor,
      x: right - size - 46,
      y: 98,
      anchor: 'middle',
      columnStep: 44,
    },
    ...['自然晾晒', '四十天'].map((line, index) => note(line, 122 + index * 46)),
  ]
}

function lineTexts(headline: string, width: number, maxLines: number): PosterText[] {
  const face = { family: 'Noto Serif SC', weight: 900 } as const
  const { lines, size } = fitText(headline, { ...face, width, maxLines, maxSize: 108 })
  const step = size * 1.2
  const texts: PosterText[] = lines.map((content, index) => ({
    ...face,
    content,
    size,
    color: CREAM,
    x: 72,
    y: 72 + size * 0.88 + index * step,
  }))
  // Relies on at least one headline line, which the default headline in the composer ensures.
  return [...texts, note('自然晾晒四十天', texts.at(-1)!.y + 70)]
}

function note(content: string, y: number): PosterText {
  return { content, family: 'Noto Serif SC', weight: 700, size: 34, color: CREAM, x: 72, y }
}

/**
 * Both control points lie 38 above the ends, so the table's edge curves up by three quarters of
 * that, 28.5, in the middle.
 */
function floor({ width, height }: PosterFrame, top: number, color: string): string {
  const rise = top - 38
  return `<path d="M0 ${top}C${width * 0.25} ${rise} ${width * 0.75} ${rise} ${width} ${top}V${height}H0Z" fill="${color}"/>`
}

function persimmons(): string {
  // Painted from back to front: shadows, leaves, the large fruit, then the two small ones that
  // overlap it. The large fruit's x is repeated in composePersimmonCover and has to change there
  // too.
  return [
    softShadow({ x: 452, y: 1034, rx: 372, ry: 74 }, '#07110d', 0.75),
    softShadow({ x: 150, y: 1040, rx: 140, ry: 36 }, '#07110d', 0.7),
    leaf({ x: 560, y: 742, rotate: -24, scale: 1.5 }, 'dark'),
    leaf({ x: 372, y: 728, rotate: 196, scale: 1.3 }, 'light'),
    persimmon({ x: 446, y: 846, rotate: -4, scale: 2.46 }),
    persimmon({ x: 150, y: 962, rotate: 10, scale: 0.98 }),
    persimmon({ x: 776, y: 990, rotate: -12, scale: 0.72 }),
  ].join('')
}
