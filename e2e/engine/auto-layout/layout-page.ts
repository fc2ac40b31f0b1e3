// The worker's dependency is imported here too: the dev server does not scan workers.
import 'taffy-layout/wasm'
import type { SceneNode } from '../../../engine/document/records/scene-node'

declare global {
  /** Returns the nodes after the first layout, and after each frame was laid out once more. */
  var layOutInWorker: (nodes: SceneNode[]) => Promise<[SceneNode[], SceneNode[]]>
}

window.layOutInWorker = (nodes) =>
  new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./layout-worker.ts', import.meta.url), { type: 'module' })
    worker.onerror = reject
    worker.onmessage = ({ data }: MessageEvent<'ready' | [SceneNode[], SceneNode[]]>) => {
      if (data === 'ready') return worker.postMessage(nodes)
      worker.terminate()
      resolve(data)
    }
  })
