/*
 * Checks the JSX exporter in both of its formats. A table of sample layers is exported twice and
 * compared with exact strings, so the order of props and classes and the indentation are pinned
 * too. A second test covers which nodes are left out. The last group compiles the exported JSX and
 * runs it, to show that awkward names and texts come back unchanged.
 */
import { transformWithOxc } from 'vite'
import { describe, expect, test } from 'vitest'
import { solidFill } from '../../document/records/paint'
import { type JsxFormat, sceneNodesToJsx } from './export-jsx'
import { corners, effect, graphOf, type Layer, paddings, stroke } from './testing/sample-layers'

const white = solidFill({ r: 1, g: 1, b: 1, a: 1 })
/**
 * Sample layers measure 100 by 100 unless told otherwise, which would add w and h to the output. A
 * size of 0 is omitted by both formats and keeps the expected strings to what a case is about.
 */
const noSize = { width: 0, height: 0 }
/**
 * A track of one "1fr" share; three of these columns become "1fr 1fr 1fr" in one format and
 * grid-cols-3 in the other.
 */
const fraction = { sizing: 'FR', value: 1 } as const

/**
 * Builds a fresh graph on each call, so the two exports of a case share no state.
 */
function toJsx(format: JsxFormat, ...layers: Layer[]): string {
  const { graph, ids } = graphOf(...layers)
  return sceneNodesToJsx(ids, graph, format)
}

/**
 * The formats differ on purpose in places. An opacity of 0.456 is rounded to 0.46 as a prop but
 * stays exact as a class, and likewise a rotation of -12.125 becomes -12.12 only as a prop.
 * Tailwind's spacing step is 4 pixels, so a width of 320 reads w-80 and a default side of 100
 * reads w-25. Two visible fills or strokes cannot be expressed by one prop, so the section with
 * two of each shows neither.
 */
const cases: { title: string; layer: Layer; engine: string; tailwind: string }[] = [
  {
    title: 'a card',
    layer: { name: 'Card', x: 40, width: 320, height: 200, fills: [white], cornerRadius: 8 },
    engine: '<Frame name="Card" x={40} w={320} h={200} bg="#FFFFFF" rounded={8} />',
    tailwind: '<div data-name="Card" className="w-80 h-50 bg-white rounded-lg" />',
  },
  {
    title: 'a name equal to the type, two fills, two strokes and corners without a radius',
    layer: {
      ...noSize,
      ...corners(4, 4, 4, 4),
      type: 'SECTION',
      name: 'SECTION',
      cornerRadius: 0,
      fills: [white, white],
      strokes: [stroke(1), stroke(2)],
    },
    engine: '<Section />',
    tailwind: '<section />',
  },
  {
    title: 'stroke, corners, opacity, rotation and blending',
    layer: {
      ...noSize,
      ...corners(12, 12, 0, 0),
      type: 'ROUNDED_RECTANGLE',
      strokes: [stroke(1, { visible: false }), stroke(12, { opacity: 0.5, dashPattern: [4, 2] })],
      cornerSmoothing: 0.6,
      opacity: 0.456,
      rotation: -12.125,
      blendMode: 'COLOR_BURN',
      clipsContent: true,
    },
    engine:
      '<Rectangle stroke="#0033FF80" strokeWidth={12} strokeDash={[4,2]} roundedTL={12} roundedTR={12} cornerSmoothing={0.6} opacity={0.46} rotate={-12.12} blendMode="color_burn" overflow="hidden" />',
    tailwind:
      '<div className="overflow-hidden opacity-[0.456] -rotate-[12.125deg] border-[12px] border-[#0033FF80] border-solid rounded-t-[12px] rounded-b-none" />',
  },
  {
    title: 'effects',
    layer: {
      ...noSize,
      effects: [
        effect('DROP_SHADOW', 4),
        effect('INNER_SHADOW', 6, { spread: 3 }),
        effect('DROP_SHADOW', 9, { visible: false }),
        effect('FOREGROUND_BLUR', 2),
        effect('BACKGROUND_BLUR', 8),
        effect('NOISE', 5),
      ],
    },
    engine: '<Frame shadow="-1 2 4 #00000040" shadow="-1 2 6 #00000040" blur={8} />',
    tailwind:
      '<div className="shadow-[inset_-1px_2px_6px_3px_rgba(0,0,0,0.25)] blur-[1px] backdrop-blur-[4px]" />',
  },
  {
    title: 'styled text',
    layer: {
      type: 'TEXT',
      text: 'שלום',
      fills: [white],
      textAutoResize: 'HEIGHT',
      fontSize: 32,
      fontFamily: 'Source Sans 3',
      fontWeight: 700,
      textAlignHorizontal: 'JUSTIFIED',
      lineHeight: 40,
      letterSpacing: -1,
      textDecoration: 'UNDERLINE',
      textCase: 'UPPER',
      textTruncation: 'ENDING',
      strokes: [stroke(1)],
      effects: [effect('DROP_SHADOW', 6, { spread: 3 }), effect('INNER_SHADOW', 6)],
    },
    engine:
      '<Text w={100} stroke="#0033FF" shadow="-1 2 6 #00000040" shadow="-1 2 6 #00000040" size={32} font="Source Sans 3" weight="bold" dir="rtl" textAlign="justified" lineHeight={40} letterSpacing={-1} textDecoration="underline" textCase="upper" truncate color="#FFFFFF">שלום</Text>',
    tailwind: `<p className="[direction:rtl] w-25 h-25 text-[32px] font-bold text-justify text-white text-shadow-[-1px_2px_6px_rgba(0,0,0,0.25)] font-['Source_Sans_3']">שלום</p>`,
  },
  {
    title: 'a star',
    layer: { ...noSize, type: 'STAR', pointCount: 6, starInnerRadius: 0.38 },
    engine: '<Star points={6} innerRadius={0.38} />',
    tailwind: '<div />',
  },
  {
    title: 'a column with a stretched text and a row',
    layer: {
      ...paddings(8, 16, 8, 16),
      layoutMode: 'VERTICAL',
      primaryAxisSizing: 'HUG',
      counterAxisSizing: 'FILL',
      itemSpacing: 8,
      primaryAxisAlign: 'SPACE_BETWEEN',
      counterAxisAlign: 'MAX',
      children: [
        {
          type: 'TEXT',
          text: 'a\nb',
          x: 5,
          layoutAlignSelf: 'STRETCH',
          layoutGrow: 2,
          maxLines: 2,
          textTruncation: 'ENDING',
        },
        {
          ...paddings(8, 0, 4, 0),
          layoutMode: 'HORIZONTAL',
          layoutDirection: 'RTL',
          layoutAlignSelf: 'STRETCH',
          layoutWrap: 'WRAP',
          counterAxisSpacing: 4,
        },
      ],
    },
    engine: `<Frame flex="col" w="fill" gap={8} justify="between" items="end" py={8} px={16}>
  <Text h={100} grow={2} w="fill" maxLines={2}>
    a
    b
  </Text>
  <Frame flex="row" dir="rtl" w={100} h={100} wrap rowGap={4} pt={8} pb={4} />
</Frame>`,
    tailwind: `<div className="flex py-2 px-4 flex-col justify-between items-end w-full">
  <p className="w-25 h-25 text-sm grow">
    a
    b
  </p>
  <div className="[direction:rtl] flex pt-2 px-0 pb-1 flex-wrap content-start gap-y-1 w-25 h-25" />
</div>`,
  },
  {
    title: 'nested grids',
    layer: {
      ...paddings(8, 8, 8, 8),
      layoutMode: 'GRID',
      gridTemplateColumns: [fraction, fraction, fraction],
      gridColumnGap: 8,
      gridRowGap: 8,
      children: [
        {
          layoutMode: 'GRID',
          gridTemplateRows: [
            { sizing: 'FIXED', value: 100 },
            fraction,
            { sizing: 'AUTO', value: 0 },
          ],
          gridPosition: { column: 2, columnSpan: 2, row: 0, rowSpan: 1 },
        },
      ],
    },
    engine: `<Frame grid columns="1fr 1fr 1fr" w={100} columnGap={8} rowGap={8} p={8}>
  <Frame grid rows="100px 1fr auto" w={100} h={100} colStart={2} colSpan={2} />
</Frame>`,
    tailwind: `<div className="grid grid-cols-3 p-2 gap-2 w-25">
  <div className="grid grid-rows-[100px_1fr_auto] col-start-2 col-span-2 w-25 h-25" />
</div>`,
  },
]

test.each(cases)('exports $title in both formats', ({ layer, engine, tailwind }) => {
  expect(toJsx('tessaline', layer)).toBe(engine)
  expect(toJsx('tailwind', layer)).toBe(tailwind)
})

// The hidden INSTANCE is a root and is exported, while its hidden child is not. BOOLEAN_OPERATION
// has no tag, so its frame child goes with it. The GROUP loses its only child and closes itself.
test('skips missing nodes, types without a tag and hidden children, but not a hidden root', () => {
  const { graph, ids } = graphOf(
    { ...noSize, type: 'INSTANCE', visible: false, children: [{ visible: false }] },
    { type: 'BOOLEAN_OPERATION', children: [{}] },
    { ...noSize, type: 'GROUP', children: [{ type: 'CONNECTOR' }] },
  )
  // The two dropped roots leave no extra blank lines, because empty results are filtered out
  // before joining. No format is passed, so this also covers the default one.
  expect(sceneNodesToJsx(['missing', ...ids], graph)).toBe('<Frame />\n\n<Group />')
})

// The layer name travels under a different prop in each format, hence the second column.
describe.each([
  ['tessaline', 'name'],
  ['tailwind', 'data-name'],
] as const)('compiled %s JSX', (format, nameProp) => {
  // Compiles and runs the JSX rather than comparing strings, so the entities are decoded by a real
  // JSX compiler.
  async function evaluate(jsx: string) {
    // The classic runtime turns an element into a plain call of `h`, with no import that the
    // evaluated code would have to resolve.
    const options = { jsx: { runtime: 'classic', pragma: 'h' } } as const
    const { code } = await transformWithOxc(`const element = ${jsx}`, 'export.jsx', options)
    // Stands in for createElement and keeps just what the assertions read.
    const h = (_tag: unknown, props: object, ...children: unknown[]) => ({ props, children })
    // Engine output refers to Text as a variable, so it has to be declared as a parameter or the
    // code would throw a ReferenceError. Its value stays undefined, which is fine because `h`
    // ignores the tag.
    return new Function('h', 'Text', `${code}; return element`)(h)
  }

  // The first string tries to end an attribute and add another, the second to close the element
  // and open an expression. The third mixes ready-made entities, a backslash, quotes and template
  // syntax, which must not be decoded or escaped twice.
  test.each(['" onClick={alert(1)} x="', '</p></Text>{1}<b>', `R&D &quot; &#65; \\ ' \${x}`])(
    'keeps the name and text %s',
    async (hostile) => {
      // The font family is included because it takes a path of its own: a font prop in one format,
      // part of className in the other.
      const jsx = toJsx(format, { type: 'TEXT', name: hostile, text: hostile, fontFamily: hostile })
      const { props, children } = await evaluate(jsx)
      expect(props[nameProp]).toBe(hostile)
      // The string must stay inside its attribute instead of becoming a prop of its own.
      expect(props).not.toHaveProperty('onClick')
      // A single child equal to the input shows that the text was neither split into elements nor
      // altered.
      expect(children).toEqual([hostile])
    },
  )
})
