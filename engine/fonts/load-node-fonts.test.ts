/*
 * Checks which fallback scripts a text node needs and what loading the fonts of a subtree reports.
 * Both tests work on the shared font manager, set up once beforehand, because only a loaded face
 * can tell which characters it lacks. The second test also inspects the manager after the load.
 */
import { beforeAll, expect, test } from 'vitest'
import { createSceneNode } from '../document/records/create-scene-node'
import { nextNodeId } from '../document/records/node-id'
import type { NodeChanges } from '../document/records/scene-node'
import { requiredFallbackScripts } from './fallback/fallback-scripts'
import { fontManager } from './font-manager'
import { loadNodeFonts } from './load-node-fonts'
import { loadTestFonts } from './testing/test-fonts'

const text = (fields: NodeChanges) => createSceneNode(nextNodeId, 'TEXT', fields)

beforeAll(loadTestFonts)

test.each<[NodeChanges, string[]]>([
  [{ text: 'abc 😀' }, []],
  [{ text: '国' }, ['cjk-sc']],
  [{ text: '国萬' }, ['cjk-tc']],
  [{ text: '国萬', textLanguage: 'ja_JP' }, ['cjk-jp']],
  [{ text: '国か한م', textLanguage: 'zh-Hant' }, ['arabic', 'cjk-tc', 'cjk-jp', 'cjk-kr']],
  [
    { text: 'a国', styleRuns: [{ start: 1, length: 1, style: { fontFamily: 'Noto Sans SC' } }] },
    [],
  ],
  [{ text: '国', fontFamily: 'Not loaded' }, []],
])('%j needs the fallback scripts %j', (fields, scripts) => {
  expect(requiredFallbackScripts(text(fields))).toEqual(scripts)
})

test('loads the faces and fallbacks of a subtree and reports those it cannot find', async () => {
  // The empty family resolves to the default, so the node asks for Inter Bold and its italic run,
  // which inherits weight 700, for Inter Bold Italic.
  const child = text({
    text: 'aم',
    fontFamily: '',
    fontWeight: 700,
    styleRuns: [{ start: 0, length: 1, style: { italic: true } }],
  })
  const frame = createSceneNode(nextNodeId, 'FRAME', { childIds: ['gone', child.id] })
  const graph = { getNode: (id: string) => [frame, child].find((node) => node.id === id) }

  // The unknown child id is left out of the nodes. One failed face makes the result incomplete,
  // even though the Arabic fallback loads.
  expect(await loadNodeFonts(graph, [frame.id])).toEqual({
    failedKeys: [['Inter', 'Bold Italic']],
    isComplete: false,
    nodes: [frame, child],
  })
  expect(fontManager.isStyleLoaded('Inter', 'Bold')).toBe(true)
  expect(fontManager.getArabicFallbackFamilies()).toEqual(['Noto Naskh Arabic'])
})
