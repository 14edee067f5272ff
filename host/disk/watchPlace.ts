import { stat } from 'node:fs/promises'

/** Tells whether the path still leads to this folder, and not to a new one that was made in its place. */
export function watchPlace(path: string): () => Promise<boolean> {
  const identify = () =>
    stat(path).then(
      ({ dev, ino }) => `${dev}/${ino}`,
      () => 'missing',
    )
  const first = identify()
  return async () => (await identify()) === (await first)
}
