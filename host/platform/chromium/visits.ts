import { rm } from 'node:fs/promises'
import { join } from 'node:path'

const KEPT_IN = [
  'Default/History',
  'Default/History-journal',
  'Default/Favicons',
  'Default/Favicons-journal',
  'Default/Sessions',
  'segmentation_platform',
]

/**
 * The browser notes for months which addresses were open. Those of searches hold their words, which would
 * outlast the journal when it is deleted. A browser that is still ending may hold a file, which then goes at
 * the next start.
 */
export async function forgetVisits(profile: string): Promise<void> {
  await Promise.allSettled(
    KEPT_IN.map((path) => rm(join(profile, path), { recursive: true, force: true })),
  )
}
