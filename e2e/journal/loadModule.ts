import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { build, type Rolldown } from 'vite'
import { alias } from '../../vite.config.ts'

/** Bundles one source file into a script that sets the global `name` to the file's exports. */
export async function bundleModule(path: string, name: string): Promise<string> {
  const entry = join(import.meta.dirname, '../..', path)
  const [bundle] = (await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias },
    build: { write: false, lib: { entry, name, formats: ['iife'] } },
  })) as Rolldown.RolldownOutput[]
  if (!bundle) throw new Error(`${path} gave no bundle`)
  return bundle.output[0].code
}

/** For code that needs a real browser but not the application around it. */
export async function loadModule(page: Page, path: string, name: string): Promise<void> {
  // Evaluated, because the application's pages refuse a script element with inline code.
  await page.evaluate(`${await bundleModule(path, name)}; void (globalThis.${name} = ${name})`)
}
