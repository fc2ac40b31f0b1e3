/*
 * Runs in a worker: passes each incoming message to one request handler and posts the replies
 * back, transferring the buffers listed with them.
 */
import { createFigRequestHandler, type FigWorkerRequest } from './request-handler'

const handleRequest = createFigRequestHandler((reply, transfer) => {
  self.postMessage(reply, { transfer })
})

self.addEventListener('message', ({ data }: MessageEvent<FigWorkerRequest>) => handleRequest(data))
