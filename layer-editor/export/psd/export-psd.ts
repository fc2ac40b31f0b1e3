/*
 * Produces a PSD blob in two stages. The layers are rendered here, where the editor lives, and
 * only then is a worker started to assemble the file. A limit exceeded while rendering therefore
 * throws before a worker exists.
 */
import type { Editor } from '../../../engine/editor/create-editor'
import type { LayerDocumentAdapter } from '../../document/adapter'
import { runWorker } from '../run-worker'
import { buildPsdExportRequest, type PsdExportOptions } from './build-psd-export-request'
import type { PsdExportReply } from './worker-messages'

/** Renders the layers on this thread and has a worker write the file. */
export async function exportPsd(
  editor: Editor,
  adapter: LayerDocumentAdapter,
  width: number,
  height: number,
  options?: PsdExportOptions,
): Promise<Blob> {
  const { request, transfers } = await buildPsdExportRequest(
    editor,
    adapter,
    width,
    height,
    options,
  )
  const worker = new Worker(new URL('./psd-export-worker.ts', import.meta.url), { type: 'module' })
  const reply = await runWorker<PsdExportReply>(
    worker,
    request,
    transfers,
    'PSD 导出 Worker 启动失败。',
  )
  // The worker reports a failure as data, which becomes an exception for the caller here.
  if (!reply.ok) throw new Error(reply.error)
  return new Blob([reply.buffer], { type: 'image/vnd.adobe.photoshop' })
}
