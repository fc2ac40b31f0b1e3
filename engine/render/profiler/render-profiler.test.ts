/*
 * Exercises the profiler with a clock that moves only when told to and a WebGL context whose query
 * results are set by hand, so times and counts can be checked exactly. The first tests drive
 * `RenderProfiler` directly through frames, phases, GPU queries and a capture. The last group
 * renders a small scene with a real renderer, to check what it reports to the profiler and that
 * destroying it frees the profiler's library objects.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { loadGraphicsLibrary } from '../library/graphics-library'
import { createRasterRenderer, createScene, fill, RED } from '../testing/scene-fixture'
import { trackLibraryObjects } from '../testing/track-library-objects'
import { RenderProfiler } from './render-profiler'

const library = await loadGraphicsLibrary()

/** A WebGL context whose timer queries finish when the test gives them a result. */
function scriptedGl() {
  // Deleted queries stay in the list with a mark, so its length is the number ever created.
  const queries: { nanoseconds?: number; deleted?: boolean }[] = []
  type Query = (typeof queries)[number]
  const gl = {
    queries,
    disjoint: false,
    QUERY_RESULT: 1,
    QUERY_RESULT_AVAILABLE: 2,
    // An empty object is enough to make the timer treat the extension as present, since the fake
    // ignores the constants read from it.
    getExtension: () => ({}),
    getParameter: () => gl.disjoint,
    // The stored object itself is returned, so setting its `nanoseconds` later completes the query
    // that the timer holds.
    createQuery: () => queries[queries.push({}) - 1],
    beginQuery: vi.fn(),
    endQuery: vi.fn(),
    deleteQuery: (query: Query) => Object.assign(query, { deleted: true }),
    getQueryParameter: ({ nanoseconds }: Query, name: number) =>
      name === gl.QUERY_RESULT ? nanoseconds : nanoseconds !== undefined,
    drawArrays: vi.fn(),
  }
  return gl
}

function setUp() {
  const clock = { time: 1000 }
  const gl = scriptedGl()
  const profiler = new RenderProfiler(library, gl as never, () => clock.time)
  // Time passes only inside a frame, so from the second frame on the frame time equals the CPU
  // time.
  const runFrame = (cpuTime = 1) => {
    profiler.beginFrame()
    clock.time += cpuTime
    profiler.endFrame()
  }
  return { clock, gl, profiler, runFrame }
}

test('statistics cover the last 120 frames', () => {
  const { profiler, runFrame } = setUp()
  profiler.setVisible(true)
  runFrame(90)
  // The first frame has no predecessor, so its frame time is 0 and the rate is reported as 0
  // instead of dividing by zero.
  expect(profiler.stats).toMatchObject({ frameTime: 0, smoothedFps: 0, maxCpuTime: 90 })
  // These 120 frames push the one of 90 ms out of the ring buffer. The mean is (60 * 10 + 60 * 30)
  // / 120 = 20 ms, hence 50 frames per second. No query finishes, so the GPU average is NaN.
  for (let frame = 0; frame < 120; frame++) runFrame(frame < 60 ? 10 : 30)
  expect(profiler.stats).toMatchObject({
    minCpuTime: 10,
    maxCpuTime: 30,
    avgCpuTime: 20,
    smoothedFps: 50,
    avgGpuTime: Number.NaN,
  })
  const history = profiler.stats.history().map(({ cpuTime }) => cpuTime)
  expect(history).toEqual([...Array(60).fill(10), ...Array(60).fill(30)])
})

test('phases keep a moving average and appear in the performance timeline', () => {
  const { clock, profiler } = setUp()
  profiler.setVisible(true)
  for (const duration of [10, 20]) profiler.measure('layout:page', () => (clock.time += duration))
  // An end without a begin must leave the average as it is.
  profiler.endPhase('layout:page')
  expect(profiler.phases.averages.get('layout:page')).toBe(10.5)
  // The second run starts at 1000 + 10, when the first has ended.
  expect(performance.getEntriesByName('layout:page').at(-1)).toMatchObject({
    startTime: 1010,
    duration: 20,
    detail: { devtools: { track: 'Renderer', color: 'secondary-dark' } },
  })
})

test('the GPU timer keeps at most four queries, discards disjoint results and leaks none', () => {
  const { gl, profiler, runFrame } = setUp()
  profiler.setVisible(true)
  // No result arrives, so the last two frames find four queries pending and start none.
  for (let frame = 0; frame < 6; frame++) runFrame()
  expect(gl.queries).toHaveLength(4)

  gl.queries[0]!.nanoseconds = 2_500_000
  // This frame begins with four queries pending and adds none, then its poll frees the first one.
  runFrame()
  expect(profiler.stats.gpuTime).toBe(2.5)

  gl.queries[1]!.nanoseconds = 9_000_000
  gl.disjoint = true
  // With three pending, this frame creates a fifth query. The disjoint flag makes the poll delete
  // the second without using its 9 ms, so the last valid time remains.
  runFrame()
  expect(profiler.stats.gpuTime).toBe(2.5)
  expect(gl.queries.map(({ deleted = false }) => deleted)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])

  // Destroying in the middle of a frame must also end and delete the query that is still active.
  profiler.beginFrame()
  profiler.destroy()
  expect(gl.endQuery).toHaveBeenCalledTimes(gl.beginQuery.mock.calls.length)
  expect(gl.queries.every(({ deleted }) => deleted)).toBe(true)
})

test('a capture counts draw calls while disabled and exports nested nodes', () => {
  const { clock, gl, profiler } = setUp()
  const { drawArrays } = gl
  expect([profiler.endCapture(), profiler.exportSpeedscope()]).toEqual([null, null])

  profiler.beginCapture()
  // Nothing is open yet, so this end must be ignored.
  profiler.endNode(0)
  profiler.beginNode('0:1', 'Card', 'FRAME', false)
  // The counter stands at 0 before the first dot and at 1 before the second, so each dot is
  // credited with one draw call.
  for (const drawCallsAtStart of [0, 1]) {
    clock.time += 1
    profiler.beginNode('0:2', 'Dot', 'ELLIPSE', false)
    gl.drawArrays(4, 0, 3)
    clock.time += 3
    profiler.endNode(drawCallsAtStart)
  }
  profiler.endNode(0)
  // The card lasts 8 ms; without its two dots of 3 ms each, 2 ms are its own.
  const dot = { depth: 1, selfTime: 3, drawCalls: 1 }
  expect(profiler.endCapture()?.rootProfiles).toMatchObject([
    { selfTime: 2, drawCalls: 2, children: [dot, dot] },
  ])
  // Ending the capture must put the original function back, not leave a wrapper.
  expect(gl.drawArrays).toBe(drawArrays)
  expect(drawArrays).toHaveBeenLastCalledWith(4, 0, 3)

  const { shared, profiles } = JSON.parse(profiler.exportSpeedscope()!)
  // Both dots have the same id and name, so they share one frame entry.
  expect(shared.frames).toEqual([{ name: 'Card (0:1)' }, { name: 'Dot (0:2)' }])
  expect(profiles[0]).toMatchObject({ type: 'evented', endValue: 8 })
  // Each event is listed as its type, time and frame index.
  expect(profiles[0].events.map(Object.values)).toEqual([
    ['O', 0, 0],
    ['O', 1, 1],
    ['C', 4, 1],
    ['O', 5, 1],
    ['C', 8, 1],
    ['C', 8, 0],
  ])
})

describe('fed by a renderer', () => {
  const { graph, pageId } = createScene({ type: 'RECTANGLE', fills: [fill(RED)] })

  test('a disabled profiler stores modes and counts without reading the clock', async () => {
    // The mock is there to show that the clock is never read.
    const now = vi.fn(() => 0)
    const renderer = Object.assign(await createRasterRenderer(50, { now }), { pageId })
    onTestFinished(() => renderer.destroy())
    const { stats } = renderer.profiler
    renderer.render(graph, new Set())
    expect([stats.scenePictureMode, stats.scenePictureMissReason]).toEqual([
      'record',
      'missing-picture',
    ])
    renderer.render(graph, new Set())
    // The unchanged scene is replayed from its picture, and no frame enters the history while the
    // profiler is disabled.
    expect(stats).toMatchObject({ scenePictureCacheHit: true, totalNodes: 1, bufferCount: 0 })
    expect(now).not.toHaveBeenCalled()
  })

  test('a visible profiler times the phases, and destroy frees its display', async () => {
    const liveObjects = trackLibraryObjects(library)
    const renderer = Object.assign(await createRasterRenderer(50), { pageId })
    renderer.profiler.toggle()
    renderer.render(graph, new Set())
    renderer.render(graph, new Set())
    // The first render records the picture and the second replays it, so both phases appear.
    const phases = ['scene', 'recordPicture', 'drawPicture', 'sectionTitles', 'rulers', 'flush']
    expect([...renderer.profiler.phases.averages.keys()]).toEqual(
      expect.arrayContaining(['frame', ...phases.map((phase) => `render:${phase}`)]),
    )
    renderer.destroy()
    expect(liveObjects()).toEqual([])
  })
})
