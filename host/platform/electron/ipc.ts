/** The IPC channels that carry the bridge between the preload script and the host. */
export const IPC = {
  invoke: 'rideva:invoke',
  send: 'rideva:send',
  openLink: 'rideva:openLink',
  message: 'rideva:message',
}

/** A failure travels as a value, since Electron would put its own words before the message. */
export type InvokeOutcome = { result: unknown } | { error: string }
