/*
 * Puts random edits on four texts and checks that the styles apply, the boxes hold their lines, a
 * saved document reopens the same and undo leads back to the start. Each round selects a text,
 * starts several changes at once while their fonts are still on the way, lets the fonts arrive and
 * compares the styles; some rounds then change the text too. The choices come from a seeded
 * generator, so a failing seed can be run again. The rounds share one island, so a failure may
 * have its cause in an earlier round.
 */
import { expect, test } from 'vitest'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import { type SeededRandom, seededRandom } from '../../../engine/document/testing/seeded-random'
import { getEditedText, insertText } from '../../../engine/editor/input/text/edited-text'
import { characterStyleAt } from '../../../engine/fonts/node-fonts'
import { countDifferentPixels } from '../../../engine/render/testing/scene-fixture'
import { parseLayerColor } from '../../document/layer-color'
import { type LateFonts, lateFonts } from '../../testing/late-fonts'
import {
  layerDocument,
  manifestFont,
  recognizedText,
  textLayer,
} from '../../testing/layer-documents'
import { openIsland } from '../../testing/open-island'
import { unclippedPixels, viewPixels } from '../../testing/view-pixels'
import type { Island } from '../island'
import { setFillColor } from '../properties/fill-color'
import { setHorizontalAlign, setLineHeight } from '../properties/paragraph-style'
import { setText } from '../properties/set-text'
import { setStrokeWidth } from '../properties/text-stroke'
import { finishTextEdit } from '../selection'
import { ensureSaved } from '../sync/ensure-saved'
import { undoInIsland } from '../tools/undo-redo'
import { setFontSize } from './apply-text-style'
import { changeFontWeight, selectFontFamily } from './change-font'
import { fontState } from './font-lists'
import { textSelectionInfo } from './text-selection-info'

const ROUNDS = 40
const CANVAS = { width: 400, height: 400 }
/**
 * Chinese, Latin with a space, a tab with a line break, right-to-left mixed with Chinese, and a
 * longer line without spaces.
 */
const TEXTS = ['九枚如意', 'Nine Wishes', '新\tNew\n品', 'שלום 如意', '一二三四五六七八九']

/**
 * Two recognized texts, one of them in vertical columns, and two plain ones, one rotated and one
 * with automatic width.
 */
const LAYERS = [
  recognizedText('line', '九枚如意', { x: 100, width: 84, height: 29 }),
  recognizedText('column', '秋日限定', {
    ...{ x: 20, y: 20, width: 21, height: 96 },
    writing_mode: 'vertical_columns',
    text_align: 'center',
  }),
  textLayer('note', '说明文字', { y: 200, width: 90, height: 24, rotation: 30 }),
  textLayer('click', '新品', {
    y: 300,
    width: 40,
    height: 24,
    text_auto_resize: 'width_and_height',
  }),
]

/** Selects a text, or some of its characters on the canvas. */
function selectCharacters({ editor }: Island, { pick, int, chance }: SeededRandom): SceneNode {
  const node = editor.graph.getNode(pick(LAYERS).id)!
  editor.select([node.id])
  if (chance(0.6)) {
    editor.startTextEditing(node.id)
    // The cursor stays before the last character at the latest, so the selection has something to
    // extend over.
    editor.textEditor!.setCursor(int(0, node.text.length - 1))
    editor.textEditor!.moveWordRight(true)
  }
  return node
}

/** Starts some changes in random order and returns what each has to lead to. */
function startChanges(island: Island, random: SeededRandom, family: string) {
  const { pick, int, chance } = random
  // Drawn before the list is built, as an action and the style expected of it must use the same
  // value.
  const [fontSize, weight, strokeWidth] = [int(8, 40), pick([400, 700]), int(1, 9)]
  const color = pick(['#FF0000', '#0000FF'])
  const align = pick(['LEFT', 'CENTER', 'RIGHT'] as const)
  const changes = [
    { run: () => selectFontFamily(island, family), style: { fontFamily: family } },
    { run: () => changeFontWeight(island, weight), style: { fontWeight: weight } },
    { run: () => setFontSize(island, fontSize), style: { fontSize } },
    {
      run: () => setFillColor(island, { color, opacity: 1 }),
      style: { fills: [expect.objectContaining({ color: parseLayerColor(color) })] },
    },
    {
      // Checked on the node, since a stroke belongs to the whole text and not to single
      // characters.
      run: () => setStrokeWidth(island, strokeWidth),
      node: { strokes: [{ weight: strokeWidth }] },
    },
    { run: () => setLineHeight(island, pick([1, 1.5])) },
    { run: () => setHorizontalAlign(island, align) },
  ]
  // Characters of several families have no weights to choose from.
  if (!fontState(island)?.currentFamilyInfo) changes.splice(1, 1)
  // About half of the changes are kept, possibly none. The comparator returns -0.5 or 0.5 at
  // random, as any order will do.
  const chosen = changes.filter(() => chance(0.5)).sort(() => random.int(0, 1) - 0.5)
  // Nothing is awaited here, so a font change is still waiting while the next change runs. `done`
  // is a promise only for changes that have to wait.
  return chosen.map(({ run, style = {}, node = {} }) => ({ done: run(), style, node }))
}

async function settle(changes: { done: unknown }[], fonts: LateFonts): Promise<void> {
  let isSettled = false
  const settled = Promise.all(changes.map(({ done }) => done)).then(() => {
    isSettled = true
  })
  // A change may ask for a further font after the first has arrived, so one round of arrivals need
  // not be enough.
  while (!isSettled) await fonts.arrive()
  await settled
  // Lets in fonts that were requested only as the last change landed.
  await fonts.arrive()
}

function changeText(island: Island, random: SeededRandom): void {
  const { pick, chance } = random
  const { editor } = island
  const text = pick(TEXTS)
  // Of 100 calls, about 40 retype a word, 30 replace the whole text through `setText` and 30
  // insert on the canvas.
  if (chance(0.4)) retypeWord(island, random)
  else if (chance(0.5)) setText(island, text)
  else {
    const [id] = editor.state.selectedIds
    editor.startTextEditing(id!)
    // Either the new text replaces everything, or it goes in where the editor has put the cursor.
    if (chance(0.5)) editor.textEditor!.selectAll()
    insertText(getEditedText(editor)!, text)
  }
  finishTextEdit(island)
}

/** Types over some characters, letter by letter, which has to keep the first one's style. */
function retypeWord(island: Island, { int, chance }: SeededRandom): void {
  const { editor } = island
  const [id] = editor.state.selectedIds
  const node = editor.graph.getNode(id!)!
  const start = int(0, node.text.length - 1)
  // At least one character is replaced: in a text of 4, a start of 3 leaves only 4 as the end.
  const end = int(start + 1, node.text.length)
  // Taken before typing, as the first letter already removes the character that has this style.
  const style = characterStyleAt(node, start)
  const isOnCanvas = chance(0.5)
  if (isOnCanvas) {
    editor.startTextEditing(node.id)
    // The cursor lies before the anchor, as after selecting from right to left.
    Object.assign(editor.textEditor!.state!, { cursor: start, selectionAnchor: end })
  }
  const coalesceKey = crypto.randomUUID()
  // These letters take one string unit each, so the index can serve as an offset.
  for (const [index, letter] of [...'如意Wish'].entries()) {
    const offset = start + index
    if (isOnCanvas) insertText(getEditedText(editor)!, letter)
    else {
      // The first letter replaces the range and later ones are inserted. With 九枚如意, start 1 and
      // end 3, the text becomes 九如意, then 九如意意.
      const rest = node.text.slice(index === 0 ? end : offset)
      // In 九如意意, the text alone can't tell which 意 is new, so `inserted` names its place.
      setText(island, node.text.slice(0, offset) + letter + rest, {
        coalesceKey,
        inserted: [offset, offset + 1],
      })
    }
    expect(characterStyleAt(node, offset)).toEqual(style)
  }
  finishTextEdit(island)
}

/** The texts whose box doesn't hold their lines. */
function overflowingTexts({ editor: { graph, renderer } }: Island): NodeId[] {
  return LAYERS.map(({ id }) => graph.getNode(id)!)
    .filter((node) => {
      // Half a unit of overflow is tolerated: a box 84 wide may hold a line of 84.4, but not one
      // of 84.6. The width matters only for automatic width, as other texts wrap at it, and a box
      // with `NONE` isn't checked at all.
      const size = renderer!.measureTextNode(node)!
      const isTooNarrow =
        node.textAutoResize === 'WIDTH_AND_HEIGHT' && size.width > node.width + 0.5
      return node.textAutoResize !== 'NONE' && (isTooNarrow || size.height > node.height + 0.5)
    })
    .map(({ id }) => id)
}

function characterStyles(node: SceneNode, [start, end] = [0, node.text.length]) {
  // Styles are read for the whole text before slicing, so that the offsets stay those of the node.
  // Line breaks are left out.
  return [...node.text]
    .map((_, offset) => ({ ...characterStyleAt(node, offset), character: node.text[offset] }))
    .slice(start, end)
    .filter(({ character }) => character !== '\n')
}

test.each([1, 2, 3, 4])(
  'every style change applies and is saved, and no line is clipped (seed %i)',
  async (seed) => {
    const random = seededRandom(seed)
    const fonts = await lateFonts()
    // One new family for each round, so that its font can't have been loaded by an earlier one.
    const families = Array.from({ length: ROUNDS }, fonts.newFamily)
    const options = {
      renderer: true,
      fontManifest: {
        version: 'late',
        fonts: ['Noto Sans SC', ...families].map((family) => manifestFont(family, [400, 700])),
      },
    }
    const { island, service } = await openIsland(
      layerDocument({ nodes: LAYERS, canvas: CANVAS }),
      options,
    )
    const pixelsBefore = viewPixels(island)
    for (const family of families) {
      const node = selectCharacters(island, random)
      // Kept from before the changes, which style the characters but don't move them.
      const { range } = textSelectionInfo(island)!
      const changes = startChanges(island, random, family)
      await settle(changes, fonts)
      // Compared only once all changes have landed, which shows whether a late font has
      // overwritten the style set by another change.
      for (const change of changes) {
        expect(node).toMatchObject(change.node)
        for (const style of characterStyles(node, [...range]))
          expect(style).toMatchObject(change.style)
      }
      finishTextEdit(island)
      if (random.chance(0.4)) changeText(island, random)
      // Drawing may request fonts for the new text; they have to arrive before the boxes are
      // measured.
      viewPixels(island)
      await fonts.arrive()
      expect(overflowingTexts(island)).toEqual([])
    }
    // A line cut off at the edge of its box would differ from the unclipped drawing.
    expect(countDifferentPixels(viewPixels(island), unclippedPixels(island), 2)).toBe(0)

    expect(await ensureSaved(island)).toBe(true)
    // Opened from what the service holds, with the same fonts, so a difference can only come from
    // saving or loading.
    const reopened = (await openIsland(service.document, options)).island
    for (const { id } of LAYERS) {
      const [saved, shown] = [reopened, island].map(({ editor }) => editor.graph.getNode(id)!)
      expect(characterStyles(saved!)).toEqual(characterStyles(shown!))
    }
    expect(countDifferentPixels(viewPixels(reopened), viewPixels(island), 2)).toBe(0)

    // Layout changes made along with an edit must be undone with it, or the picture wouldn't
    // return to the first one.
    while (island.editor.undo.canUndo) undoInIsland(island)
    expect(countDifferentPixels(viewPixels(island), pixelsBefore, 2)).toBe(0)
  },
)
