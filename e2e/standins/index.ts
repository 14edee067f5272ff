import { test as base } from '../harness'
import { startStandIns, type StandIns } from './standIns'

export { expect } from '../harness'
export type { StandIns }

/** As the harness's `test`, with every installation pointed at the test's own stand-ins. */
export const test = base.extend<{ standIns: StandIns }>({
  standIns: async ({}, use) => {
    const standIns = await startStandIns()
    await use(standIns)
    await standIns.server.close()
  },

  launch: async ({ launch, standIns }, use) => {
    await use((options) => launch({ ...options, env: { ...standIns.env, ...options?.env } }))
  },
})
