/*
 * Draws a panel of text rows, phase averages and a bar graph of recent frames from the statistics
 * it is handed. Each draw first builds the text lines, because their number decides the panel's
 * height, then paints the background and works downwards over it. The graph and its legend appear
 * once a frame has been recorded. One fill paint serves boxes and text alike, so the helpers set
 * its color before every use. The paints and the font are library objects that live until
 * `destroy`.
 */
import type { Canvas, Font, Paint, Typeface } from 'canvaskit-wasm'
import type { BoundsRect, Point } from '../../document/records/point'
import { rulerThickness } from '../../document/records/state/overlay-style'
import { deleteAll } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { createPaint } from '../paint/paints'
import { withDash } from '../paint/stroke-paint'
import type { FrameStats } from './frame-stats'

type Rgba = readonly [number, number, number, number]

const PANEL_COLOR: Rgba = [0.1, 0.1, 0.1, 0.85]
const GRAPH_COLOR: Rgba = [0.05, 0.05, 0.05, 0.5]
const BUDGET_LINE_COLOR: Rgba = [1, 1, 1, 0.3]
const TEXT_COLOR: Rgba = [0.9, 0.9, 0.9, 1]
const DIM_COLOR: Rgba = [0.55, 0.55, 0.55, 1]
const GREEN: Rgba = [0.3, 0.85, 0.4, 1]
const YELLOW: Rgba = [1, 0.85, 0.2, 1]
const RED: Rgba = [1, 0.3, 0.3, 1]
const BLUE: Rgba = [0.4, 0.6, 1, 1]

const FONT_SIZE = 10
const LINE_HEIGHT = 13
const MARGIN = 6
const COLUMN_WIDTH = 130
const PANEL_RADIUS = 4
/**
 * The 120 frames of history at a pitch of 2.5 fill the width of 300 exactly. Times of `maxMs` and
 * above reach the full height.
 */
const GRAPH = { width: 300, height: 40, radius: 2, barWidth: 2, barPitch: 2.5, maxMs: 50 }
/**
 * `characterWidth` is an estimate that spares measuring the labels, so a change of the font size
 * calls for a new value.
 */
const LEGEND = { swatchSize: 6, labelOffset: 9, characterWidth: 5.5, gap: 10, rise: 2 }
const LEGEND_ITEMS = Object.entries({ '60fps': GREEN, '30fps': YELLOW, slow: RED, GPU: BLUE })

/**
 * One frame at 60 frames per second, 1000 / 60; the dashed line marks it.
 */
const FRAME_BUDGET_MS = 16.67
const BUDGET_LINE_DASH = [3, 3]
const MAX_60_FPS_MS = 16.7
const MAX_30_FPS_MS = 33.3
const MIN_LISTED_PHASE_MS = 0.01
/**
 * Names without their `render:` prefix, in the order in which they are listed on the panel.
 */
const LISTED_PHASES = [
  'scene',
  'drawPicture',
  'recordPicture',
  'volatile',
  'sectionTitles',
  'componentLabels',
  'selection',
  'rulers',
  'flush',
]

/** The profiler's panel in the top-left corner of the canvas, in screen coordinates. */
export class ProfilerHud {
  private readonly fillPaint: Paint
  private readonly linePaint: Paint
  private readonly font: Font

  constructor(
    private readonly library: GraphicsLibrary,
    typeface: Typeface | null,
  ) {
    this.fillPaint = createPaint(library, 'Fill')
    this.linePaint = createPaint(library, 'Stroke')
    this.linePaint.setStrokeWidth(1)
    this.linePaint.setColorComponents(...BUDGET_LINE_COLOR)
    this.font = new library.Font(typeface, FONT_SIZE)
  }

  setTypeface(typeface: Typeface): void {
    this.font.setTypeface(typeface)
  }

  draw(
    canvas: Canvas,
    stats: FrameStats,
    phaseAverages: ReadonlyMap<string, number>,
    showRulers: boolean,
  ): void {
    // With four rows, no phases and some history, the height is 4 * 13 + (6 + 40 + 13) + 2 * 6 =
    // 123.
    const rows = statRows(stats)
    const phases = phaseLines(phaseAverages)
    const textHeight = (rows.length + phases.length) * LINE_HEIGHT
    const historyHeight = stats.bufferCount > 0 ? MARGIN + GRAPH.height + LINE_HEIGHT : 0
    // The panel moves right and down by the rulers' thickness so that it does not cover them.
    const origin = (showRulers ? rulerThickness : 0) + MARGIN
    const width = GRAPH.width + 2 * MARGIN
    const height = textHeight + historyHeight + 2 * MARGIN
    this.fillRect(canvas, { x: origin, y: origin, width, height }, PANEL_COLOR, PANEL_RADIUS)

    const x = origin + MARGIN
    let y = origin + MARGIN
    for (const [left, right] of rows) {
      // Text is placed by its baseline, so `y` advances before each line is drawn.
      y += LINE_HEIGHT
      this.drawText(canvas, left, { x, y }, TEXT_COLOR)
      this.drawText(canvas, right, { x: x + COLUMN_WIDTH, y }, TEXT_COLOR)
    }
    for (const line of phases) {
      y += LINE_HEIGHT
      this.drawText(canvas, line, { x, y }, DIM_COLOR)
    }
    if (historyHeight === 0) return
    this.drawGraph(canvas, stats, { x, y: y + MARGIN })
    // The baseline lies 57 below the last text line, which is 11 below the bottom of the graph.
    this.drawLegend(canvas, { x, y: y + historyHeight - LEGEND.rise })
  }

  destroy(): void {
    deleteAll([this.fillPaint, this.linePaint, this.font])
  }

  private drawGraph(canvas: Canvas, stats: FrameStats, topLeft: Point): void {
    const { width, height, radius, barWidth, barPitch } = GRAPH
    this.fillRect(canvas, { ...topLeft, width, height }, GRAPH_COLOR, radius)
    const right = topLeft.x + width
    const bottom = topLeft.y + height
    const drawBar = (x: number, ms: number, color: Rgba) => {
      const bar = barHeight(ms)
      this.fillRect(canvas, { x, y: bottom - bar, width: barWidth, height: bar }, color)
    }
    // The newest bar starts one pitch left of the right edge, and older ones extend to the left. A
    // short history therefore leaves its gap on the left.
    stats.history().forEach(({ cpuTime, gpuTime }, index, { length }) => {
      // A frame without CPU time draws nothing, but its slot stays empty and the other bars keep
      // their places.
      if (cpuTime <= 0) return
      const x = right - (length - index) * barPitch
      drawBar(x, cpuTime, cpuBarColor(cpuTime))
      // The comparison is false for NaN, so a frame without a GPU result gets no blue bar. The
      // blue bar is painted over the CPU bar and hides it where they overlap.
      if (gpuTime > 0) drawBar(x, gpuTime, BLUE)
    })
    // The line runs 16.67 / 50 * 40, or about 13.3, above the bottom.
    const budgetY = bottom - barHeight(FRAME_BUDGET_MS)
    withDash(this.library, this.linePaint, BUDGET_LINE_DASH, 0, () =>
      canvas.drawLine(topLeft.x, budgetY, right, budgetY, this.linePaint),
    )
  }

  private drawLegend(canvas: Canvas, { x, y: baseline }: Point): void {
    const { swatchSize: size, labelOffset, characterWidth, gap } = LEGEND
    for (const [label, color] of LEGEND_ITEMS) {
      // The swatch reaches from 5 above the baseline to 1 below it, which centers it roughly on
      // the small text.
      this.fillRect(canvas, { x, y: baseline + 1 - size, width: size, height: size }, color)
      x += labelOffset
      this.drawText(canvas, label, { x, y: baseline }, DIM_COLOR)
      // For `60fps`, `x` advances by 9 + 5 * 5.5 + 10 = 46.5 in total.
      x += label.length * characterWidth + gap
    }
  }

  private fillRect(canvas: Canvas, box: BoundsRect, color: Rgba, radius = 0): void {
    const rect = this.library.XYWHRect(box.x, box.y, box.width, box.height)
    this.fillPaint.setColorComponents(...color)
    // A radius of 0 gives square corners, so bars and swatches share this path with the rounded
    // panel.
    canvas.drawRRect(this.library.RRectXY(rect, radius, radius), this.fillPaint)
  }

  private drawText(canvas: Canvas, text: string, { x, y }: Point, color: Rgba): void {
    this.fillPaint.setColorComponents(...color)
    canvas.drawText(text, x, y, this.fillPaint, this.font)
  }
}

function formatMs(ms: number, decimals = 1): string {
  return `${ms.toFixed(decimals)}ms`
}

/**
 * An average GPU time that is zero or NaN is shown as `n/a`. The last row shows the recording time
 * for a frame that recorded the scene picture and the drawing time otherwise.
 */
function statRows(stats: FrameStats): [left: string, right: string][] {
  return [
    [
      `FPS: ${Math.round(stats.smoothedFps)} (${formatMs(stats.avgFrameTime)})`,
      `Nodes: ${stats.totalNodes} (${stats.culledNodes} culled)`,
    ],
    [`CPU: ${formatMs(stats.avgCpuTime)}`, `Draws: ${stats.drawCalls}`],
    [
      `GPU: ${stats.avgGpuTime > 0 ? formatMs(stats.avgGpuTime) : 'n/a'}`,
      `Cache: ${stats.scenePictureCacheHit ? 'HIT' : 'MISS'}`,
    ],
    [
      stats.scenePictureMode === 'record'
        ? `record: ${formatMs(stats.scenePictureRecordTime)}`
        : `picture: ${formatMs(stats.scenePictureDrawTime)}`,
      `flush: ${formatMs(stats.flushTime)}`,
    ],
  ]
}

/**
 * The heading counts as a line in the panel's height, and it is left out when no phase exceeds the
 * threshold.
 */
function phaseLines(averages: ReadonlyMap<string, number>): string[] {
  const lines = LISTED_PHASES.flatMap((phase) => {
    const average = averages.get(`render:${phase}`) ?? 0
    return average > MIN_LISTED_PHASE_MS ? [`  ${phase}: ${formatMs(average, 2)}`] : []
  })
  return lines.length > 0 ? ['Phases:', ...lines] : []
}

function barHeight(ms: number): number {
  // 25 ms gives a bar of 20; 80 ms is clamped to 40 so that it stays inside the graph.
  return Math.min(ms / GRAPH.maxMs, 1) * GRAPH.height
}

function cpuBarColor(ms: number): Rgba {
  // Both limits are exclusive: exactly 16.7 ms is yellow and exactly 33.3 ms is red.
  if (ms < MAX_60_FPS_MS) return GREEN
  return ms < MAX_30_FPS_MS ? YELLOW : RED
}
