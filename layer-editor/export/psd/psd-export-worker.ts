/*
 * Writes a PSD from the posted request and transfers the finished buffer back without copying.
 */
import type { PsdExportRequest } from './worker-messages'
import { writePsdFile } from './write-psd-file'

self.addEventListener('message', ({ data }: MessageEvent<PsdExportRequest>) => {
  const reply = writePsdFile(data)
  self.postMessage(reply, { transfer: reply.ok ? [reply.buffer] : [] })
})
