import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { LaunchOptions } from '@playwright/test'

/** The installed browser: Playwright's own downloads are never needed. */
export function browserOptions(): LaunchOptions {
  const onPath = (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => ['chromium', 'chromium-browser'].map((name) => join(folder, name)))
  const executablePath = process.env.RIDEVA_BROWSER ?? onPath.find((path) => existsSync(path))
  return executablePath ? { executablePath } : { channel: 'chrome' }
}
