/** No service answers the host with more. */
const MOST_BYTES = 16 * 1024 * 1024

/** A compressed reply of some megabytes may unfold to more than the computer's memory. */
export async function replyText({ body }: Response): Promise<string> {
  const chunks: Uint8Array[] = []
  let received = 0
  for await (const chunk of body ?? []) {
    received += chunk.length
    if (received > MOST_BYTES) throw new Error('The reply is too long')
    chunks.push(chunk)
  }
  return new TextDecoder().decode(Buffer.concat(chunks))
}
