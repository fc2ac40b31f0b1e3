/** Posts one request, waits for the response and terminates the worker. */
export async function runWorker<Response>(
  worker: Worker,
  request: unknown,
  transfers: ArrayBuffer[],
  startFailureMessage: string,
): Promise<Response> {
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<Response>) => resolve(data)
      // A script that fails to load raises a plain Event, which has no message.
      worker.onerror = ({ message }) => reject(new Error(message || startFailureMessage))
      worker.postMessage(request, transfers)
    })
  } finally {
    worker.terminate()
  }
}
