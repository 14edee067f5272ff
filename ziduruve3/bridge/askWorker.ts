/** A worker serves one request and is then ended. */
export function askWorker<Reply>(worker: Worker, request: object): Promise<Reply> {
  return new Promise<Reply>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<Reply>) => resolve(data)
    worker.onerror = ({ message }) => reject(new Error(message ?? 'The worker did not start'))
    worker.postMessage(request)
  }).finally(() => worker.terminate())
}
