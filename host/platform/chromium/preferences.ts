import { readFile } from 'node:fs/promises'
import { isDeepStrictEqual } from 'node:util'
import { writeAtomically } from '../../disk/writeAtomically'
import { ORIGIN } from './loopbackServer'

interface Preferences {
  [name: string]: unknown
}

const PREFERENCES: Preferences = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  safebrowsing: { enabled: false },
  signin: { allowed: false },
  // The menu's enhanced spell check, which sends what is typed to Google. Whoever wants it is asked anew.
  spellcheck: { use_spelling_service: false },
  // They would name a frame's title and the loopback address on every printed page.
  printing: { print_header_footer: false },
  // On a nearly full disk the browser deletes the databases of every site but these.
  profile: {
    content_settings: { exceptions: { durable_storage: { [`${ORIGIN}:80,*`]: { setting: 1 } } } },
  },
}

const isGroup = (value: unknown): value is Preferences =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function withPreferences(stored: Preferences, wanted: Preferences): Preferences {
  const merged = { ...stored }
  for (const [name, value] of Object.entries(wanted)) {
    const present = stored[name]
    merged[name] = isGroup(value) && isGroup(present) ? withPreferences(present, value) : value
  }
  return merged
}

/** Call it while the browser is not running. It keeps whatever else an earlier launch has stored. */
export async function settlePreferences(path: string): Promise<void> {
  const parsed: unknown = await readFile(path, 'utf8')
    .then(JSON.parse)
    .catch(() => null)
  // The browser, too, begins anew when it cannot read them.
  const stored = isGroup(parsed) ? parsed : {}
  const settled = withPreferences(stored, PREFERENCES)
  if (!isDeepStrictEqual(settled, stored)) await writeAtomically(path, JSON.stringify(settled))
}
