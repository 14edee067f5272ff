import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { resolveConfig, type Settings } from '@shared/config/publicConfig'
import { appFolder, operatingSystem } from '../platform/system/installation'

const readJson = (path: string) => JSON.parse(readFileSync(join(appFolder, path), 'utf8'))

/** The settings recorded by the build are defaults, which the environment overrides. */
export function readLaunchSettings() {
  const overrides = Object.entries(process.env).filter(([name]) => name.startsWith('RIDEVA_'))
  const settings: Settings = {
    ...readJson('.output/settings.json'),
    ...Object.fromEntries(overrides),
  }
  const { version } = readJson('package.json')
  return { settings, config: resolveConfig(settings, { version, build: operatingSystem }) }
}
