/*
 * Runs `settlePreferences` on a temporary file and checks that the wanted settings are merged in
 * while stored ones survive, at every depth.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { temporaryFolder } from '@host/disk/testing/temporaryFolder'
import { expect, test } from 'vitest'
import { settlePreferences } from './preferences'

const lasting = { durable_storage: { 'http://rideva-assets.localhost:80,*': { setting: 1 } } }

test.each([
  ['a new profile', null, {}],
  ['an unreadable one', '{', {}],
  ['an empty one', 'null', {}],
  [
    'one that an earlier release made',
    '{"zoom":2,"profile":{"name":"A","content_settings":{"exceptions":{"images":{}}}}}',
    { zoom: 2, profile: { name: 'A', content_settings: { exceptions: { images: {} } } } },
  ],
])('the journal may stay on a nearly full disk in %s', async (_, stored, kept) => {
  const path = join(temporaryFolder(), 'Preferences')
  // For a new profile no file is written, so reading fails. The text `null` does parse, but is no
  // group, and both begin from an empty object.
  if (stored) await writeFile(path, stored)
  await settlePreferences(path)
  const settled = JSON.parse(await readFile(path, 'utf8'))
  expect(settled).toMatchObject({ ...kept, signin: { allowed: false } })
  expect(settled.profile.content_settings.exceptions).toMatchObject(lasting)
})
