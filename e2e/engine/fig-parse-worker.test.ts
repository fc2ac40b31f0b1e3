/*
 * Checks that importing a document in two steps gives the same tree as importing it at once. The
 * worker is bundled in memory and started from a blob inside the running application, so that the
 * application's content policy applies to it. It parses the file fully, then only up to the first
 * page, and is then asked for the second page as a delta. The test applies that delta to the
 * partial snapshot and compares both trees without their ids.
 */
import { join } from 'node:path'
import { build } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import type { SceneNode } from '../../engine/document/records/scene-node'
import type { PopulationDelta } from '../../engine/interchange/fig/file/change-recorder'
import type { GraphSnapshot } from '../../engine/interchange/fig/file/graph-snapshot'
import {
  change,
  documentChanges,
  encodeContainer,
  guid,
  guidPath,
  instance,
  solid,
  zip,
} from '../../engine/interchange/fig/testing/fig-fixture'
import { launchWithService } from '../support/launch-with-service'

/** Bundles the worker, which the application's build lacks because no screen starts it. */
async function bundleWorker(): Promise<{ code: string; moduleIds: string[] }> {
  const entry = join(import.meta.dirname, '../../engine/interchange/fig/file/fig-parse-worker.ts')
  // Nothing is written to disk. The iife format yields one script without imports, as needed by a
  // worker that is not started as a module.
  const result = await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, lib: { entry, formats: ['iife'], name: 'worker' } },
  })
  // Vite may return one result or an array of them, and flattening covers both. A watcher would
  // have no output and is refused.
  const [bundle] = [result].flat()
  if (!bundle || !('output' in bundle)) throw new Error('Expected one bundle')
  return bundle.output[0]
}

/** The tree without its ids, which differ from import to import. */
function outline(nodes: Map<string, SceneNode>, id: string): unknown {
  const { id: _id, parentId: _parent, componentId, childIds, ...fields } = nodes.get(id)!
  const children = childIds.map((childId) => outline(nodes, childId))
  // Override keys can contain node ids, so everything up to the last colon is dropped: "4:opacity"
  // becomes "opacity". Sorting makes their order irrelevant.
  const overrides = Object.keys(fields.overrides).map((key) => key.replace(/^.*:/, ''))
  overrides.sort()
  return { ...fields, overrides, component: nodes.get(componentId ?? '')?.name, children }
}

test("under the application's content policy, snapshot plus delta equal a full import", async () => {
  const [worker, running] = await Promise.all([bundleWorker(), launchWithService()])
  onTestFinished(() => running.close())
  expect(worker.moduleIds.filter((id) => /engine\/(render|editor|view|fonts)\//.test(id))).toEqual(
    [],
  )

  const components = [
    change(1, 'SYMBOL', { children: [change(2, 'STAR')] }),
    change(3, 'SYMBOL', { children: [change(4, 'LINE'), change(5, 'LINE')] }),
    change(6, 'SYMBOL', { children: [instance(7, 1), change(8, 'ELLIPSE')] }),
  ]
  // On the instance of component 6 these swap the inner instance 7 from component 1 to component
  // 3, paint ellipse 8 red and set an opacity on the path of 6 itself.
  const overrides = [
    { guidPath: guidPath(7), overriddenSymbolID: guid(3) },
    { guidPath: guidPath(8), fillPaints: solid(1, 0, 0) },
    { guidPath: guidPath(6), opacity: 0.5 },
  ]
  const file = zip({
    canvas: encodeContainer(documentChanges(components, [instance(9, 6, overrides)])),
  })

  const { full, first, delta } = await running.application.page.evaluate(
    async ({ code, bytes }) => {
      // A worker from a blob URL inherits the page's policy.
      const worker = new Worker(URL.createObjectURL(new Blob([code], { type: 'text/javascript' })))
      const request = <Reply>(message: unknown) =>
        new Promise<Reply>((resolve, reject) => {
          // Each request replaces the handlers of the one before, so a request may only start once
          // the previous reply has arrived.
          worker.onmessage = ({ data }) => (data.error ? reject(data.error) : resolve(data))
          worker.onerror = ({ message }) => reject(message)
          worker.postMessage(message)
        })
      const parse = (message: unknown) => request<{ graph: GraphSnapshot }>(message)
      const { buffer } = Uint8Array.from(bytes)
      // The buffer is copied to the worker, not transferred, which is why it can be sent again
      // below.
      const { graph: full } = await parse(buffer)
      const { graph: first } = await parse({ buffer, options: { populate: 'first-page' } })
      const [pageId] = first.nodes.find(([, { name }]) => name === 'page 2')!
      // Carries only a page id, so it depends on the same worker having just done the partial
      // import.
      const { delta } = await request<{ delta: PopulationDelta }>({ type: 'populate', pageId })
      worker.terminate()
      return { full, first, delta }
    },
    { code: worker.code, bytes: [...new Uint8Array(file)] },
  )

  const nodes = new Map([...first.nodes, ...delta.created])
  // Created nodes are already in the map at this point, so an update may refer to them as well.
  for (const [id, changes] of delta.updated) Object.assign(nodes.get(id)!, changes)
  for (const id of delta.deleted) nodes.delete(id)
  // An empty delta would mean that the first import had left nothing out, and the comparison would
  // prove little.
  expect(delta.created).toHaveLength(4)
  expect(nodes.size).toBe(full.nodes.length)
  expect(outline(nodes, first.rootId)).toEqual(outline(new Map(full.nodes), full.rootId))
})
