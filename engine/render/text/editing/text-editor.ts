/*
 * Holds one text editing session and turns moves, clicks and edits into a new cursor, selection
 * and working text. Edits pass through `replace`, which reshapes the paragraph, and caret moves
 * through `moveCursor`, which keeps the anchor and the upstream mark in step with the cursor.
 * Geometry is read through `laidOutText`, which first refreshes a paragraph shaped with older
 * fonts. A renderer has to be set before anything can be shaped, and `stop` has to be called to
 * release the paragraph.
 */
import type { Color as LibraryColor, Paragraph } from 'canvaskit-wasm'
import type { NodeId } from '../../../document/records/node-id'
import type { BoundsRect } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { defaultFontSize, type StyleRun } from '../../../document/records/text-style'
import { resolveTextDirection } from '../../../document/text/text-direction'
import type { GraphicsLibrary } from '../../library/graphics-library'
import { AS_DRAWN, type ParagraphOptions } from '../paragraph/build-paragraph'
import {
  nearestGraphemeBoundary,
  nextGraphemeBoundary,
  nextWordEnd,
  previousGraphemeBoundary,
  previousWordStart,
  type TextRange,
  wordAt,
} from './text-boundaries'
import {
  type CaretRect,
  caretRectAt,
  type LaidOutText,
  lineRangeAt,
  positionAtPoint,
  rangeRects,
  type TextPosition,
} from './text-geometry'

/** What the text editor needs of a `CanvasRenderer`. */
interface ParagraphSource {
  /**
   * Compared with the generation stored at the last shaping; any difference makes the paragraph
   * stale.
   */
  readonly fontGeneration: number
  buildParagraph(node: SceneNode, color?: LibraryColor, options?: ParagraphOptions): Paragraph
}

export interface TextEditState {
  nodeId: NodeId
  /** The working text. */
  text: string
  /**
   * The end of the selection that moves, and the place of the caret. It may lie before the anchor.
   */
  cursor: number
  /** The other end of the selection. */
  selectionAnchor: number | null
  /** See `replaceInStyleRuns`. */
  replacement: StyleRun | null
  /** The `TextEditor` owns and deletes this paragraph. */
  paragraph: Paragraph | null
  /**
   * −1 marks a paragraph that is yet to be shaped.
   */
  paragraphFontGeneration: number
  /**
   * Decides which of left and right leads toward the end of the text.
   */
  textDirection: 'LTR' | 'RTL'
}

/**
 * The caret, selection and working text of the text node being edited. Offsets count UTF-16 code
 * units and move by grapheme. Coordinates are the node's own, vertical alignment included.
 */
export class TextEditor {
  caretVisible = true
  private renderer: ParagraphSource | null = null
  private editState: TextEditState | null = null
  /**
   * The node given to the last shaping. It supplies the style when a font change calls for another
   * one.
   */
  private paragraphNode: SceneNode | null = null
  /** The offset that the caret was moved to as the end of a line; see `TextPosition`. */
  private upstreamOffset: number | null = null

  constructor(private readonly library: GraphicsLibrary) {}

  /** Rebuilds the paragraph first if fonts have arrived since it was shaped. */
  get state(): TextEditState | null {
    // Without a renderer the generations differ as well, but `rebuildParagraph` then returns
    // without doing anything.
    const isStale = this.editState?.paragraphFontGeneration !== this.renderer?.fontGeneration
    if (isStale && this.paragraphNode) this.rebuildParagraph(this.paragraphNode)
    return this.editState
  }

  get isActive(): boolean {
    return this.editState !== null
  }

  get nodeId(): NodeId | null {
    return this.editState?.nodeId ?? null
  }

  setRenderer(renderer: ParagraphSource | null): void {
    this.renderer = renderer
    // Text that was typed without a renderer has not been shaped.
    if (this.editState) this.editState.paragraphFontGeneration = -1
  }

  /** Starts editing with the caret at the end of the text. */
  start(node: SceneNode): void {
    // Deletes the paragraph of a session that is still open; replacing the state alone would leak
    // it.
    this.stop()
    this.editState = {
      nodeId: node.id,
      text: node.text,
      cursor: node.text.length,
      selectionAnchor: null,
      replacement: null,
      paragraph: null,
      paragraphFontGeneration: -1,
      textDirection: resolveTextDirection(node),
    }
    this.rebuildParagraph(node)
  }

  /**
   * Returns the final text for the caller to keep, or null if nothing was being edited. The
   * paragraph lives in the library's memory and is not garbage collected, so it is deleted here.
   */
  stop(): { nodeId: NodeId; text: string } | null {
    if (!this.editState) return null
    const { nodeId, text, paragraph } = this.editState
    paragraph?.delete()
    this.editState = null
    this.paragraphNode = null
    this.upstreamOffset = null
    return { nodeId, text }
  }

  /** Shapes the working text in the node's style. */
  rebuildParagraph(node: SceneNode): void {
    // Reads the field and not the `state` getter, which calls this method while the paragraph is
    // stale and would recurse.
    const { editState: state, renderer } = this
    if (!state || !renderer) return
    // Empty text has no line metrics, so a blank stands in to give the caret its place.
    const workingNode = { ...node, text: state.text || ' ' }
    // The new paragraph is built before the old one is deleted, so if building throws, the state
    // still holds a usable one.
    const paragraph = renderer.buildParagraph(workingNode, undefined, AS_DRAWN)
    state.paragraph?.delete()
    state.paragraph = paragraph
    state.paragraphFontGeneration = renderer.fontGeneration
    state.textDirection = resolveTextDirection(workingNode)
    // Keeps the caller's node, not the working copy, whose text may be the blank.
    this.paragraphNode = node
  }

  hasSelection(): boolean {
    return this.getSelectionRange() !== null
  }

  /**
   * Ordered from low to high whichever way the selection was made. Null if the anchor and the
   * cursor coincide, so an empty selection counts as none.
   */
  getSelectionRange(): TextRange | null {
    if (!this.editState) return null
    const { cursor, selectionAnchor: anchor } = this.editState
    if (anchor === null || anchor === cursor) return null
    return [Math.min(anchor, cursor), Math.max(anchor, cursor)]
  }

  getSelectedText(): string {
    const range = this.getSelectionRange()
    return (range && this.editState?.text.slice(...range)) ?? ''
  }

  selectAll(): void {
    if (this.editState) this.select([0, this.editState.text.length])
  }

  selectWord(offset: number): void {
    // Between two separators the range is empty, which just places the caret.
    if (this.editState) this.select(wordAt(this.editState.text, offset))
  }

  selectLine(offset: number): void {
    // An offset at a wrap is taken as the start of the next line here, while `selectLineAt` keeps
    // the line that was clicked.
    this.select(this.lineRange({ offset }))
  }

  selectWordAt(x: number, y: number): void {
    const position = this.positionAt(x, y)
    if (position) this.selectWord(position.offset)
  }

  selectLineAt(x: number, y: number): void {
    const position = this.positionAt(x, y)
    if (position) this.select(this.lineRange(position))
  }

  /** Puts the caret on the grapheme boundary nearest to the offset. */
  setCursor(offset: number): void {
    this.moveCursor(false, ({ text }) => nearestGraphemeBoundary(text, offset))
  }

  setCursorAt(x: number, y: number, extend = false): void {
    // A point that yields no position leaves the caret and the selection as they were.
    this.moveCursor(extend, () => this.positionAt(x, y))
  }

  /** Replaces the selection, or inserts at the caret. The caller updates the node itself. */
  insert(text: string, node: SceneNode): void {
    const cursor = this.editState?.cursor ?? 0
    this.replace(this.getSelectionRange() ?? [cursor, cursor], text, node)
  }

  backspace(node: SceneNode): void {
    this.replace(this.getDeletionRange(false), '', node)
  }

  delete(node: SceneNode): void {
    this.replace(this.getDeletionRange(true), '', node)
  }

  /** What `delete` (forward) or `backspace` would remove: the selection, or else one grapheme. */
  getDeletionRange(forward: boolean): TextRange {
    // At either end of the text the range is empty, so deleting there removes nothing. The
    // defaults give [0, 0] when nothing is being edited.
    const { text = '', cursor = 0 } = this.editState ?? {}
    return (
      this.getSelectionRange() ??
      (forward
        ? [cursor, nextGraphemeBoundary(text, cursor)]
        : [previousGraphemeBoundary(text, cursor), cursor])
    )
  }

  moveLeft(extend = false): void {
    this.moveSideways('left', extend)
  }

  moveRight(extend = false): void {
    this.moveSideways('right', extend)
  }

  moveUp(extend = false): void {
    this.moveVertically('up', extend)
  }

  moveDown(extend = false): void {
    this.moveVertically('down', extend)
  }

  /** Moves to the line's left edge, which is its end in right-to-left text. */
  moveToLineStart(extend = false): void {
    this.moveToLineEdge('left', extend)
  }

  moveToLineEnd(extend = false): void {
    this.moveToLineEdge('right', extend)
  }

  moveToTextStart(extend = false): void {
    this.moveCursor(extend, () => 0)
  }

  moveToTextEnd(extend = false): void {
    this.moveCursor(extend, ({ text }) => text.length)
  }

  moveWordLeft(extend = false): void {
    this.moveByWord('left', extend)
  }

  moveWordRight(extend = false): void {
    this.moveByWord('right', extend)
  }

  getCaretRect(): CaretRect | null {
    const text = this.laidOutText()
    return text && this.editState && caretRectAt(text, this.caretPosition(this.editState))
  }

  getSelectionRects(): BoundsRect[] {
    const text = this.laidOutText()
    const range = this.getSelectionRange()
    return text && range ? rangeRects(text, range) : []
  }

  private replace([start, end]: TextRange, text: string, node: SceneNode): void {
    const state = this.editState
    if (!state) return
    // Cuts by the old offsets, so the cursor is set only afterwards. Replacing [1, 2] in "ab" with
    // two characters puts it at 1 + 2 = 3.
    state.text = state.text.slice(0, start) + text + state.text.slice(end)
    state.cursor = start + text.length
    state.selectionAnchor = null
    // The new text may wrap elsewhere, so the mark of a line's end no longer holds.
    this.upstreamOffset = null
    // Comes last because shaping reads the working text from the state.
    this.rebuildParagraph(node)
  }

  private select(range: TextRange | null): void {
    if (!this.editState || !range) return
    this.editState.selectionAnchor = range[0]
    this.editState.cursor = range[1]
    // The end of a selected line may also start the next one. The mark keeps the caret on the
    // selected line; an empty range has no such end.
    this.upstreamOffset = range[0] < range[1] ? range[1] : null
  }

  /**
   * The common path of all caret moves. `target` gives the new position, either as a plain offset
   * or with its side of a wrap; null cancels the move and leaves the selection alone.
   */
  private moveCursor(
    extend: boolean,
    target: (state: TextEditState) => TextPosition | number | null,
  ): void {
    const state = this.editState
    // Runs before anything is changed, so the callbacks still see the old cursor and upstream
    // mark.
    const result = state && target(state)
    if (!state || result === null) return
    const position: TextPosition = typeof result === 'number' ? { offset: result } : result
    // The first extending move drops the anchor at the old cursor and later ones keep it. A move
    // that does not extend clears the selection.
    state.selectionAnchor = extend ? (state.selectionAnchor ?? state.cursor) : null
    state.cursor = position.offset
    this.upstreamOffset = position.isUpstream ? position.offset : null
  }

  private moveToLineEdge(side: 'left' | 'right', extend: boolean): void {
    this.moveCursor(extend, (state) => {
      // The upstream mark picks the line here, so a second move to the end of a wrapped line stays
      // on it.
      const line = this.lineRange(this.caretPosition(state))
      if (!line) return null
      const [start, end] = line
      // On an empty line the end is also the start, so it is not marked as the end of a line.
      return isForward(side, state) ? { offset: end, isUpstream: end > start } : start
    })
  }

  private moveSideways(side: 'left' | 'right', extend: boolean): void {
    const selection = extend ? null : this.getSelectionRange()
    this.moveCursor(extend, (state) => {
      // Without extending, an arrow key only collapses the selection to its low or high offset and
      // takes no step.
      if (selection) return selection[side === 'left' ? 0 : 1]
      const step = isForward(side, state) ? nextGraphemeBoundary : previousGraphemeBoundary
      return step(state.text, state.cursor)
    })
  }

  private moveByWord(side: 'left' | 'right', extend: boolean): void {
    this.moveCursor(extend, (state) => {
      // Unlike a single step, this starts from the cursor even if there is a selection.
      const step = isForward(side, state) ? nextWordEnd : previousWordStart
      return step(state.text, state.cursor)
    })
  }

  private moveVertically(direction: 'up' | 'down', extend: boolean): void {
    this.moveCursor(extend, (state) => {
      const caret = this.getCaretRect()
      if (!caret) return null
      // Half a line beyond the caret aims at the middle of the neighboring line: with lines of 30,
      // down from a caret at 0 to 30 looks at 45. The height is that of the first line.
      const halfLine = (state.paragraph?.getLineMetricsAt(0)?.height ?? defaultFontSize) / 2
      return this.positionAt(
        caret.x,
        direction === 'up' ? caret.y0 - halfLine : caret.y1 + halfLine,
      )
    })
  }

  private caretPosition({ cursor }: TextEditState): TextPosition {
    // The mark counts only while the cursor is still at the marked offset.
    return { offset: cursor, isUpstream: cursor === this.upstreamOffset }
  }

  private positionAt(x: number, y: number): TextPosition | null {
    const text = this.laidOutText()
    return text && positionAtPoint(text, { x, y })
  }

  private lineRange(position: TextPosition): TextRange | null {
    const text = this.laidOutText()
    return text && lineRangeAt(text, position)
  }

  private laidOutText(): LaidOutText | null {
    // Uses the `state` getter on purpose, so that a paragraph shaped before a font arrived is
    // rebuilt before it is measured.
    const { state, paragraphNode, library } = this
    if (!state?.paragraph || !paragraphNode) return null
    // The node's own text may lag behind the edit, so the working text takes its place. It can be
    // empty although the paragraph holds a blank.
    return { library, node: { ...paragraphNode, text: state.text }, paragraph: state.paragraph }
  }
}

/** Whether moving to that side moves toward the end of the text. */
function isForward(side: 'left' | 'right', { textDirection }: TextEditState): boolean {
  // True for right in left-to-right text and for left in right-to-left text.
  return (side === 'right') === (textDirection === 'LTR')
}
