import type { Editor } from '../../../engine/editor/create-editor'
import type { LayerDocumentAdapter } from '../../document/adapter'
import { buildPsdExportRequest, type PsdExportOptions } from './build-psd-export-request'
import type { PsdExportReply, PsdExportRequest } from './worker-messages'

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
  const reply = await runWorker(request, transfers)
  if (!reply.ok) throw new Error(reply.error)
  return new Blob([reply.buffer], { type: 'image/vnd.adobe.photoshop' })
}

async function runWorker(
  request: PsdExportRequest,
  transfers: ArrayBuffer[],
): Promise<PsdExportReply> {
  const worker = new Worker(new URL('./psd-export-worker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<PsdExportReply>) => resolve(data)
      // A script that fails to load raises a plain Event, which has no message.
      worker.onerror = ({ message }) => reject(new Error(message || 'PSD 导出 Worker 启动失败。'))
      worker.postMessage(request, transfers)
    })
  } finally {
    worker.terminate()
  }
}
