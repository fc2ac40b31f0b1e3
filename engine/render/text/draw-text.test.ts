/*
 * Draws text nodes through `renderText` and `drawTextStroke` and judges the resulting pixels, read
 * as one byte per pixel in rows of the surface's width. Most checks compare two drawings that take
 * different paths, such as a shaped paragraph against the glyph outline, or find the bounds of the
 * ink. The resources are created once and the font manager is shared, so a font marked as loaded
 * stays so for later tests. Tests that add fonts therefore use family names of their own.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { opaqueBlack } from '../../document/records/color'
import { type FillPaint, type NodeStroke, solidFill } from '../../document/records/paint'
import type { NodeChanges, SceneNode } from '../../document/records/scene-node'
import { geometryPath } from '../../document/testing/graph-fixture'
import { fontManager } from '../../fonts/font-manager'
import { readChineseFont } from '../../fonts/testing/test-fonts'
import { deleteAfter } from '../library/deletion'
import { createPaint } from '../paint/paints'
import { drawTextStroke, renderText } from './draw-text'
import { buildTextPicture } from './measure-text'
import { textOutlinePath } from './outline/text-outline-path'
import {
  createTextResources,
  drawInk,
  fontsSettled,
  inkBounds,
  SURFACE_SIZE,
  textNode,
} from './testing/text-fixture'
import type { TextResources } from './text-resources'

/**
 * Only the type matters here. Being other than SOLID, it sends `renderText` to the outline or the
 * glyph mask, and since `inkOf` sets no shader, the result can be compared with plainly drawn
 * text.
 */
const GRADIENT: FillPaint = { ...solidFill(opaqueBlack), type: 'GRADIENT_LINEAR' }

let resources: TextResources
beforeAll(async () => {
  resources = await createTextResources()
})

/**
 * Without a fill the text is drawn as a paragraph. With `GRADIENT` it is drawn as an outline path
 * if it has no underline and no run fills, and otherwise as a mask.
 */
function inkOf(node: SceneNode, fill?: FillPaint) {
  return drawInk(resources, (canvas, paint) => renderText(resources, canvas, node, paint, fill))
}

function strokeInkOf(text: SceneNode, align: NodeStroke['align'], weight = 3) {
  const stroke = {
    color: opaqueBlack,
    weight,
    opacity: 1,
    visible: true,
    align,
    join: 'ROUND',
  } as const
  // The node has to carry the stroke too: `textClip` widens the clip by the node's strokes, so a
  // fixed box would otherwise cut the stroke off.
  const node = { ...text, strokes: [stroke] }
  return drawInk(resources, (canvas) =>
    deleteAfter(createPaint(resources.graphicsLibrary, 'Stroke'), (paint) =>
      drawTextStroke(resources, canvas, node, paint, stroke, opaqueBlack),
    ),
  )
}

/** The share of solid pixels of `a` that `b` leaves empty. */
function uncovered(a: Uint8Array, b: Uint8Array): number {
  // Values up to 200 are passed over as soft edges, and a pixel of `b` counts as empty only at
  // exactly 0, so differences in antialiasing do not add up to a miss.
  const solid = [...a.keys()].filter((index) => a[index]! > 200)
  // Keeps a blank or nearly blank drawing from passing, and the division below from being by zero.
  expect(solid.length).toBeGreaterThan(200)
  return solid.filter((index) => b[index] === 0).length / solid.length
}

test.each<[string, NodeChanges]>([
  ['AVAVAV To office', {}],
  ['中文 wraps 到下一行 and again', { textAlignHorizontal: 'CENTER', textAlignVertical: 'CENTER' }],
  ['مرحبا بالعالم abc', { textAlignVertical: 'BOTTOM', lineHeight: 90 }],
  ['emoji 😀\ttab\r\n\nstraße', { textCase: 'UPPER', letterSpacing: 3 }],
  ['a lost family', { fontFamily: 'Lost' }],
  [
    'plain bold 斜体',
    {
      styleRuns: [
        { start: 6, length: 4, style: { fontWeight: 800 } },
        { start: 11, length: 2, style: { italic: true, fontSize: 70 } },
      ],
    },
  ],
  ['underlined', { textDecoration: 'UNDERLINE' }],
  ['truncated after one line', { textTruncation: 'ENDING', maxLines: 1 }],
])('the outline of %j lies on its drawn glyphs', async (text, fields) => {
  // The underlined case is the one whose fill goes through the glyph mask, because its outline
  // lacks the underline.
  const node = textNode(text, fields)
  await fontsSettled(resources, node)
  const [drawn, outlined] = [inkOf(node), inkOf(node, GRADIENT)]
  expect(deleteAfter(textOutlinePath(resources, node)!, (path) => path.isEmpty())).toBe(false)
  // Both directions are needed: the first finds glyphs that the outline lacks, the second finds
  // outlines where no glyph was drawn. Up to 2% of the solid pixels may differ.
  expect(uncovered(drawn, outlined)).toBeLessThan(0.02)
  expect(uncovered(outlined, drawn)).toBeLessThan(0.02)
})

test('strokes keep to their side of the glyphs', () => {
  const node = textNode(' AVA中', { fontSize: 110, textAlignVertical: 'CENTER' })
  const fill = inkOf(node, GRADIENT)
  const { minX, minY, maxX, maxY } = inkBounds(fill)!
  // Each solid pixel of an inside stroke must have some fill under it, while an outside stroke may
  // have no solid pixel where the fill is fully opaque.
  expect(uncovered(strokeInkOf(node, 'INSIDE'), fill)).toBe(0)
  const outside = strokeInkOf(node, 'OUTSIDE')
  expect(outside.some((alpha, index) => alpha > 200 && fill[index] === 255)).toBe(false)
  const bounds = inkBounds(outside)!
  for (const margin of [
    minX - bounds.minX,
    minY - bounds.minY,
    bounds.maxX - maxX,
    bounds.maxY - maxY,
  ]) {
    // The stroke has a weight of 3 and lies wholly outside, so the ink grows by 3 on each side,
    // give or take one pixel of antialiasing.
    expect(Math.abs(margin - 3)).toBeLessThanOrEqual(1)
  }
})

test('aligns vertically, and clips a fixed box only', () => {
  const top = (fields: NodeChanges) =>
    inkBounds(inkOf(textNode('H', { lineHeight: 60, ...fields })))!.minY
  expect(top({ textAlignVertical: 'BOTTOM' }) - top({})).toBe(SURFACE_SIZE.height - 60)
  // A box of 30 is shorter than the line of 60. Aligning to the bottom would give an offset of 30
  // − 60 = −30, but the text stays at the top.
  expect(top({ textAlignVertical: 'BOTTOM', height: 30 })).toBe(top({}))
  expect(inkBounds(inkOf(textNode('H', { height: 20, textAutoResize: 'NONE' })))!.maxY).toBe(20)
  expect(inkBounds(inkOf(textNode('H', { height: 20 })))!.maxY).toBeGreaterThan(20)
})

test('the clip of a fixed box leaves room for the stroke', () => {
  const clipped = textNode('中', { width: 40, height: 40, textAutoResize: 'NONE' })
  const fillRight = inkBounds(inkOf(clipped))!.maxX
  // The clip is the box grown by the stroke's outset, so the full 20 remain visible beyond the
  // fill.
  expect(inkBounds(strokeInkOf(clipped, 'OUTSIDE', 20))!.maxX).toBe(fillRight + 20)
})

test.each(['LEFT', 'CENTER', 'RIGHT'] as const)(
  'letter spacing neither indents a line that fills its box nor moves one out of it, aligned %s',
  (textAlignHorizontal) => {
    const startOf = (fields: NodeChanges) =>
      inkBounds(inkOf(textNode('中中', { textAlignHorizontal, ...fields })))!.minX
    const withOwnSpacing = (letterSpacing: number) => [
      { start: 0, length: 1, style: { letterSpacing } },
    ]
    // The two glyphs fill a box of 80. Spacing of 20 after both makes 120, and after just one of
    // them 100, so each first line fills its box exactly, trailing space included.
    const starts = [
      { letterSpacing: 20, width: 120 },
      { letterSpacing: 20, width: 100, styleRuns: withOwnSpacing(0) },
      { width: 100, styleRuns: withOwnSpacing(20) },
      { text: '中中\n中中', width: 100, styleRuns: withOwnSpacing(20) },
    ].map(startOf)
    // The sets are equal only if all four texts start where the unspaced one starts in its box of
    // 80.
    expect(new Set(starts)).toEqual(new Set([startOf({ width: 80 })]))
  },
)

test('text that outgrows its auto-width box does so away from its aligned side', () => {
  const box = { width: 100, textAutoResize: 'WIDTH_AND_HEIGHT' } as const
  const centerOf = (text: string, textAlignHorizontal: 'CENTER' | 'RIGHT') => {
    const node = textNode(text, { ...box, textAlignHorizontal })
    const ink = drawInk(resources, (canvas, paint) => {
      // Moves the box to the right so that ink overflowing its left side still lands on the
      // surface.
      canvas.translate(150, 0)
      renderText(resources, canvas, node, paint)
    })
    const { minX, maxX } = inkBounds(ink)!
    return { center: (minX + maxX) / 2, right: maxX }
  }
  // A precision of −0.5 allows a difference of about 1.6 pixels, half of 10 to the power 0.5.
  expect(centerOf('HHHHHHH', 'CENTER').center).toBeCloseTo(centerOf('H', 'CENTER').center, -0.5)
  expect(centerOf('HHHHHHH', 'RIGHT').right).toBe(centerOf('H', 'RIGHT').right)
})

test('an underline has the color of its word', () => {
  const style = { fills: [{ ...solidFill(opaqueBlack), opacity: 0.4 }] }
  const styleRuns = [{ start: 0, length: 2, style }]
  const ink = inkOf(textNode('nn', { styleRuns, textDecoration: 'UNDERLINE' }))
  // An opacity of 0.4 gives 0.4 × 255 = 102. An opaque underline, or one blended over the letters
  // a second time, would raise the maximum.
  expect(ink.reduce((a, b) => Math.max(a, b))).toBe(102)
})

test('a changed node, a changed color and a late font are never drawn from the cache', async () => {
  const node = textNode('iii', { fontFamily: 'Late' })
  // The font is still pending, so neither the fill nor the stroke may draw a substitute.
  expect(inkBounds(inkOf(node))).toBeNull()
  expect(inkBounds(strokeInkOf(node, 'CENTER'))).toBeNull()
  await fontsSettled(resources, node)
  const before = inkOf(node)
  const translucent = drawInk(resources, (canvas, paint) => {
    // The same node has just been drawn opaque, so a paragraph cached without regard to color
    // would give 255 instead of 102.
    paint.setAlphaf(0.4)
    renderText(resources, canvas, node, paint)
  })
  expect(translucent.reduce((a, b) => Math.max(a, b))).toBe(102)

  fontManager.markLoaded('Late', 'Regular', await readChineseFont())
  const late = inkBounds(inkOf(node))!
  expect(late).not.toEqual(inkBounds(before))
  // The node is changed in place. A cache that went by the object's identity alone would still
  // draw the three letters.
  node.text = 'iiiiii'
  expect(inkBounds(inkOf(node))!.maxX).toBeGreaterThan(late.maxX)
})

test('a gradient shows through the glyphs of a face whose outlines cannot be read', async () => {
  // In a font's table directory the table's offset stands 8 bytes after the start of its tag, so
  // the write below lands on the first four bytes of the table itself.
  const bytes = Buffer.from(await fontManager.fetchBundledFont('/Inter-Bold.ttf'))
  // The graphics library does without this table; the outline parser rejects its version.
  bytes.writeUInt32BE(0x70000, bytes.readUInt32BE(bytes.indexOf('GPOS') + 8))
  fontManager.markLoaded('Unreadable', 'Regular', bytes)
  const node = textNode('Masked', { fontFamily: 'Unreadable', textAlignVertical: 'BOTTOM' })
  expect(textOutlinePath(resources, node)).toBeNull()
  // With no outline to draw, the fill is masked by the drawn paragraph, which must cover the same
  // area as the plain text.
  expect(inkBounds(inkOf(node, GRADIENT))).toEqual(inkBounds(inkOf(node)))
})

describe('when the family is lost', () => {
  async function lostText(fields: NodeChanges) {
    // Settling a probe node first exhausts the search for the family, so the returned node can be
    // drawn at once.
    await fontsSettled(resources, textNode('x', { fontFamily: 'Lost' }))
    return textNode('abc', { fontFamily: 'Lost', ...fields })
  }

  test('a stored picture is drawn until the fonts change', async () => {
    const original = textNode('A stored picture')
    // The picture shows other words than the node's own "abc", so the bounds tell which of the two
    // was drawn.
    const node = await lostText({ textPicture: buildTextPicture(resources, original) })
    expect(inkBounds(inkOf(node))).toEqual(inkBounds(inkOf(original)))
    fontManager.setLocalFontsEnabled(true)
    resources.syncFontGeneration()
    expect(inkBounds(inkOf(node))).toEqual(inkBounds(inkOf(textNode('abc'))))
  })

  /** Three squares of 20 × 20 on the baseline 30, underlined. */
  function importedText(fields: NodeChanges) {
    const commandsBlob = geometryPath(
      ['moveTo', 0, 0],
      ['lineTo', 1, 0],
      ['lineTo', 1, 1],
      ['lineTo', 0, 1],
    ).commandsBlob
    // The unit squares are scaled by the font size to x from 0 to 20, 30 to 50 and 60 to 80, which
    // leaves gaps for the tests to probe.
    return lostText({
      width: 90,
      textDecoration: 'UNDERLINE',
      textDecorationThickness: 2,
      figmaDerivedTextGlyphs: [0, 30, 60].map((x) => ({ commandsBlob, x, y: 29.8, fontSize: 20 })),
      ...fields,
    })
  }

  test('a gradient spans the imported glyphs and their underline', async () => {
    const node = await importedText({})
    const { Shader, TileMode, TRANSPARENT, BLACK } = resources.graphicsLibrary
    const ink = drawInk(resources, (canvas, paint) => {
      const fade = Shader.MakeLinearGradient(
        [0, 0],
        [255, 0],
        [TRANSPARENT, BLACK],
        null,
        TileMode.Clamp,
      )
      // The paint holds its own reference to the shader, so this handle can be deleted before the
      // drawing.
      deleteAfter(fade, () => paint.setShader(fade))
      renderText(resources, canvas, node, paint, GRADIENT)
    })
    for (const y of [20, 33]) {
      // The gradient runs from clear to black over 255 pixels, so alpha roughly equals x: 10, 40
      // and 70 round to 1, 4 and 7. Row 20 crosses the glyphs and row 33 the underline.
      const alphas = [10, 40, 70].map((x) => ink[y * SURFACE_SIZE.width + x]!)
      expect(alphas.map((alpha) => Math.round(alpha / 10))).toEqual([1, 4, 7])
    }
  })

  test.each(['DOTTED', 'WAVY'] as const)(
    'a huge %s underline takes bounded work',
    async (textDecorationStyle) => {
      const node = await importedText({ width: 2e6, textDecorationStyle })
      drawInk(resources, (canvas, paint) => {
        let points = 0
        // The mocks draw nothing and add up the work instead: one for a rectangle, and the number
        // of points for a path.
        vi.spyOn(canvas, 'drawRect4f').mockImplementation(() => void points++)
        vi.spyOn(canvas, 'drawPath').mockImplementation((path) => {
          points += path.countPoints()
        })
        renderText(resources, canvas, node, paint)
        // The lower bound shows that the line was drawn at all; the upper one, that the work does
        // not grow with the width of two million.
        expect(points).toBeGreaterThan(1000)
        expect(points).toBeLessThan(20_000)
      })
    },
  )

  test('imported glyphs are drawn, underlined except where a run says otherwise', async () => {
    const node = await importedText({
      styleRuns: [{ start: 1, length: 1, style: { textDecoration: 'NONE' } }],
    })
    const ink = inkOf(node)
    const row = (y: number) => [10, 25, 40, 70].map((x) => ink[y * SURFACE_SIZE.width + x])
    expect(inkBounds(ink)).toMatchObject({ minY: 10, maxX: 89 })
    // At x = 25 lies the gap between two glyphs, empty in row 20 but underlined in row 33. At x =
    // 40 lies the second glyph, whose run turns the underline off.
    expect(row(20)).toEqual([255, 0, 255, 255])
    expect(row(33)).toEqual([255, 255, 0, 255])
  })
})
