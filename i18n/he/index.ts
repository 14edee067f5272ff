/*
 * Merges the Hebrew texts into one tree, which `satisfies` checks against the keys that every
 * translation needs.
 */
import type { Translation } from '../catalogue'
import { accounts } from './accounts'
import { common } from './common'
import { companion } from './companion'
import { editor } from './editor'
import { shell } from './shell'
import { views } from './views'

export default {
  ...common,
  ...shell,
  ...editor,
  ...views,
  ...accounts,
  ...companion,
} satisfies Translation
