import { expect, test } from 'vitest'
import { loadGraphicsLibrary } from '../library/graphics-library'
import { BLACK, createRasterRenderer, createScene, fill } from '../testing/scene-fixture'

// This test has a file of its own because the heap never shrinks: room that other tests had freed
// would hide a leak.
test('the WebAssembly heap is no larger after 60 renderers have drawn text than after 10', async () => {
  const library = await loadGraphicsLibrary()
  const { graph, pageId } = createScene({ type: 'TEXT', text: '秋 Autumn', fills: [fill(BLACK)] })

  async function heapSizeAfter(renderers: number): Promise<number> {
    for (let count = 0; count < renderers; count++) {
      const renderer = await createRasterRenderer(100)
      renderer.pageId = pageId
      renderer.render(graph, new Set())
      renderer.destroy()
    }
    const probe = library.Malloc(Uint8Array, 1)
    const { byteLength } = probe.toTypedArray().buffer
    library.Free(probe)
    return byteLength
  }

  const afterTen = await heapSizeAfter(10)
  expect(await heapSizeAfter(50)).toBe(afterTen)
})
