/*
 * Builds menus against a spied bridge and compares the JSON that would reach the host.
 */
import type { ContextMenuItem } from '@shared/channels/app'
import { bridge } from '@window/services/host/bridge'
import { expect, test, vi } from 'vitest'
import { buildNativeContextMenu, type MenuKind } from './contextMenu'

async function menu(...request: Parameters<typeof buildNativeContextMenu>) {
  // Spying again on the same method yields the existing spy, so without `mockClear` the empty case
  // would read the call of an earlier one.
  const invoke = vi.spyOn(bridge, 'invoke').mockClear().mockResolvedValue(undefined)
  await buildNativeContextMenu(...request)
  const json = invoke.mock.lastCall?.[1]
  return typeof json === 'string' ? (JSON.parse(json) as ContextMenuItem[]) : undefined
}

// Only one trailing separator is dropped, which is why `view` followed by `separator` still ends
// in one.
test.each<[MenuKind[], string | undefined]>([
  [['spellchecker', 'edit'], 'Add to Dictionary|-|Cut|Copy|Paste|Delete|-|Select All'],
  [['view', 'separator'], 'Copy|-|Select All|-'],
  [['editorContextmenu'], 'Paragraph Styles|-|Add Table|Add Link|-|Font'],
  [[], undefined],
])('%j gives %s', async (kinds, labels) => {
  const items = await menu(kinds)
  expect(items?.map(({ label }) => label ?? '-').join('|')).toBe(labels)
})

test('deleting an entry carries its kind as the payload', async () => {
  expect(await menu(['delete:/17-a'])).toEqual([
    { label: 'Delete', role: 'custom', payload: 'delete:/17-a' },
  ])
})

// An active heading disables the quote, and a quote disables headings and lists. A heading level
// that isn't active checks nothing, as the third case shows.
test.each([
  [{ heading: { active: true, level: 2 } }, ['header2'], ['blockquote']],
  [
    { blockquote: true },
    ['blockquote'],
    ['header1', 'header2', 'header3', 'orderedList', 'unorderedList', 'taskList'],
  ],
  [{ bulletList: true, heading: { active: false, level: 1 } }, ['unorderedList'], []],
])('in %j the styles %j are checked and %j disabled', async (activeStates, checked, disabled) => {
  const items = await menu(['editorContextmenu'], { activeStates })
  // The first item holds the paragraph styles; their separator has neither flag, so neither filter
  // picks it.
  const roles = (matches: (item: ContextMenuItem) => unknown) =>
    items?.[0]?.children?.filter(matches).map(({ role }) => role)
  expect(roles((item) => item.checked)).toEqual(checked)
  expect(roles((item) => item.enabled === false)).toEqual(disabled)
})
