/*
 * Checks what `reconcileLinkedAccounts` does to the database, the selection and the host's files
 * when the service's list of journals changes. Most tests link journals with a first list, write
 * entries or change the rows, then apply a second list and look at what is left. That first call
 * also stores the uid, without which the second could unlink nothing. The database runs on an
 * in-memory IndexedDB, while the bridge, the check for open entries and the state of the copy are
 * mocked.
 */
import 'fake-indexeddb/auto'
import { SyncState } from '@shared/journal/enums'
import { FULL_INPUT, input } from '@shared/journal/testing/fixture'
import { saveEntryV1 } from '@shared/journal/v1/entries'
import { saveEntryV2 } from '@shared/journal/v2/entries'
import { journalIsCopied } from '@window/services/copy/keepCopies'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { isBeingWritten } from '@window/services/host/drafts'
import { useMainStore } from '@window/services/mainStore'
import { hostMediaStore } from '@window/services/host/mediaStore'
import type { CloudAccount } from '@window/services/sessionState'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { reconcileLinkedAccounts, waitsForEntry } from './reconcile'

vi.mock('@window/services/copy/keepCopies', () => ({ journalIsCopied: vi.fn() }))
// No entry is open unless a test says so for a single call.
vi.mock('@window/services/host/drafts', () => ({ isBeingWritten: vi.fn(async () => false) }))

const KEYS = { publicKey: 'public', encryptedPrivateKey: 'private' }

/**
 * The row's id and the journal's id differ on purpose: `a` is the row, `sync-a` the journal whose
 * entries it owns.
 */
function cloud(id: string, fields: Partial<CloudAccount> = {}): CloudAccount {
  return { id, linkedAccountId: `sync-${id}`, displayName: id, src: 'sync', ...fields }
}

const writeLocal = () => saveEntryV1(db, '', null, input(), hostMediaStore())
const writeTo = (id: string) =>
  saveEntryV2(db, `sync-${id}`, null, input({ tags: ['trip'] }), hostMediaStore())

/**
 * The host agrees to everything, so no real file is touched and the calls can be inspected.
 */
const invoke = vi.spyOn(bridge, 'invoke').mockResolvedValue(true)

beforeEach(async () => {
  setActivePinia(createPinia())
  // Drops the implementations that a previous test installed, along with its recorded calls.
  invoke.mockReset().mockResolvedValue(true)
  vi.mocked(journalIsCopied).mockResolvedValue(true)
  await Promise.all(db.tables.map((table) => table.clear()))
})

test('an unlisted journal goes with its rows and files, and the others keep their state', async () => {
  await reconcileLinkedAccounts('ada', [cloud('a'), cloud('b')])
  await Promise.all([writeTo('a'), writeTo('b')])
  // Sync state that only the row knows; the list has none of it, so a row built from the list
  // alone would lose it.
  await db.linkedAccounts.update('b', { pageToken: '7', pauseSync: true })

  await reconcileLinkedAccounts('ada', [cloud('b', { displayName: 'Renamed' })])
  expect(await db.linkedAccounts.toArray()).toMatchObject([
    { id: 'b', displayName: 'Renamed', pageToken: '7', pauseSync: true },
  ])
  expect(await db.entriesV2.toArray()).toMatchObject([{ linkedAccountId: 'sync-b' }])
  // Both journals had the word `trip`, and only the one of `sync-b` is left.
  expect(await db.tagWordsV2.count()).toBe(1)
  expect(invoke).toHaveBeenCalledWith(
    'renderer->main:deletePersistResources',
    expect.stringContaining('["mediaFilesV2","sync-a"]'),
  )
  // `sync-a` had been selected as the first linked journal, so its removal has to move the
  // selection.
  expect(useMainStore().selectedLinkedAccountId).toBe('sync-b')
})

test('a list from which a journal may be missing unlinks none', async () => {
  await reconcileLinkedAccounts('ada', [cloud('a')])
  await writeTo('a')
  // The answer is still true, because an incomplete list is no sign of another person's account.
  expect(await reconcileLinkedAccounts('ada', [cloud('b')], false)).toBe(true)
  expect(await db.linkedAccounts.toCollection().primaryKeys()).toEqual(['a', 'b'])
  expect(await db.entriesV2.count()).toBe(1)
})

test.each([
  ['is unlisted', []],
  ['is replaced', [cloud('a', { linkedAccountId: 'sync-b' })]],
])('a journal that %s while an entry is being written goes later', async (_, clouds) => {
  await reconcileLinkedAccounts('ada', [cloud('a')])
  await writeTo('a')
  // Holds for one call: the first list below is put off, and the same list goes through when
  // applied again.
  vi.mocked(isBeingWritten).mockResolvedValueOnce(true)
  await reconcileLinkedAccounts('ada', clouds)
  expect(waitsForEntry.value).toBe(true)
  // Even a replaced row must be untouched, as the wait is decided before the list is stored.
  expect(await db.linkedAccounts.toArray()).toMatchObject([{ linkedAccountId: 'sync-a' }])
  expect(await db.entriesV2.count()).toBe(1)

  await reconcileLinkedAccounts('ada', clouds)
  expect(waitsForEntry.value).toBe(false)
  // The entry was never sent, so it moves to the local journal instead of being deleted.
  expect([await db.entriesV2.count(), await db.entriesV1.count()]).toEqual([0, 1])
})

test.each(['sync-a', 'drive-a'])('what %s had not sent goes to the local journal', async (id) => {
  await reconcileLinkedAccounts('ada', [cloud('a', { linkedAccountId: id })])
  // A `drive-` journal shares its tables with the local one, so there only `linkedAccountId` tells
  // the rescued rows from the old ones.
  const [save, table] = id === 'sync-a' ? [saveEntryV2, 'entriesV2'] : [saveEntryV1, 'entriesV1']
  const write = (text: string, added: string[] = []) =>
    save(db, id, null, { ...FULL_INPUT, text, tags: ['trip'] }, hostMediaStore(), { added })
  await write('sent')
  await write('sent without its photo', ['a.jpg'])
  // Marks the entries alone as sent. The row of `a.jpg` stays unsent, which must be enough to
  // rescue its entry; `unsent` is written afterwards and so stays pending.
  await db.table(table).toCollection().modify({ synced: SyncState.SYNCED })
  await write('unsent')

  await reconcileLinkedAccounts('ada', [])
  // Sorting by text puts the entry with the photo first, which `kept[0]` relies on below.
  const kept = await db.entriesV1.toCollection().sortBy('text')
  const fields = { linkedAccountId: '', address: FULL_INPUT.address, lat: FULL_INPUT.location?.lat }
  expect(kept).toMatchObject(
    ['sent without its photo', 'unsent'].map((text) => ({ ...fields, text })),
  )
  expect(await db.tagWordsV1.toArray()).toMatchObject([{ linkedAccountId: '', titleLower: 'trip' }])
  const photos = await db.mediaFilesV1.toArray()
  expect(photos).toMatchObject([{ linkedAccountId: '', jId: kept[0]?.jId }])
  // The file is copied under the name that its new row has, or the rescued entry would point at
  // nothing.
  expect(invoke).toHaveBeenCalledWith(
    'renderer->main:copyPersistedFile',
    expect.stringContaining(`"nameTo":"${photos[0]?.name}"`),
  )
})

describe('while the files of an unlinked journal are being rescued', () => {
  const write = (text: string) =>
    saveEntryV2(db, 'sync-a', null, input({ text, tags: ['trip'] }), hostMediaStore(), {
      added: [`${text}.jpg`, `${text}.png`],
    })

  // Runs `interrupt` once, while the first file is being copied. The mock is put back before that,
  // so calls made by the interruption itself don't start it again.
  function atFirstFile(interrupt: () => Promise<unknown>) {
    invoke.mockImplementation(async (channel) => {
      if (!channel.endsWith('PersistedFile')) return true
      invoke.mockResolvedValue(true)
      await interrupt()
      return true
    })
  }

  // One list per local entry, each file shown as text plus extension, such as `first.jpg`; a file
  // lost or copied twice would show.
  async function localJournal() {
    const files = await db.mediaFilesV1.toArray()
    return (await db.entriesV1.toCollection().sortBy('text')).map(({ jId, text }) =>
      files.filter((file) => file.jId === jId).map(({ ext }) => text + ext),
    )
  }

  beforeEach(async () => {
    await reconcileLinkedAccounts('ada', [cloud('a')])
    await write('first')
  })

  test('a crash loses none of them', async () => {
    await new Promise((crash) => {
      // `crash` resolves the outer promise, while the inner one never settles: the first run hangs
      // in the middle of its copying, as if the process had ended there, and the test goes on.
      atFirstFile(() => new Promise(crash))
      void reconcileLinkedAccounts('ada', [])
    })
    await reconcileLinkedAccounts('ada', [])
    expect(await localJournal()).toEqual([['first.jpg', 'first.png']])
  })

  test.each([true, false])(
    'the old ones go once the copy has the new rows: %s',
    async (isCopied) => {
      vi.mocked(journalIsCopied).mockResolvedValue(isCopied)
      await reconcileLinkedAccounts('ada', [])
      expect(await localJournal()).toEqual([['first.jpg', 'first.png']])
      // Counts the deletions of single files, one each for the `.jpg` and the `.png`.
      const deleted = invoke.mock.calls.filter(([channel]) =>
        channel.includes('deletePersistedIncoming'),
      )
      expect(deleted).toHaveLength(isCopied ? 2 : 0)
    },
  )

  test('another journal is shown before the old ones are deleted', async () => {
    const shown: string[] = []
    invoke.mockImplementation(async (channel) => {
      // Matches both kinds of deletion: the two rescued files and then the journal's folder, hence
      // three records.
      if (channel.includes('deletePersist')) shown.push(useMainStore().selectedLinkedAccountId)
      return true
    })
    expect(useMainStore().selectedLinkedAccountId).toBe('sync-a')
    await reconcileLinkedAccounts('ada', [cloud('b')])
    expect(shown).toEqual(['sync-b', 'sync-b', 'sync-b'])
  })

  test('an entry that is saved is rescued too', async () => {
    // The entry is saved after the rescue has begun, so a list of unsent entries made only at the
    // start would miss it.
    atFirstFile(() => write('late'))
    await reconcileLinkedAccounts('ada', [])
    expect(await localJournal()).toEqual([
      ['first.jpg', 'first.png'],
      ['late.jpg', 'late.png'],
    ])
  })

  test('a long journal goes in steps, which no save begins anew', async () => {
    // With `first` this makes 31 entries of two files each, and `late` makes 32.
    for (let number = 10; number < 40; number++) await write(`entry ${number}`)
    let copied = 0
    let movedBefore = 0
    invoke.mockImplementation(async (channel) => {
      // The 60th file belongs to the 30th entry. By then 25 entries have been moved, so the rescue
      // doesn't wait for all files before it moves rows.
      if (channel.endsWith('copyPersistedFile') && ++copied === 60) {
        movedBefore = await db.entriesV1.count()
        await write('late')
      }
      return true
    })
    await reconcileLinkedAccounts('ada', [])
    expect(movedBefore).toBe(25)
    // Exactly two copies per entry: the late save made no finished step run again.
    expect(copied).toBe(2 * 32)
    expect([await db.entriesV1.count(), await db.tagWordsV1.count()]).toEqual([32, 1])
  })

  test('what was rescued before a crash is fetched again if the journal is listed again', async () => {
    // Tokens of a journal that has synced up to some point. Had they survived, the next sync would
    // go on from there and not fetch the entries that were already moved away.
    await db.linkedAccounts.update('a', { pageToken: '7', pageToken2: '7' })
    await new Promise((crash) => {
      atFirstFile(() => new Promise(crash))
      void reconcileLinkedAccounts('ada', [])
    })
    await reconcileLinkedAccounts('ada', [cloud('a')])
    const [account] = await db.linkedAccounts.toArray()
    // The first run stopped at its first file, so the tokens must be gone before any file is
    // copied.
    expect([account?.pageToken, account?.pageToken2]).toEqual([undefined, undefined])
  })
})

test("another user's list changes nothing", async () => {
  await reconcileLinkedAccounts('ada', [cloud('a')])
  expect(await reconcileLinkedAccounts('bob', [cloud('b')])).toBe(false)
  expect(await db.linkedAccounts.toArray()).toMatchObject([{ id: 'a' }])
  // The stored uid stays too; with `bob` in it, his next list would pass the check and delete
  // these journals.
  expect(useMainStore().firebaseUserUid).toBe('ada')
})

test('the local journal stays selected, and entries outlive a row that did not own them', async () => {
  await writeLocal()
  // `broken` has no journal id, and unlinking it must not delete the local entries.
  await reconcileLinkedAccounts('ada', [cloud('a'), cloud('broken', { linkedAccountId: '' })])
  await writeTo('a')
  // `relinked` now owns `sync-a`, so only the old row `a` may go, not the entries.
  await reconcileLinkedAccounts('ada', [cloud('relinked', { linkedAccountId: 'sync-a' })])
  expect([await db.entriesV1.count(), await db.entriesV2.count()]).toEqual([1, 1])
  expect(useMainStore().selectedLinkedAccountId).toBe('')
})

test('a local journal that was chosen while it is empty stays selected', async () => {
  await reconcileLinkedAccounts('ada', [cloud('a')])
  expect(useMainStore().selectedLinkedAccountId).toBe('sync-a')
  // After a sync, an empty local journal counts as the user's choice and no longer gives way to a
  // linked one.
  await db.linkedAccounts.update('a', { lastSyncDate: new Date() })
  await useMainStore().saveSelectedLinkedAccountId('')
  await reconcileLinkedAccounts('ada', [cloud('a'), cloud('b')])
  expect(useMainStore().selectedLinkedAccountId).toBe('')
})

// The drive is empty here, so the list's keys are taken over. The passphrase survives only if both
// keys are unchanged, as it could not open others.
test.each([
  ['stay', KEYS, 'protected'],
  ['go', null, null],
  ['are wrapped anew', { ...KEYS, encryptedPrivateKey: 'other' }, null],
  ['are replaced', { ...KEYS, publicKey: 'other' }, null],
])('the stored passphrase when the keys %s', async (_, encryption, passphrase) => {
  await reconcileLinkedAccounts('ada', [cloud('a', { encryption: KEYS })])
  await db.linkedAccounts.update('a', { passphrase: 'protected' })
  await reconcileLinkedAccounts('ada', [cloud('a', { encryption })])
  expect(await db.linkedAccounts.get('a')).toMatchObject({ passphrase })
})

test.each([null, { ...KEYS, publicKey: 'other' }])(
  'a drive with entries here keeps its keys when the list has %j',
  async (encryption) => {
    await reconcileLinkedAccounts('ada', [cloud('a', { encryption: KEYS })])
    await db.linkedAccounts.update('a', { passphrase: 'protected' })
    // One entry is enough to make the list's keys be refused.
    await writeTo('a')
    await reconcileLinkedAccounts('ada', [cloud('a', { encryption })])
    expect(await db.linkedAccounts.get('a')).toMatchObject({ ...KEYS, passphrase: 'protected' })

    // Under a new id no row matches, so the keys have to be found through the journal id, while
    // the old row still exists.
    await reconcileLinkedAccounts('ada', [cloud('anew', { linkedAccountId: 'sync-a', encryption })])
    expect(await db.linkedAccounts.toArray()).toMatchObject([{ id: 'anew', ...KEYS }])
  },
)

test('another journal under a known id takes over none of its state, nor its unsent entries', async () => {
  await reconcileLinkedAccounts('ada', [cloud('a', { encryption: KEYS })])
  await db.linkedAccounts.update('a', { pageToken: '7', passphrase: 'protected' })
  await writeTo('a')
  // The list is incomplete, yet `sync-a` goes: its id was given to another journal, so its row is
  // overwritten.
  await reconcileLinkedAccounts('ada', [cloud('a', { linkedAccountId: 'sync-b' })], false)
  const [row] = await db.linkedAccounts.toArray()
  expect(row).toMatchObject({ linkedAccountId: 'sync-b', publicKey: '', passphrase: null })
  expect(row?.pageToken).toBeUndefined()
  expect(await db.entriesV2.count()).toBe(0)
  expect(await db.entriesV1.toArray()).toMatchObject([{ linkedAccountId: '' }])
})
