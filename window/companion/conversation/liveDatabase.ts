export type ListenToValue = (
  path: string,
  listener: (value: unknown) => void,
  onRefused: () => void,
) => () => void

/** Loads the database's client at the first use. Nothing is reported after the stop. */
export const listenToLiveValue: ListenToValue = (path, listener, onRefused) => {
  let stopped = false
  let stop: (() => void) | undefined
  import('@window/accounts/firebase/database')
    .then(({ listenToValue }) => {
      if (!stopped) stop = listenToValue(path, listener, onRefused)
    })
    .catch(() => stopped || onRefused())
  return () => {
    stopped = true
    stop?.()
  }
}

/** What has changed unnoticed is reported by the new connection, and only that. */
export async function renewLiveConnection(): Promise<void> {
  const { reconnect } = await import('@window/accounts/firebase/database')
  reconnect()
}
