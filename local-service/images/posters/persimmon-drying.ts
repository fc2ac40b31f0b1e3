/*
 * Composes rows of persimmons on strings above a colored band that holds the headline and a
 * tagline. The layout runs from the bottom up: the fitted headline sets the top of the band, and
 * that sets how many fruits fit on each string. Shadows, strings, rail and band are painted in
 * this order, so each may cover the ends of the one before.
 */
import { fitText } from '../fit-text'
import { persimmon } from '../persimmons'
import { type ComposePoster, colorsForVersion } from '../poster'

const COLORS = [
  { light: '#f6e8c8', dark: '#dfc590', shade: '#8c6a3a', band: '#b6461b' },
  { light: '#e3ecdc', dark: '#b5c9ac', shade: '#56704f', band: '#2f5a41' },
  { light: '#e0e9f0', dark: '#a9c0d2', shade: '#4c6880', band: '#27476b' },
  { light: '#f5dfd8', dark: '#dcaea3', shade: '#8c5548', band: '#7c2a35' },
]
const STRING_GAP = 136
const PERSIMMON_GAP = 128

/** Persimmons on strings before a sunny wall, the headline on a band below them. */
export const composePersimmonDrying: ComposePoster = ({ width, height }, headlineText, version) => {
  const colors = colorsForVersion(COLORS, version)
  const face = { family: 'Noto Serif SC', weight: 900 } as const
  const wide = width > height * 1.4
  // In wide frames the tagline shares the headline's last baseline at the right, so 520 units are
  // left free for it and the margins. Otherwise it goes below the headline.
  const { lines, size } = fitText(headlineText || '四十天，晒一口甜', {
    ...face,
    width: width - (wide ? 520 : 120),
    maxLines: 2,
    maxSize: 82,
  })
  const lineStep = size * 1.2
  const lastLine = height - (wide ? 62 : 90)
  // Each extra line raises the band by one step. In an 864x1152 frame with two lines of size 82,
  // the last baseline is at 1062 and the band starts at 853.6.
  const bandTop = lastLine - 110 - lineStep * (lines.length - 1)

  return {
    artwork: `<linearGradient id="wall" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="${colors.light}"/><stop offset="1" stop-color="${colors.dark}"/></linearGradient>
<rect width="${width}" height="${height}" fill="url(#wall)"/>
<rect y="84" width="${width}" height="16" fill="${colors.shade}" fill-opacity=".25"/>
${strings(width, bandTop, colors.shade)}
${rail(width)}
<rect y="${bandTop}" width="${width}" height="${height - bandTop}" fill="${colors.band}"/>`,
    texts: [
      ...lines.map((content, index) => ({
        ...face,
        content,
        size,
        color: '#fbeccb',
        x: 60,
        y: lastLine - lineStep * (lines.length - 1 - index),
      })),
      {
        content: '不加糖 · 不熏硫 · 自然上霜',
        family: 'Noto Sans SC',
        weight: 500,
        size: 26,
        color: '#fbd9b4',
        x: wide ? width - 60 : 62,
        y: wide ? lastLine : height - 38,
        anchor: wide ? 'end' : 'start',
      },
    ],
  }
}

function strings(width: number, bandTop: number, shade: string): string {
  const shadows: string[] = []
  const hanging: string[] = []
  // A string may hang up to 40 beyond the right edge. Its fruits reach about 51 to each side, so a
  // part of them still shows there and the row seems to continue.
  for (let index = 0; 112 + index * STRING_GAP < width + 40; index++) {
    const x = 112 + index * STRING_GAP
    // Alternating start heights keep neighboring fruits from lining up.
    const top = index % 2 === 0 ? 150 : 194
    // The lowest fruit's center stays at least 130 above the band. With the band at 853.6 and top
    // at 150, 573.6 / 128 gives 4 gaps and so 5 fruits. The minimum of one below applies even
    // where there is no room, and the band then covers what overlaps.
    const available = Math.floor((bandTop - top - 130) / PERSIMMON_GAP) + 1
    // Every sixth string is shorter, so that the rows look less uniform.
    const count = Math.max(1, index % 6 === 3 ? available - 1 : available)
    const bottom = top + (count - 1) * PERSIMMON_GAP
    shadows.push(
      `<line x1="${x + 44}" y1="90" x2="${x + 44}" y2="${bottom}" stroke="${shade}" stroke-width="4" stroke-opacity=".25"/>`,
    )
    hanging.push(
      `<line x1="${x}" y1="60" x2="${x}" y2="${bottom}" stroke="#7a5730" stroke-width="3.4"/>`,
    )
    for (let row = 0; row < count; row++) {
      const y = top + row * PERSIMMON_GAP
      // Tilts between -4 and 4 degrees. The angle depends only on the position, not on chance, so
      // a recipe keeps rendering the same image.
      const rotate = ((index * 7 + row * 2) % 9) - 4
      shadows.push(
        `<ellipse cx="${x + 44}" cy="${y + 30}" rx="47" ry="44" fill="${shade}" fill-opacity=".28"/>`,
      )
      hanging.push(persimmon({ x, y, rotate, scale: 0.46 }))
    }
  }
  // All shadows go behind all fruits. A shadow reaches 91 to the right of its string, while the
  // next fruit begins at about 85, so painting string by string in another order could darken a
  // neighbor.
  return [...shadows, ...hanging].join('')
}

function rail(width: number): string {
  const brackets: string[] = []
  for (let x = 150; x < width; x += 270) {
    brackets.push(`<rect x="${x}" y="42" width="9" height="30" fill="#6f4f28"/>`)
  }
  // The brackets follow the beam because they are painted over it and stick out by 2 above and
  // below.
  return `<rect y="44" width="${width}" height="26" fill="#8d6a3c"/><rect y="44" width="${width}" height="7" fill="#b48c55"/>${brackets.join('')}`
}
