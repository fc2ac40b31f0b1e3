/*
 * Tests for copying scene nodes to clipboard HTML and pasting them back. Nearly all go through one
 * helper, which writes the HTML, decodes it a second time with an independent decoder, and pastes
 * what the reader returns into a graph, by default a new one. The tests then compare the pasted
 * nodes with the originals, or look at the written changes. They cover plain node trees first,
 * then instances with overrides, then nodes imported from a .fig document, whose stored values
 * must give way to later edits, and finally input that has to be refused.
 */
import { inflateSync } from 'fflate'
import { compileSchema, decodeBinarySchema } from 'kiwi-schema'
import { beforeAll, describe, expect, test } from 'vitest'
import { absoluteTransform } from '../../../document/geometry/node-transform'
import { recordOwnEdits, recordRemoval } from '../../../document/graph/own-edits'
import { SceneGraph } from '../../../document/graph/scene-graph'
import { descendantsOf, subtreeNodes } from '../../../document/graph/traversal'
import { overrideKeyOf } from '../../../document/records/component-fields'
import { type NodeStroke, solidFill } from '../../../document/records/paint'
import { keysOf, pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode, SceneNodeType } from '../../../document/records/scene-node'
import { geometryPath, graphFixture, RED, redFills } from '../../../document/testing/graph-fixture'
import { seededRandom } from '../../../document/testing/seeded-random'
import { loadTestFonts } from '../../../fonts/testing/test-fonts'
import { readFigKiwiContainer } from '../../kiwi/container'
import { initFigCodec } from '../../kiwi/fig-codec'
import { type GUID, guidToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { importFigDocument } from '../file/import-document'
import {
  at,
  type ChangeTree,
  change,
  documentChanges,
  findNode,
  guid,
  guidPath,
  instance,
  solid,
} from '../testing/fig-fixture'
import { readFigmaClipboardHtml } from './clipboard-html'
import { nodeChangesToScene } from './paste-changes'
import { writeFigmaClipboardHtml } from './write-clipboard'

// Copying encodes with the codec, and the glyph test needs real fonts, so both must be loaded
// before the first test.
beforeAll(async () => {
  await Promise.all([initFigCodec(), loadTestFonts()])
})

/** What the kiwi library's own compiler reads from our clipboard HTML. */
function decodeIndependently(html: string): NodeChange[] {
  // The greedy match is enough because the pattern runs on HTML that we wrote ourselves, with one
  // buffer on one line.
  const container = Buffer.from(/\(figma\)(.*)\(\/figma\)/.exec(html)![1]!, 'base64')
  // Both chunks are inflated with fflate and compiled by kiwi-schema, so only the splitting of the
  // container is shared with the code under test.
  const [schema, data] = readFigKiwiContainer(container)!.map((chunk) => inflateSync(chunk))
  return compileSchema(decodeBinarySchema(schema!)).decodeMessage(data).nodeChanges
}

/**
 * Returns the target graph, the independently decoded changes and the pasted top-level nodes. The
 * default target is created anew for each call; a test passes its own graph to paste into the
 * document it copied from.
 */
async function copyAndPaste(graph: SceneGraph, nodes: SceneNode[], target = new SceneGraph()) {
  const html = await writeFigmaClipboardHtml(nodes, graph)
  const changes = decodeIndependently(html)
  // GUIDs are objects, which a Set would compare by identity, so they are turned into strings
  // first. Equal sizes prove that no two written changes share a GUID.
  expect(new Set(changes.map(({ guid }) => guidToString(guid!))).size).toBe(changes.length)
  const content = (await readFigmaClipboardHtml(html))!
  const pageId = target.getPages()[0]!.id
  const ids = nodeChangesToScene(content.nodes, target, pageId, 0, 0, content.blobs)
  return { target, changes, pasted: ids.map((id) => target.getNode(id)!) }
}

function textsIn(graph: SceneGraph, root: SceneNode): SceneNode[] {
  return subtreeNodes(graph, [root.id]).filter(({ type }) => type === 'TEXT')
}

/**
 * A minimal network: its one segment runs from vertex 0 to vertex 1. The two tangents differ, as
 * do x and y of the first, so swapped ends or axes would show.
 */
const NETWORK = {
  vertices: [
    { x: 0, y: 0, handleMirroring: 'ANGLE' as const },
    { x: 8, y: 4, handleMirroring: 'NONE' as const },
  ],
  segments: [{ start: 0, end: 1, tangentStart: { x: 1, y: 2 }, tangentEnd: { x: 0, y: 0 } }],
  regions: [{ windingRule: 'EVENODD' as const, loops: [[0]] }],
}

/** Sample nodes whose numbers are all exact as 32-bit floats. */
const KINDS: [SceneNodeType, NodeChanges][] = [
  ['FRAME', { clipsContent: true, layoutMode: 'VERTICAL', itemSpacing: 4, paddingRight: 3 }],
  ['FRAME', { minWidth: 5, maxHeight: 90, layoutDirection: 'RTL', locked: true }],
  ['GROUP', { opacity: 0.5, blendMode: 'MULTIPLY' }],
  ['COMPONENT_SET', { exportSettings: [{ scale: 2, format: 'webp' }] }],
  ['BOOLEAN_OPERATION', { booleanOperation: 'EXCLUDE' }],
  ['STAR', { pointCount: 9, starInnerRadius: 0.25, isMask: true, maskType: 'VECTOR' }],
  ['POLYGON', { pointCount: 6, visible: false, horizontalConstraint: 'SCALE' }],
  ['RECTANGLE', { independentCorners: true, topLeftRadius: 3, dashPattern: [1, 2] }],
  [
    'ELLIPSE',
    { fills: [{ ...redFills()[0]!, type: 'IMAGE', imageHash: '0aff', imageScaleMode: 'CROP' }] },
  ],
  [
    'VECTOR',
    {
      vectorNetwork: NETWORK,
      fillGeometry: [
        { ...geometryPath(['moveTo', 1, 2]), windingRule: 'EVENODD', fills: redFills() },
      ],
    },
  ],
  [
    'TEXT',
    {
      text: 'Ab 😀\nc',
      fontWeight: 600,
      lineHeight: 20,
      textDirection: 'RTL',
      textDecoration: 'UNDERLINE',
      fontVariations: [{ axis: 'wght', value: 650 }],
      styleRuns: [{ start: 1, length: 2, style: { fontSize: 30, fills: redFills() } }],
    },
  ],
]

// Builds a random tree of 60 nodes, copies it whole and compares structure, fields and position
// one after the other. The seed fixes each random choice, so a failing case can be repeated.
test.each([1, 2, 3, 4])('random trees round-trip (seed %i)', async (seed) => {
  const random = seededRandom(seed)
  const { graph, page } = graphFixture()
  // Starts with the page and gains every container that is created. A parent is thus drawn from
  // nodes that already exist, which gives nesting of varying depth without cycles.
  const parents = [page]
  const fieldsById = new Map<string, NodeChanges>()
  for (let index = 0; index < 60; index++) {
    const [type, kindFields] = random.pick(KINDS)
    // The table of kinds is shared by all seeds. Cloning keeps a node that changes its nested
    // lists from altering later picks.
    const fields = { name: `n${index}`, width: random.int(1, 99), ...structuredClone(kindFields) }
    const node = graph.createNode(type, random.pick(parents).id, {
      ...fields,
      x: random.int(-99, 99),
      rotation: random.pick([0, 30, -120]),
      flipX: random.chance(0.3),
      flipY: random.chance(0.3),
    })
    // Position, rotation and flips are left out on purpose. Different combinations can give the
    // same matrix, for example both flips and a turn of 180 degrees, so they are compared as
    // absolute transforms below.
    fieldsById.set(node.id, { type, ...fields })
    if (graph.isContainer(node.id)) parents.push(node)
  }
  const { target } = await copyAndPaste(graph, graph.getChildren(page.id))
  // Names with their depth, in tree order, capture both nesting and sibling order. The names n0 to
  // n59 are unique, so they also link each copy to its source.
  const describeTree = (g: SceneGraph) =>
    g.flattenTree().map(({ node, depth }) => [node.name, depth])
  expect(describeTree(target)).toEqual(describeTree(graph))
  for (const [id, fields] of fieldsById) {
    const copy = findNode(target, fields.name!)
    expect(copy).toMatchObject(fields)
    // Values such as the cosine of 30 degrees aren't exact in 32 bits, so a difference below 0.005
    // is accepted.
    expect(absoluteTransform(copy, target)).toEqual(
      absoluteTransform(graph.getNode(id)!, graph).map((value) => expect.closeTo(value, 2)),
    )
  }
})

/**
 * Cap, join and dashes all differ from those of the `plain` stroke further down, so a copy that
 * fell back to defaults would be noticed.
 */
function stroke(weight: number): NodeStroke {
  const line = { cap: 'ROUND', join: 'BEVEL', align: 'CENTER' } as const
  return { color: RED, opacity: 1, visible: true, weight, dashPattern: [4, 2], ...line }
}

test("a stroke's own cap, join and dashes survive a copy", async () => {
  const { graph, add } = graphFixture()
  const strokes = [stroke(2)]
  const { pasted } = await copyAndPaste(graph, [add('VECTOR', { strokes })])
  expect(pasted[0]!.strokes).toEqual(strokes)
})

test('a text is written with its glyphs, an automatic line height and only known feature tags', async () => {
  const { graph, add } = graphFixture()
  // Both features are switched off, but only SS01 may appear in the written list of disabled tags.
  const fontFeatures = ['TNUM', 'SS01'].map((tag) => ({ tag, enabled: false }))
  const text = add('TEXT', { text: 'ab ab', fontFamily: 'Inter', lineHeight: 0, fontFeatures })
  // The text is the only node copied, and its change comes last, after those of its ancestors.
  const written = (await copyAndPaste(graph, [text])).changes.at(-1)!
  expect(written).toMatchObject({
    lineHeight: { value: 100, units: 'PERCENT' },
    toggledOffOTFeatures: ['SS01'],
  })
  const { glyphs, fontMetaData } = written.derivedTextData!
  // One entry for each character of "ab ab". The space has no outline and therefore no blob, and
  // the second "a" and "b" reuse blobs 0 and 1 instead of adding copies.
  expect(glyphs!.map(({ commandsBlob }) => commandsBlob)).toEqual([0, 1, undefined, 0, 1])
  expect(fontMetaData![0]!.fontDigest).toHaveLength(20)
})

test('texts keep their sizing modes, also in an auto layout frame', async () => {
  const { graph, add } = graphFixture()
  const modes = ['NONE', 'HEIGHT', 'WIDTH_AND_HEIGHT', 'TRUNCATE'] as const
  const column = add('FRAME', { layoutMode: 'VERTICAL' })
  // Creates eight texts: one for each of the four modes directly on the page, then the same four
  // inside the column.
  for (const parent of [undefined, column])
    for (const textAutoResize of modes) add('TEXT', { text: 'a b', textAutoResize }, parent)
  const texts = textsIn(graph, graph.getPages()[0]!)
  // The column was added to the page first, so its texts lead the list and the last four are those
  // directly on the page. The column brings its own four along, which makes eight in the copy.
  const { target, changes } = await copyAndPaste(graph, [column, ...texts.slice(-4)])
  const modesIn = (copy: SceneGraph) =>
    textsIn(copy, copy.getPages()[0]!).map(({ textAutoResize }) => textAutoResize)
  expect(modesIn(target)).toEqual([...modes, ...modes])

  // Another application shows the texts with a fixed size, which its user may change.
  const resized = changes.map((change) => ({ ...change, size: { x: 90, y: 50 } }))
  // Every size in the changes is now 90 by 50, so the automatic modes no longer describe the
  // texts. The set shrinks to one value only if all eight fall back to NONE.
  const other = new SceneGraph()
  nodeChangesToScene(resized, other, other.getPages()[0]!.id)
  expect(new Set(modesIn(other))).toEqual(new Set(['NONE']))
})

// The first grid uses `count` and `alignment`, the second already has `numSections`. For ROWS the
// written axis is Y although the record says X: the pattern decides.
test.each([
  [
    { pattern: 'COLUMNS', count: 12, alignment: 'STRETCH' },
    { axis: 'X', numSections: 12, type: 'STRETCH' },
  ],
  [
    { pattern: 'ROWS', axis: 'X', numSections: 3 },
    { axis: 'Y', numSections: 3 },
  ],
])('the layout grid %o is written as stripes', async (grid, written) => {
  const { graph, add } = graphFixture()
  const { pasted } = await copyAndPaste(graph, [add('FRAME', { layoutGrids: [grid] })])
  // The comparison is exact, so `count` and `alignment` must not remain beside the fields that
  // replace them.
  expect(pasted[0]!.layoutGrids).toEqual([{ pattern: 'STRIPES', ...written }])
})

describe('instances', () => {
  // A component with one red text and an instance of it on the page. `label` is the component's
  // own layer, `copiedLabel` its counterpart in the instance.
  function componentFixture() {
    const { graph, page, add } = graphFixture()
    const component = add('COMPONENT')
    const label = graph.createNode('TEXT', component.id, { text: 'Label', fills: redFills() })
    const instance = graph.createInstance(component.id, page.id)!
    return { graph, label, instance, copiedLabel: graph.getChildren(instance.id)[0]! }
  }

  test('a pasted instance is filled from its component, which is not itself pasted', async () => {
    const { graph, label, instance, copiedLabel } = componentFixture()
    // The edit is given as an override on the instance, under a key made from the copied label's
    // id and the field name.
    graph.updateNode(instance.id, {
      overrides: { [overrideKeyOf(copiedLabel.id, 'text')]: 'Mine' },
    })
    // The selected label also lies inside the component that is copied with the instance.
    const { target } = await copyAndPaste(graph, [instance, label])
    // No COMPONENT may appear in the list. The label is pasted once inside the instance, with the
    // override, and once on its own with the original text.
    expect(target.flattenTree().map(({ node }) => [node.type, node.text])).toEqual([
      ['CANVAS', ''],
      ['INSTANCE', ''],
      ['TEXT', 'Mine'],
      ['TEXT', 'Label'],
    ])
  })

  test('text edited inside one of two nested instances pastes as edited', async () => {
    const { graph, page, add } = graphFixture()
    let component = add('COMPONENT')
    graph.createNode('TEXT', component.id, { text: 'Label' })
    // Each round wraps two instances of the previous component in a frame. After two rounds the
    // outermost component shows 2 × 2 = 4 texts.
    for (let level = 0; level < 2; level++) {
      const inner = component
      component = add('COMPONENT')
      const frame = graph.createNode('FRAME', component.id)
      // The first instance lies to the right of the second, so child order and order by position
      // disagree.
      for (const x of [50, 0]) graph.createInstance(inner.id, frame.id, { x })
    }
    const outer = graph.createInstance(component.id, page.id)!
    // Index 2 is the first text in the second of the two larger instances. The expected list below
    // has "Mine" in that place only.
    const edited = textsIn(graph, outer)[2]!
    graph.updateNode(outer.id, { overrides: { [overrideKeyOf(edited.id, 'text')]: 'Mine' } })

    const { target, pasted, changes } = await copyAndPaste(graph, [outer])
    const texts = textsIn(target, pasted[0]!).map(({ text }) => text)
    expect(texts).toEqual(['Label', 'Label', 'Mine', 'Label'])
    const path = changes[2]!.symbolData!.symbolOverrides![0]!.guidPath!.guids!
    const typeOf = (id: GUID) => changes.find((change) => valuesEqual(change.guid, id))?.type
    // The path names the two nested instances and then the text. The frames between them are left
    // out, and so is the outer instance that holds the override.
    expect(path.map(typeOf)).toEqual(['INSTANCE', 'INSTANCE', 'TEXT'])
  })

  // Applies random edits, text changes and icon swaps throughout an instance with several levels,
  // then compares each layer of the copy with the original.
  test.each([1, 2, 3])('edits inside an instance survive a copy (seed %i)', async (seed) => {
    const random = seededRandom(seed)
    const { graph, page, add } = graphFixture()
    const icons = [add('COMPONENT', { name: 'on' }), add('COMPONENT', { name: 'off' })]
    for (const icon of icons) add('STAR', { name: icon.name }, icon)
    const button = add('COMPONENT', { strokes: [stroke(3)] })
    add(
      'TEXT',
      { text: 'Label', styleRuns: [{ start: 0, length: 2, style: { fontSize: 30 } }] },
      button,
    )
    // Builds up the nesting: a card holds a row with two buttons, and each button holds a text and
    // an icon instance. The second icon is there only to be swapped in.
    graph.createInstance(icons[0]!.id, button.id)
    const card = add('COMPONENT', { layoutMode: 'HORIZONTAL' })
    const row = add('FRAME', { fills: redFills() }, card)
    for (const x of [0, 50]) graph.createInstance(button.id, row.id, { x })
    const instance = graph.createInstance(card.id, page.id)!

    const edits: NodeChanges[] = [
      { fills: redFills() },
      { fills: [] },
      { strokes: [stroke(2)] },
      { opacity: 0.5, visible: false, locked: true, name: 'mine' },
      { x: 7, width: 30 },
      { cornerRadius: 4, layoutGrow: 1 },
    ]
    // Taken before the first edit, so that layers created by a swap don't change what the loop
    // visits.
    const content = graph.flattenTree(instance.id).map(({ node }) => node)
    for (const node of content) {
      if (random.chance(0.6)) graph.updateNode(node.id, random.pick(edits))
      // The button's text has a styled run over its first two characters. Clearing the runs
      // together with the new text also tests that an emptied list survives.
      if (node.type === 'TEXT' && random.chance(0.5))
        graph.updateNode(node.id, { text: 'Mine', styleRuns: [] })
      if (node.name === 'on' && random.chance(0.5))
        graph.swapInstanceComponent(node.id, icons[1]!.id)
    }
    const { target, pasted } = await copyAndPaste(graph, [instance])
    // The fields to compare are derived from the edits, so a new entry in `edits` is checked
    // without further changes here.
    const fields = ['type', 'text', 'styleRuns', ...edits.flatMap((edit) => keysOf(edit))] as const
    // Lists the chosen fields for every layer in tree order. Ids are left out, and a missing or
    // extra layer changes the length, which also fails the match.
    const lookOf = (g: SceneGraph, { id }: SceneNode) =>
      g.flattenTree(id).map(({ node }) => pickKeys(node, fields))
    expect(lookOf(target, pasted[0]!)).toMatchObject(lookOf(graph, instance))
  })

  // Has the same keys as `styled`, each with another value, so the two can swap roles as original
  // and edit.
  const plain: NodeChanges = {
    strokes: [{ ...stroke(2), cap: 'NONE', join: 'MITER', dashPattern: [] }],
    ...{ independentCorners: false, topLeftRadius: 0, cornerSmoothing: 0, blendMode: 'NORMAL' },
    ...{ lineHeight: null, textCase: 'ORIGINAL', textAlignVertical: 'TOP', leadingTrim: 'NONE' },
  }
  const styled: NodeChanges = {
    strokes: [stroke(2)],
    ...{ independentCorners: true, topLeftRadius: 9, cornerSmoothing: 0.5, blendMode: 'MULTIPLY' },
    ...{
      lineHeight: 30,
      textCase: 'UPPER',
      textAlignVertical: 'BOTTOM',
      leadingTrim: 'CAP_HEIGHT',
    },
  }
  // The second case is the harder one. A value that was reset to its default still has to be
  // written, or the component's styled value would show through in the copy.
  test.each([
    ['styled', plain, styled],
    ['reset to the defaults', styled, plain],
  ])('a layer that is %s in an instance survives a copy', async (_, original, edits) => {
    const { graph, page, add } = graphFixture()
    const component = add('COMPONENT')
    add('TEXT', { text: 'a', ...original }, component)
    const instance = graph.createInstance(component.id, page.id)!
    graph.updateNode(instance.childIds[0]!, edits)
    const { target, pasted } = await copyAndPaste(graph, [instance])
    expect(target.getChildren(pasted[0]!.id)).toMatchObject([edits])
  })

  // Covers an instance copied out of the instance around it, and then the outer instance with a
  // layer that its component doesn't have.
  test('a nested instance, and one with an added layer, are copied as they show', async () => {
    const { graph, page, add } = graphFixture()
    const button = add('COMPONENT')
    for (const text of ['Button', 'hint']) add('TEXT', { text }, button)
    const card = add('COMPONENT')
    const [label] = graph.getChildren(graph.createInstance(button.id, card.id)!.id)
    // This edit belongs to the card component, before `outer` is created from it. The nested
    // button should therefore read "Buy" even when it is copied alone.
    graph.updateNode(label!.id, { text: 'Buy' })
    const outer = graph.createInstance(card.id, page.id)!
    const [nested] = graph.getChildren(outer.id)
    const [, hint] = graph.getChildren(nested!.id)
    graph.deleteNode(hint!.id)
    // The removal is recorded on the outer instance, although the layer was a child of the nested
    // one. `hint` still refers to the deleted node, so it can be passed on here.
    recordRemoval(graph, outer, hint!)

    const alone = await copyAndPaste(graph, [nested!])
    // The button component still contains the hint, so the copy keeps the layer and hides it
    // instead of leaving it out.
    expect(textsIn(alone.target, alone.pasted[0]!)).toMatchObject([
      { text: 'Buy', visible: true },
      { text: 'hint', visible: false },
    ])

    add('STAR', { name: 'badge' }, outer)
    const withBadge = await copyAndPaste(graph, [outer])
    // With the extra layer the outer instance is pasted as a frame. The button inside it remains
    // an instance and keeps both its text and its hidden hint.
    expect(withBadge.pasted).toMatchObject([{ type: 'FRAME' }])
    expect(withBadge.target.getChildren(withBadge.pasted[0]!.id)).toMatchObject([
      { type: 'INSTANCE' },
      { name: 'badge' },
    ])
    expect(textsIn(withBadge.target, withBadge.pasted[0]!)).toMatchObject([
      { text: 'Buy', visible: true },
      { text: 'hint', visible: false },
    ])
  })

  test('layers that are rearranged in an instance keep their order in a copy', async () => {
    const { graph, page, add } = graphFixture()
    const component = add('COMPONENT')
    for (const name of ['a', 'b', 'c']) add('STAR', { name }, component)
    const instance = graph.createInstance(component.id, page.id)!
    // Moves "c" from index 2 to the front, which turns a, b, c into c, a, b.
    graph.reorderChild(instance.childIds[2]!, instance.id, 0)
    const { target, pasted } = await copyAndPaste(graph, [instance])
    const names = target.getChildren(pasted[0]!.id).map(({ name }) => name)
    expect(names).toEqual(['c', 'a', 'b'])
  })

  test('a copy hides what was deleted from a nested instance since its last swap', async () => {
    const { graph, page, add } = graphFixture()
    const [button, other, card] = [add('COMPONENT'), add('COMPONENT'), add('COMPONENT')]
    for (const component of [button, other])
      for (const text of ['label', 'hint']) add('TEXT', { text }, component)
    graph.createInstance(button.id, card.id)
    const outer = graph.createInstance(card.id, page.id)!
    const [nested] = graph.getChildren(outer.id)
    // Looks up the children at each call, because a swap replaces the content of the nested
    // instance.
    const deleteLayer = (owner: SceneNode, index: number) => {
      const layer = graph.getChildren(nested!.id)[index]!
      graph.deleteNode(layer.id)
      recordRemoval(graph, owner, layer)
    }
    deleteLayer(outer, 0)
    // Swaps to the other component and back again, which fills the instance anew. The label that
    // was deleted before is present again.
    for (const { id } of [other, button]) graph.swapInstanceComponent(nested!.id, id)
    // Index 1 is the hint once more, as both layers are back. This removal is recorded on the
    // nested instance, not on the outer one.
    deleteLayer(nested!, 1)
    const { target, pasted } = await copyAndPaste(graph, [outer])
    // Only the removal after the last swap counts: the label shows and the hint is hidden.
    expect(textsIn(target, pasted[0]!)).toMatchObject([
      { text: 'label', visible: true },
      { text: 'hint', visible: false },
    ])
  })

  test('a swapped icon keeps its color in a copy, whatever the component stores', async () => {
    const { graph, page, add } = graphFixture()
    const [icon, other, button] = [add('COMPONENT'), add('COMPONENT'), add('COMPONENT')]
    for (const component of [icon, other]) add('STAR', { name: 'shape' }, component)
    const colored = graph.createInstance(icon.id, button.id)!
    // Inside the button component the icon is red, and that edit is recorded as the icon's own.
    graph.updateNode(colored.childIds[0]!, { fills: redFills() })
    recordOwnEdits(graph, colored)
    const outer = graph.createInstance(button.id, page.id)!
    const swapped = graph.getNode(outer.childIds[0]!)!
    graph.swapInstanceComponent(swapped.id, other.id)
    // The first fills equal those that the button stores for its icon, the second differ from
    // them. Both must arrive, so equality with the stored value is no reason to leave the edit
    // out.
    for (const fills of [redFills(), []]) {
      graph.updateNode(swapped.childIds[0]!, { fills })
      const { target, pasted } = await copyAndPaste(graph, [outer])
      const shapes = descendantsOf(target, pasted[0]!.id).filter(({ name }) => name === 'shape')
      expect(shapes).toMatchObject([{ fills }])
    }
  })

  test("an instance's content keeps the colors of its variable mode", async () => {
    const { graph, page, add } = graphFixture()
    const component = add('COMPONENT')
    const star = add('STAR', { fills: redFills() }, component)
    const collection = graph.createCollection('Theme')
    const dark = { r: 0, g: 0, b: 0, a: 1 }
    const variable = graph.createVariable('ink', 'COLOR', collection.id, RED)
    graph.addMode(collection.id, 'dark', 'Dark')
    // The key is the mode id passed to `addMode`. RED remains the value in the collection's first
    // mode.
    variable.valuesByMode.dark = dark
    graph.bindVariable(star.id, 'fills/0/color', variable.id)
    const instance = graph.createInstance(component.id, page.id)!
    graph.updateNode(instance.id, { variableModes: { [collection.id]: 'dark' } })
    // The color must be resolved for a node with no source format as well as for one marked as
    // coming from a .fig file. The target graph is new and has no "Theme" collection, so the black
    // has to come with the content.
    for (const format of [null, 'fig'] as const) {
      instance.source.format = format
      const { target, pasted } = await copyAndPaste(graph, [instance])
      expect(target.getChildren(pasted[0]!.id)).toMatchObject([{ fills: [{ color: dark }] }])
    }
  })

  test('a pasted instance, whose component is gone, keeps its content when copied again', async () => {
    const { graph, instance } = componentFixture()
    const first = await copyAndPaste(graph, [instance])
    // The first paste left the component behind, so the second copy starts from an instance
    // without one. It becomes a frame that still holds the label.
    const { target, pasted } = await copyAndPaste(first.target, first.pasted)
    expect(pasted).toMatchObject([{ type: 'FRAME' }])
    expect(target.getChildren(pasted[0]!.id)).toMatchObject([{ text: 'Label' }])
  })

  // Pastes into the same graph that was copied from. Refilling the instance from its component
  // during the paste would turn the green label red again.
  test("a paste leaves the document's own instances alone", async () => {
    const { graph, label, copiedLabel } = componentFixture()
    const fills = [solidFill({ r: 0, g: 1, b: 0, a: 1 })]
    graph.updateNode(copiedLabel.id, { fills })
    await copyAndPaste(graph, [label], graph)
    expect(copiedLabel.fills).toEqual(fills)
  })
})

describe('imported nodes', () => {
  // Imports the given changes as a document with a single blob, which is what `commandsBlob: 0`
  // refers to in these tests. Nodes are looked up by name, "n" followed by the number given to the
  // change.
  function imported(...nodes: ChangeTree[]) {
    const graph = importFigDocument(documentChanges(nodes), [
      geometryPath(['moveTo', 1, 2]).commandsBlob,
    ])
    const copy = async (name: string) => copyAndPaste(graph, [findNode(graph, name)])
    return { graph, copy, idOf: (name: string) => findNode(graph, name).id }
  }

  test('an unedited node keeps its GUID, order key and unmodeled fields', async () => {
    const effects = [{ type: 'NOISE', density: 0.5 }]
    const kept = { effects, key: 'k', stackMode: 'VERTICAL', stackPadding: 4, transform: at(1, 2) }
    const original = change(1, 'FRAME', kept)
    // The star comes first, so n1 is the second sibling. Its position must stay as it was,
    // although the copy contains n1 without the star.
    const { changes } = await imported(change(2, 'STAR'), original).copy('n1')
    expect(changes.at(-1)).toMatchObject({ ...original, parentIndex: { position: '"' } })
  })

  test('edits of layout, order, parent and settings win over the kept values', async () => {
    const { graph, copy, idOf } = imported(
      change(1, 'FRAME', {
        stackMode: 'VERTICAL',
        stackSpacing: 4,
        stackPadding: 2,
        pluginData: [
          { pluginID: 'tessaline', key: 'boundVariables', value: '{"opacity":"1:1"}' },
          { pluginID: 'tessaline', key: 'exportSettings', value: '[{"scale":1,"format":"png"}]' },
        ],
        children: [change(2, 'STAR'), change(3, 'STAR')],
      }),
      change(4, 'FRAME', { transform: at(50, 0), children: [change(5, 'STAR')] }),
    )
    // Only the left padding is edited; the other sides must keep the 2 from the file. The empty
    // object and the empty list have to win over the settings stored as plugin data.
    const edits = { itemSpacing: 9, paddingLeft: 7, boundVariables: {}, exportSettings: [] }
    graph.updateNode(idOf('n1'), edits)
    graph.reorderChild(idOf('n3'), idOf('n1'), 0)
    graph.reparentNode(idOf('n5'), idOf('n1'))

    const { target, pasted } = await copy('n1')
    expect(pasted[0]).toMatchObject({ ...edits, paddingRight: 2, paddingTop: 2 })
    // `toMatchObject` accepts any object where `{}` is expected, so the emptied bindings need an
    // exact comparison.
    expect(pasted[0]!.boundVariables).toEqual({})
    // n3 was moved to the front, and n5 was appended. n5 stood at 0 in a frame at 50, so it has x
    // 50 in its new parent and stays in place on the page.
    expect(target.getChildren(pasted[0]!.id).map((node) => pickKeys(node, ['name', 'x']))).toEqual([
      { name: 'n3', x: 0 },
      { name: 'n2', x: 0 },
      { name: 'n5', x: 50 },
    ])
  })

  test('an edit inside an instance joins the overrides that the file stores', async () => {
    const { graph, copy } = imported(
      change(1, 'SYMBOL', { children: [change(2, 'STAR'), change(3, 'STAR')] }),
      instance(4, 1, [{ guidPath: guidPath(2), opacity: 0.5 }], {
        derivedSymbolData: [{ guidPath: guidPath(3), size: { x: 5, y: 6 } }],
      }),
    )
    for (const name of ['n2', 'n3']) {
      // The lookup goes through n4, so it finds the instance's copy of the layer and not the one
      // in the component.
      graph.updateNode(findNode(graph, 'n4', name).id, { fills: redFills(), x: 7 })
    }
    const { target, pasted } = await copy('n4')
    const edited = { fills: redFills(), x: 7 }
    // The edits join what the file stored for each layer: opacity 0.5 from the override of n2, and
    // width 5 from the derived size of n3.
    expect(target.getChildren(pasted[0]!.id)).toMatchObject([
      { ...edited, opacity: 0.5, width: 100 },
      { ...edited, opacity: 1, width: 5 },
    ])
  })

  test('an override holds only what was edited', async () => {
    const row = change(2, 'FRAME', { stackMode: 'VERTICAL', stackPadding: 4 })
    const { graph, copy } = imported(change(1, 'SYMBOL', { children: [row] }), instance(4, 1))
    graph.updateNode(findNode(graph, 'n4', 'n2').id, { name: 'mine' })
    const { changes } = await copy('n4')
    // An exact match: the row's stack mode and padding equal the component's and must not be
    // repeated in the override.
    expect(changes.find(({ type }) => type === 'INSTANCE')?.symbolData?.symbolOverrides).toEqual([
      { guidPath: guidPath(2), name: 'mine' },
    ])
  })

  // The component hides the star, and a property assigned on the instance shows it. Hiding it
  // again gives the same value as in the component, yet it has to be written, because the property
  // would otherwise show the star in the copy.
  test('hiding a layer that a property of the instance shows survives a copy', async () => {
    const componentPropRefs = [{ defID: guid(90), componentPropNodeField: 'VISIBLE' }]
    const { graph, copy } = imported(
      change(1, 'SYMBOL', { children: [change(2, 'STAR', { visible: false, componentPropRefs })] }),
      instance(4, 1, [], {
        componentPropAssignments: [{ defID: guid(90), value: { boolValue: true } }],
      }),
    )
    const star = findNode(graph, 'n4', 'n2')
    // Confirms that the property took effect on import. Without this, a star that had never been
    // shown would pass the test too.
    expect(star.visible).toBe(true)
    graph.updateNode(star.id, { visible: false })
    const { target, pasted } = await copy('n4')
    expect(target.getChildren(pasted[0]!.id)).toMatchObject([{ visible: false }])
  })

  test('the looks of variables and shared styles come along to another document', async () => {
    const green = { r: 0, g: 1, b: 0, a: 1 }
    const entries = [{ modeID: guid(11), variableData: { value: { colorValue: green } } }]
    const colorVar = { value: { alias: { guid: guid(12) } } }
    // The stored paint is red but refers to a variable whose value is green, so the stored color
    // is out of date.
    const outdated = { fillPaints: [{ ...solid(1, 0, 0)[0]!, colorVar }] }
    const { copy } = imported(
      change(10, 'VARIABLE_SET', { variableSetModes: [{ id: guid(11), name: 'Light' }] }),
      change(12, 'VARIABLE', {
        variableSetID: { guid: guid(10) },
        variableResolvedType: 'COLOR',
        variableDataValues: { entries },
      }),
      change(13, 'TEXT', { styleType: 'TEXT', fontSize: 30 }),
      change(1, 'SYMBOL', { children: [change(2, 'STAR'), change(3, 'TEXT')] }),
      instance(
        4,
        1,
        [
          { guidPath: guidPath(2), ...outdated },
          { guidPath: guidPath(3), styleIdForText: { guid: guid(13) } },
        ],
        outdated,
      ),
    )
    const { target, pasted } = await copy('n4')
    const fills = [{ color: green }]
    expect(pasted).toMatchObject([{ fills }])
    // The new document has neither the variable nor the text style. Green and font size 30 must
    // therefore be written as plain values.
    expect(target.getChildren(pasted[0]!.id)).toMatchObject([{ fills }, { fontSize: 30 }])
  })

  test('an instance switched to another component is copied with what it took over', async () => {
    // The fill and the width both follow `red`: variant 1 is black and 50 wide, variant 3 is red
    // and 51 wide. Their text layers share the name "label" but have different GUIDs.
    const variant = (id: number, red: number) =>
      change(id, 'SYMBOL', {
        fillPaints: solid(red, 0, 0),
        size: { x: 50 + red, y: 20 },
        children: [change(id + 1, 'TEXT', { name: 'label', textData: { characters: 'a' } })],
      })
    const overrides = [{ guidPath: guidPath(2), textData: { characters: 'mine' } }]
    const { graph, copy, idOf } = imported(
      variant(1, 0),
      variant(3, 1),
      instance(5, 1, overrides, { fillPaints: solid(0, 0, 0), size: { x: 50, y: 20 } }),
      change(6, 'SYMBOL', { children: [instance(7, 1, overrides)] }),
      instance(8, 6),
    )
    // The fill and size stored on n5 equal those of its first component, so they count as
    // inherited and change with the switch: width 51 and red 1. The overridden text is carried
    // over to the new label.
    graph.swapInstanceComponent(idOf('n5'), idOf('n3'))
    const top = await copy('n5')
    expect(top.pasted).toMatchObject([{ fills: [{ color: { r: 1 } }], width: 51 }])
    expect(textsIn(top.target, top.pasted[0]!)).toMatchObject([{ text: 'mine' }])

    // Repeats the switch one level deeper, on the n7 shown inside n8. The text "mine" comes from
    // the component around it, and it must also survive the sync that follows.
    graph.swapInstanceComponent(findNode(graph, 'n8', 'n7').id, idOf('n3'))
    graph.syncInstances(idOf('n6'))
    const outer = await copy('n8')
    expect(textsIn(outer.target, outer.pasted[0]!)).toMatchObject([{ text: 'mine' }])
  })

  test("stored values don't replace later edits of an instance or of its component", async () => {
    const fillPaints = solid(0, 0, 1)
    const effects = [{ type: 'LAYER_BLUR', radius: 2 }]
    // The instance stores the same blue as its component. The blur is stored twice, on the
    // instance itself and as an override whose path names the component.
    const { graph, copy, idOf } = imported(
      change(1, 'SYMBOL', { fillPaints, children: [change(2, 'STAR')] }),
      instance(4, 1, [{ guidPath: guidPath(1), effects }], { fillPaints, effects }),
    )
    graph.updateNode(idOf('n4'), { effects: [] })
    graph.updateNode(idOf('n1'), { fills: redFills(), width: 50 })
    graph.syncInstances(idOf('n1'))
    graph.updateNode(findNode(graph, 'n4', 'n2').id, { opacity: 0.5 })
    const { target, pasted } = await copy('n4')
    // Red and width 50 come from the later edit of the component, because the stored blue was
    // never a change of its own. The emptied effects must win over both stored blurs.
    expect(pasted).toMatchObject([{ fills: redFills(), effects: [], width: 50 }])
    expect(target.getChildren(pasted[0]!.id)).toMatchObject([{ opacity: 0.5 }])
  })

  test('stored geometry that an edit of the component replaced is not written', async () => {
    const box = { size: { x: 100, y: 100 }, fillGeometry: [{ commandsBlob: 0 }] }
    const { graph, copy, idOf } = imported(
      change(1, 'SYMBOL', { children: [change(2, 'STAR', box)] }),
      instance(4, 1, [], { derivedSymbolData: [{ guidPath: guidPath(2), ...box }] }),
    )
    // The derived data on the instance still describes a star 100 wide with the old outline.
    // Syncing passes the new width and rotation on to the instance.
    graph.updateNode(idOf('n2'), { width: 50, rotation: 90 })
    graph.syncInstances(idOf('n1'))
    const { target, pasted } = await copy('n4')
    const shown = pickKeys(findNode(graph, 'n4', 'n2'), ['width', 'rotation', 'fillGeometry'])
    // Makes sure that the sync reached the instance. Otherwise old values on both sides could
    // match each other.
    expect(shown.width).toBe(50)
    expect(target.getChildren(pasted[0]!.id)).toMatchObject([shown])
  })

  describe('text in a missing font', () => {
    // One glyph at a chosen x, so that the number read back tells which stored glyphs a text ended
    // up with.
    const glyphAt = (x: number) => ({
      glyphs: [{ commandsBlob: 0, position: { x, y: 9 }, fontSize: 9 }],
    })
    const text = (id: number, fields?: ChangeTree) =>
      change(id, 'TEXT', {
        textData: { characters: 'a' },
        fontName: { family: 'Missing', style: 'Regular', postscript: '' },
        derivedTextData: glyphAt(1),
        ...fields,
      })
    // Gives the x of each text's first glyph, or undefined for a text without stored glyphs.
    const glyphPositions = (graph: SceneGraph, root: SceneNode) =>
      textsIn(graph, root).map((node) => node.figmaDerivedTextGlyphs?.[0]?.x)

    test('keeps its glyphs until it is edited', async () => {
      const { graph, copy, idOf } = imported(change(1, 'FRAME', { children: [text(2), text(3)] }))
      graph.updateNode(idOf('n3'), { text: 'b' })
      const { target, pasted } = await copy('n1')
      // The glyph at 1 was drawn for "a". It stays with the untouched text and is dropped from the
      // one that now reads "b".
      expect(glyphPositions(target, pasted[0]!)).toEqual([1, undefined])
    })

    test('keeps the glyphs derived for an override until it is edited', async () => {
      // Connects the text of layer 4 to a property, so its characters come from an assignment and
      // not from an override.
      const componentPropRefs = [{ defID: guid(90), componentPropNodeField: 'TEXT_DATA' }]
      const overrides = [
        { guidPath: guidPath(2), textData: { characters: 'b' } },
        { guidPath: guidPath(3), fontSize: 30 },
        { guidPath: guidPath(5), fontSize: 30 },
      ]
      const { graph, copy } = imported(
        change(1, 'SYMBOL', {
          children: [text(2), text(3), text(4, { componentPropRefs }), text(5)],
        }),
        change(6, 'SYMBOL', {
          children: [
            instance(7, 1, overrides, {
              componentPropAssignments: [
                { defID: guid(90), value: { textValue: { characters: 'c' } } },
              ],
              derivedSymbolData: [2, 3, 4].map((id) => ({
                guidPath: guidPath(id),
                derivedTextData: glyphAt(id),
              })),
            }),
          ],
        }),
        instance(8, 6),
      )
      const overridden = findNode(graph, 'n6', 'n7')
      // Layers 2, 3 and 4 show the glyphs derived for the instance, placed at their own number.
      // Layer 5 has a new font size but no derived glyphs, and the one at 1 belongs to the old
      // size, so it has none.
      expect(glyphPositions(graph, overridden)).toEqual([2, 3, 4, undefined])
      expect(glyphPositions(graph, findNode(graph, 'n8')).slice(0, 3)).toEqual([2, 3, 4])

      const { id } = findNode(graph, 'n7', 'n2')
      graph.updateNode(id, { text: 'd' })
      // The new text is set on the layer and also recorded as an override on n7. In the copy only
      // this layer loses its glyphs.
      graph.updateNode(overridden.id, { overrides: { [overrideKeyOf(id, 'text')]: 'd' } })
      const { target, pasted } = await copy('n7')
      expect(glyphPositions(target, pasted[0]!)).toEqual([undefined, 3, 4, undefined])
    })
  })

  // The new frame is written before the star it contains, so its GUID is assigned first and must
  // not be 1:100. The copy helper would also report the duplicate.
  test('a fresh GUID avoids one that a later node keeps', async () => {
    const keptGuid = { sessionID: 1, localID: 100 }
    const { graph, idOf } = imported(change(1, 'STAR', { guid: keptGuid }))
    const frame = graph.createNode('FRAME', graph.getPages()[0]!.id)
    graph.reparentNode(idOf('n1'), frame.id)
    expect((await copyAndPaste(graph, [frame])).changes.at(-1)!.guid).toEqual(keptGuid)
  })
})

// The last two rows need metadata that parses, because broken metadata would reject instead of
// giving null. Their result thus depends on the buffer alone.
test.each([
  ['no markers', '<p>text</p>'],
  ['no buffer', '(figmeta)e30=(/figmeta)'],
  ['a buffer that is not Base64', '(figmeta)e30=(/figmeta)(figma)!(/figma)'],
  ['a truncated container', `(figmeta)e30=(/figmeta)(figma)${btoa('fig-kiwi00001')}(/figma)`],
])('HTML with %s is not read', async (_, html) => {
  expect(await readFigmaClipboardHtml(html)).toBeNull()
})

test('layers nested 300 deep are rejected before any is pasted', () => {
  const { graph, page } = graphFixture()
  // The depth also serves as the number of the change, so the outermost frame is 300 and the
  // innermost is 1.
  const nested = (depth: number): ChangeTree[] =>
    depth === 0 ? [] : [change(depth, 'FRAME', { children: nested(depth - 1) })]
  const changes = documentChanges(nested(300))
  expect(() => nodeChangesToScene(changes, graph, page.id)).toThrow('nested too deeply')
  // The page must stay empty: the depth has to be checked before any node is created, or a refused
  // paste would leave part of the tree behind.
  expect(page.childIds).toEqual([])
})
