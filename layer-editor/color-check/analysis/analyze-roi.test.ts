/*
 * Runs `analyzeRoi` on images made for each case: SVG markup is rendered, then decoded into
 * pixels. The first group covers the verdicts on a flat and a gradient ground, the second the
 * reasons for uncertainty.
 */
import { PNG } from 'pngjs'
import { describe, expect, it } from 'vitest'
import { fontFace } from '../../../local-service/fonts/font-faces'
import { renderSvg } from '../../../local-service/images/render-svg'
import { analyzeRoi } from './analyze-roi'

const SIZE = { width: 280, height: 80 }
/**
 * Six characters, 40 pixels apart from x = 20, end at 260. The box spans 19.5 to 261.5, so it fits
 * closely and leaves background on all sides.
 */
const BOX = { x: 19.5, y: 14, width: 242, height: 52 }
const PAPER = '<rect width="100%" height="100%" fill="#F8F4EA"/>'
const GRADIENT = `<linearGradient id="g"><stop stop-color="#16304A"/><stop offset="1" stop-color="#3D5A66"/></linearGradient>
<rect width="100%" height="100%" fill="url(#g)"/>`

async function draw(elements: string) {
  return PNG.sync.read(await renderSvg(SIZE, elements, [fontFace('Noto Sans SC', 700)]))
}

/** Characters take the colors in turn. */
function text(colors: string[], opacity = 1): string {
  return [...'秋日限定礼盒']
    .map(
      (character, index) =>
        `<text x="${20 + index * 40}" y="55" font-size="40" fill="${colors[index % colors.length]}" opacity="${opacity}">${character}</text>`,
    )
    .join('')
}

describe.each([
  { name: 'paper', ground: PAPER, color: '#8A1C1C', near: '#A8442F' },
  { name: 'a gradient', ground: GRADIENT, color: '#FFD966', near: '#E8B93C' },
])('text on $name', ({ ground, color, near }) => {
  it('is compared with the current color', async () => {
    const image = await draw(ground + text([color]))
    // In turn: the text's own color in lower case, one slightly off, one far off, and a color
    // name, which isn't hex and so leaves nothing to compare.
    const verdicts = [color.toLowerCase(), near, '#2050FF', 'red'].map((current) =>
      analyzeRoi(image, BOX, current),
    )
    expect(verdicts).toMatchObject([
      { status: 'passed', reason: 'current-color-supported' },
      { status: 'uncertain', reason: 'small-color-difference' },
      { status: 'corrected', reason: 'different-spatial-text-color', color },
      { status: 'candidate', reason: 'spatial-text-color-candidate', color },
    ])
    expect(verdicts[0]!.score).toBeGreaterThan(0.8)
  })
})

const BLOB = '<ellipse cx="140" cy="40" rx="110" ry="22"/>'

it.each([
  ['multiple-foreground-colors', PAPER + text(['#C01818', '#1838C0']), BOX],
  ['current-color-may-be-antialiased', PAPER + text(['#000000'], 0.6), BOX],
  ['no-reliable-text-components', PAPER + BLOB, BOX],
  ['no-color-contrast', PAPER, BOX],
  ['transparent-source', text(['#000000']), BOX],
  ['missing-background-ring', PAPER + text(['#000000']), { x: 0, y: 0, ...SIZE }],
  ['unsupported-roi-size', PAPER, { x: 10, y: 10, width: 4, height: 40 }],
  ['unsupported-roi-size', PAPER, { x: 277, y: 10, width: 40, height: 40 }],
])('is uncertain with %s', async (reason, elements, box) => {
  // Of these cases only the one with 0.6 opacity gets as far as comparing black; the others end
  // earlier. The last box starts at 277 in an image 280 wide, so just 3 pixels of its width lie
  // inside.
  expect(analyzeRoi(await draw(elements), box, '#000000')).toMatchObject({
    status: 'uncertain',
    reason,
  })
})

it('takes the background of a box in a corner of the image from its two inner sides', async () => {
  const image = await draw(PAPER + text(['#000000']))
  expect(analyzeRoi(image, { x: 0, y: 0, width: 262, height: 66 }, '#000000').status).toBe('passed')
})
