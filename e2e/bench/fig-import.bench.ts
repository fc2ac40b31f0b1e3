import { importFigDocument } from '../../engine/interchange/fig/file/import-document'
import {
  change,
  documentChanges,
  guid,
  guidPath,
  instance,
  solid,
} from '../../engine/interchange/fig/testing/fig-fixture'
import { compare, elapsedMs } from './compare'

const RUNS = 5

/** Each instance overrides a text and a fill; every fourth also swaps a nested instance. */
function timeImport(count: number): number {
  const components = [
    change(1, 'SYMBOL', { children: [change(2, 'STAR')] }),
    change(3, 'SYMBOL', { children: [change(4, 'ELLIPSE')] }),
    change(5, 'SYMBOL', { children: [instance(6, 1), change(7, 'TEXT'), change(8, 'RECTANGLE')] }),
  ]
  const instances = Array.from({ length: count }, (_, index) =>
    instance(100 + index, 5, [
      { guidPath: guidPath(7), textData: { characters: `Label ${index}` } },
      { guidPath: guidPath(8), fillPaints: solid(1, 0, index / count) },
      ...(index % 4 === 0 ? [{ guidPath: guidPath(6), overriddenSymbolID: guid(3) }] : []),
    ]),
  )
  const changes = documentChanges([...components, ...instances])
  return elapsedMs(() => importFigDocument(changes))
}

export async function measure(): Promise<void> {
  await compare('Import of 8,000 instances with overrides / of 2,000', 4, RUNS, {
    ours: () => timeImport(8000),
    bare: () => timeImport(2000),
  })
}
