import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { OperatingSystem } from '@shared/channels/app'

/** The host runs from `.output/host`, where all of its scripts lie side by side. */
export const appFolder = resolve(fileURLToPath(import.meta.url), '../../..')

export const operatingSystem: OperatingSystem =
  process.platform === 'darwin' || process.platform === 'win32' ? process.platform : 'linux'
