// @ts-check
// Plain JavaScript, so that unit tests can start the scripts that use it as they stand.

/**
 * Answers the calls of the `HelperProcess` that runs this script.
 * @param {Record<string, (...args: never[]) => unknown>} functions
 * @param {() => Promise<void>} [prepare] Called, and awaited, before each.
 */
export function answerCalls(functions, prepare) {
  process.on('message', async (/** @type {{ id: number, name: string, args: never[] }} */ call) => {
    try {
      await prepare?.()
      process.send?.({ id: call.id, result: await functions[call.name]?.(...call.args) })
    } catch (error) {
      process.send?.({ id: call.id, error })
    }
  })

  // A terminal sends these to the host as well, which may still need this process while it quits.
  for (const signal of ['SIGINT', 'SIGHUP']) process.on(signal, () => {})
  // An ordinary exit waits for native libraries' threads, now and then for ever.
  const end = () => process.kill(process.pid, 'SIGKILL')
  process.on('disconnect', end)
  process.on('uncaughtException', (error) => {
    console.error(error)
    end()
  })
}
