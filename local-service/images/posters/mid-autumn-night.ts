/*
 * Composes a night sky with a moon, a persimmon branch and a headline. The moon is placed first,
 * because in wide frames its left edge limits the headline's width. The headline is then fitted
 * and stacked upwards from the bottom edge. Moon and branch form one drawing with fixed
 * coordinates, which is only moved and scaled as a whole.
 */
import { fitText } from '../fit-text'
import { leaf, persimmon } from '../persimmons'
import { type ComposePoster, colorsForVersion, type PosterFrame, shapeOf } from '../poster'

/**
 * Versions cycle through these four, so version 5 looks like version 1 again.
 */
const COLORS = [
  { top: '#1a2536', middle: '#2d3f55', bottom: '#46566a' },
  { top: '#251a36', middle: '#443059', bottom: '#6b4f78' },
  { top: '#12302f', middle: '#23504b', bottom: '#46756a' },
  { top: '#33191c', middle: '#5c2f2f', bottom: '#8a5346' },
]

/** A branch of persimmons before the full moon, the headline in the dark below or beside it. */
export const composeMidAutumnNight: ComposePoster = (frame, headlineText, version) => {
  const colors = colorsForVersion(COLORS, version)
  const moon = placeMoon(frame)
  const wide = isWide(frame)
  const face = { family: 'Noto Serif SC', weight: 900 } as const
  // The moon's disc starts 112 units into its drawing (344 - 232). In a 1536x864 frame, moon.x is
  // 672 and the disc starts at 784. The headline gets a width of 664 from x 72, ends by 736 and so
  // stays 48 clear of the disc. Other frames leave 72 on both sides.
  const { lines, size } = fitText(headlineText || '今晚的月亮，配一枚柿子', {
    ...face,
    width: wide ? moon.x + 112 * moon.scale - 120 : frame.width - 144,
    maxLines: wide ? 3 : 2,
    maxSize: 76,
  })
  // The last baseline stays 92 above the bottom edge and earlier lines move up from there. Two
  // lines of size 76 in a frame 1152 high have baselines at about 968 and 1060.
  return {
    artwork: `<linearGradient id="sky" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="${colors.top}"/><stop offset=".7" stop-color="${colors.middle}"/><stop offset="1" stop-color="${colors.bottom}"/></linearGradient>
<rect width="${frame.width}" height="${frame.height}" fill="url(#sky)"/>
<g transform="translate(${moon.x} ${moon.y}) scale(${moon.scale})">${moonAndBranch()}</g>`,
    texts: lines.map((content, index) => ({
      ...face,
      content,
      size,
      color: '#fbedc9',
      x: 72,
      y: frame.height - 92 - (lines.length - 1 - index) * size * 1.21,
    })),
  }
}

/** The branch always grows in from the right edge. */
function placeMoon(frame: PosterFrame) {
  const { width, height } = frame
  // The drawing is made for 864x1152. A taller frame puts 45% of the extra height above it, while
  // a height of 1000 gives -68.4 and cuts into the top.
  if (shapeOf(frame) === 'tall') return { x: 0, y: (height - 1152) * 0.45, scale: 1 }
  if (isWide(frame)) return { x: width - 864, y: -80, scale: 1 }
  return { x: width - 864 * 0.78, y: -80, scale: 0.78 }
}

/** Whether the headline fits beside the moon. */
function isWide({ width, height }: PosterFrame): boolean {
  // Stricter than the 1.15 in shapeOf. Frames between the two ratios use the reduced moon, with
  // the headline across the full width.
  return width > height * 1.4
}

/**
 * The branch starts at x 880, beyond the drawing's width of 864, so no gap shows at the right
 * edge. The fruits come last and cover the twig ends. Their positions match the twigs: the fruit
 * at 334, 668 has its stem tip about 102 higher, where the twig to 330, 566 ends. Move them
 * together.
 */
function moonAndBranch(): string {
  return `<radialGradient id="glow"><stop offset=".56" stop-color="#f2d9a0" stop-opacity=".22"/><stop offset="1" stop-color="#f2d9a0" stop-opacity="0"/></radialGradient><circle cx="344" cy="430" r="372" fill="url(#glow)"/>
<radialGradient id="moon" cx=".42" cy=".4" r=".7"><stop offset="0" stop-color="#fdf1cf"/><stop offset="1" stop-color="#eccf8e"/></radialGradient><circle cx="344" cy="430" r="232" fill="url(#moon)"/>
<g fill="#dcb973" opacity=".4"><circle cx="270" cy="370" r="34"/><circle cx="414" cy="520" r="48"/><circle cx="330" cy="556" r="18"/><circle cx="440" cy="340" r="22"/></g>
<g stroke="#2c2018" fill="none" stroke-linecap="round"><path d="M880 292C760 356 640 352 540 420C470 466 420 540 330 566" stroke-width="19"/><path d="M640 366C596 470 566 540 560 640" stroke-width="11"/><path d="M772 342C760 420 750 470 752 560" stroke-width="9"/></g>
${leaf({ x: 600, y: 392, rotate: -60, scale: 0.9 }, 'dark')}${leaf({ x: 700, y: 350, rotate: -118, scale: 0.95 }, 'light')}${leaf({ x: 452, y: 480, rotate: 38, scale: 0.8 }, 'dark')}${leaf({ x: 806, y: 330, rotate: 52, scale: 0.8 }, 'light')}
${persimmon({ x: 334, y: 668, rotate: 3, scale: 0.98 })}${persimmon({ x: 560, y: 742, rotate: -5, scale: 1.12 })}${persimmon({ x: 752, y: 652, rotate: 4, scale: 0.92 })}`
}
