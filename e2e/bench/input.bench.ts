/*
 * Measures how much the editor's mouse handling adds to a plain hit test in a crowded document.
 * The grid is set up once, and both sides keep their clocks inside the page, so the trips between
 * Node and the page are not counted. Hovering must be measured before the press, which turns the
 * same moves into a drag.
 */
import { serveEnginePage } from '../engine/engine-page'
import { compare } from './compare'

const RUNS = 21

/** Runs in the page. Each function returns the script time of 100 steps along the grid's diagonal. */
function setUpGrid() {
  const [gridSize, cell] = [100, 40]
  for (let index = 0; index < gridSize ** 2; index++) {
    // Index 205 is column 5 of row 2, at x = 200 and y = 80.
    const [x, y] = [(index % gridSize) * cell, Math.floor(index / gridSize) * cell]
    engine.add('RECTANGLE', { x, y, width: 30, height: 30 })
  }
  const { editor, canvas } = engine
  const sendMouse = (type: string, at: number) =>
    canvas.dispatchEvent(new MouseEvent(type, { clientX: at, clientY: at }))
  const timeSteps = (step: (at: number) => void) => () => {
    const start = performance.now()
    // Adding 15 hits the center of each 30-wide rectangle on the diagonal, from 15 to 3,975.
    for (let index = 0; index < gridSize; index++) step(index * cell + 15)
    return performance.now() - start
  }
  editor.selectAtPoint(15, 15)
  return {
    press: () => sendMouse('mousedown', 15),
    move: timeSteps((at) => sendMouse('mousemove', at)),
    hitTest: timeSteps((at) => editor.graph.hitTestDeep(at, at, editor.state.currentPageId)),
  }
}

export async function measure(): Promise<void> {
  const pages = await serveEnginePage()
  try {
    const grid = await (await pages.open()).evaluateHandle(setUpGrid)
    const pair = {
      ours: () => grid.evaluate(({ move }) => move()),
      bare: () => grid.evaluate(({ hitTest }) => hitTest()),
    }
    await compare('100 hover moves among 10,000 rectangles / hitTestDeep', 2, RUNS, pair)
    // No mouseup follows, so the runs continue one drag.
    await grid.evaluate(({ press }) => press())
    await compare('100 drag steps among 10,000 rectangles / hitTestDeep', 4, RUNS, pair)
  } finally {
    await pages.close()
  }
}
