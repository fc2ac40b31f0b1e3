/*
 * Measures bitmap repair with the largest brush: the script time of pointer moves, the longest
 * block of the page when a long stroke ends and when the repair is applied, and the time a small
 * repair takes to apply. Two applications run side by side, one with a 4096² document and one with
 * a 1024² document, so that both editors stay open while their moves are compared. The later steps
 * depend on the order, since applying uses the strokes drawn before it. Both applications are
 * closed at the end, whatever happens.
 */
import type { Page } from 'playwright-core'
import { type EditorDriver, openEditor } from '../layer-editor/editor-driver'
import { chooseRepairTool } from '../layer-editor/repair-driver'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { compare } from './compare'

const RUNS = 5
const MOVES = 40
/** A move's length in image pixels: just under the spacing of the largest brush. */
const MOVE_LENGTH = 50
/**
 * This aim and the next one are just printed beside the results; the limit handed to `compare` is
 * the ratio of 1.5.
 */
const AIM_MS = 8
const APPLY_AIM_MS = 1_000

export async function measure(): Promise<void> {
  const windows = await Promise.all([launchWithService(), launchWithService()])
  try {
    const large = await openWithLargestBrush(windows[0], 4096)
    const small = await openWithLargestBrush(windows[1], 1024)
    await compare(`heal move on 4096² (aim ${AIM_MS} ms) against 1024²`, 1.5, RUNS, {
      ours: () => scriptMsPerMove(large),
      bare: () => scriptMsPerMove(small),
    })

    const { page } = large
    await page.mouse.move(...(await large.toClient([400, 3900])))
    await page.mouse.down()
    await page.mouse.move(...(await large.toClient([3900, 200])), { steps: MOVES })
    // The stroke is already drawn when the watch begins, so the figure belongs to the release of
    // the button alone.
    await printLongestBlock(page, 'the end of a diagonal stroke on 4096²', () => page.mouse.up())
    await printLongestBlock(page, 'applying 4096², with the rebuild', () => applyRepair(large))

    // Set before the clock starts, so that the page already follows the preference when the repair
    // is applied.
    await small.page.emulateMedia({ reducedMotion: 'reduce' })
    const start = performance.now()
    await applyRepair(small)
    const ms = (performance.now() - start).toFixed(0)
    console.log(`applying 1024² with reduced motion (aim ${APPLY_AIM_MS} ms): ${ms} ms`)
  } finally {
    await Promise.all(windows.map((running) => running.close()))
  }
}

async function openWithLargestBrush(running: ApplicationWithService, side: number) {
  const editor = await openEditor(running, { size: { width: side, height: side } })
  await chooseRepairTool(editor, '修复笔')
  // The End key takes a slider to its maximum, so the benchmark need not know the largest brush
  // size.
  await editor.page.getByRole('slider', { name: '笔刷大小' }).press('End')
  return editor
}

async function applyRepair(editor: EditorDriver): Promise<void> {
  await editor.tool('应用位图编辑').click()
  await editor.page.getByText('位图编辑已应用到原图。').waitFor({ timeout: 120_000 })
}

/** Drags in a circle around the image's center and returns the script time per pointer move. */
async function scriptMsPerMove(editor: EditorDriver): Promise<number> {
  const { page, document } = editor
  const center = document.canvas.width / 2
  // The circumference is 40 × 50 = 2000 pixels, so the radius is about 318. Around the center of a
  // 1024² image the circle spans 194 to 830, which fits, and both image sizes get a stroke of the
  // same length.
  const radius = (MOVES * MOVE_LENGTH) / (2 * Math.PI)
  async function moveTo(step: number): Promise<void> {
    const angle = (step / MOVES) * 2 * Math.PI
    const position = [center + radius * Math.cos(angle), center + radius * Math.sin(angle)] as const
    await page.mouse.move(...(await editor.toClient(position)))
  }
  await moveTo(0)
  await page.mouse.down()
  // The clock runs from the first listener of each event to the last.
  const clock = await page.evaluateHandle(() => {
    const clock = { totalMs: 0, listeners: new AbortController() }
    const { signal } = clock.listeners
    // A capturing listener on the window comes first in an event's path and a bubbling one comes
    // last. Subtracting the time in one and adding it in the other leaves the time spent between
    // them, summed over the moves.
    addEventListener(
      'pointermove',
      () => {
        clock.totalMs -= performance.now()
      },
      { signal, capture: true },
    )
    addEventListener(
      'pointermove',
      () => {
        clock.totalMs += performance.now()
      },
      { signal },
    )
    return clock
  })
  for (let step = 1; step <= MOVES; step++) await moveTo(step)
  // Read before the button is released, so the work at the end of the stroke does not count as
  // moves.
  const totalMs = await clock.evaluate(({ listeners, totalMs }) => {
    listeners.abort()
    return totalMs
  })
  await page.mouse.up()
  return totalMs / MOVES
}

/** A block is the gap between two ticks of a timer that should fire every few milliseconds. */
async function printLongestBlock(page: Page, name: string, action: () => Promise<void>) {
  const watch = await page.evaluateHandle(() => {
    let lastTick = performance.now()
    let longestMs = 0
    function tick() {
      longestMs = Math.max(longestMs, performance.now() - lastTick)
      lastTick = performance.now()
    }
    const timer = setInterval(tick)
    return () => {
      clearInterval(timer)
      // Counts the gap still open when the watch stops; otherwise a block lasting until then would
      // be missed.
      tick()
      return longestMs
    }
  })
  await action()
  console.log(`longest block, ${name}: ${(await watch.evaluate((stop) => stop())).toFixed(0)} ms`)
}
