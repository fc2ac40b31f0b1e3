/*
 * Measures how the time to switch the editor to its other view grows with the number of layers,
 * 2,000 against 500. Each sample seeds and opens a new document in the same application, and the
 * clock then runs inside the page for the switch alone.
 */
import type { LayerNodeSeed } from '../../local-service/layers/seed-document'
import { EditorDriver } from '../layer-editor/editor-driver'
import { launchWithService } from '../support/launch-with-service'
import { compare } from './compare'

const RUNS = 3

export async function measure(): Promise<void> {
  const running = await launchWithService()
  const timeSwitch = async (layerCount: number) => {
    const document = await running.service.control.seedLayerDocument({
      separated: true,
      nodes: Array.from({ length: layerCount }, (_, index) => rectangle(index)),
    })
    const editor = new EditorDriver(running, document)
    await editor.open()
    return editor.page.evaluate(timeViewSwitch)
  }
  try {
    await compare('Switching views with 2,000 layers / with 500', 5, RUNS, {
      ours: () => timeSwitch(2000),
      bare: () => timeSwitch(500),
    })
  } finally {
    await running.close()
  }
}

function rectangle(index: number): LayerNodeSeed {
  // Fifty columns at a pitch of 16 pixels with boxes of 12, so the layers never overlap; 2,000 of
  // them fill 40 rows.
  const position = { x: (index % 50) * 16, y: Math.floor(index / 50) * 16 }
  return {
    id: `layer-${index}`,
    type: 'rectangle',
    fill: '#2060A0',
    ...position,
    width: 12,
    height: 12,
  }
}

/** Runs in the page. Ends when the frame that shows the other view is drawn. */
async function timeViewSwitch(): Promise<number> {
  const start = performance.now()
  document.querySelector<HTMLElement>('button[aria-label="选择原图"]')!.click()
  while (!document.querySelector('.canvas-host[data-current="true"]')) {
    await new Promise(requestAnimationFrame)
  }
  // The loop can end before the frame with the new view is painted, hence the further frames.
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  return performance.now() - start
}
