import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { resolveConfig, type Settings } from '@shared/config/publicConfig'
import { appFolder, operatingSystem } from '../platform/system/installation'

const readJson = (path: string) => JSON.parse(readFileSync(join(appFolder, path), 'utf8'))

/** What is no address counts as not named: a slip in `.env` must not keep the journal shut. */
function isReadable([name, value]: [string, string | undefined]): boolean {
  if (!value || !name.endsWith('_URL')) return true
  if (URL.canParse(value) && /^https?:/i.test(value)) return true
  console.error(`${name} is left out, since it is no web address`)
  return false
}

/** The settings recorded by the build are defaults, which the environment overrides. */
export function readLaunchSettings() {
  const overrides = Object.entries(process.env).filter(([name]) => name.startsWith('RIDEVA_'))
  const given: Settings = {
    ...readJson('.output/settings.json'),
    ...Object.fromEntries(overrides),
  }
  const settings: Settings = Object.fromEntries(Object.entries(given).filter(isReadable))
  const { version } = readJson('package.json')
  return { settings, config: resolveConfig(settings, { version, build: operatingSystem }) }
}
