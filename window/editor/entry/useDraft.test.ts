/*
 * Runs drafts against an IndexedDB in memory and checks what a save leaves in the tables when the
 * entry has changed since it was opened, through a sync, a move, an unlinked journal, a backup or
 * a crash. A test typically stores an entry, opens it as a draft, alters the tables behind the
 * draft's back and then saves. For a crash, the draft's snapshot goes through JSON and is opened
 * again with `reopenEntry` or `retrieveKeptEntry`. The import of fake-indexeddb stands first
 * because it sets the global that the database modules use.
 */
import 'fake-indexeddb/auto'
import { SyncState } from '@shared/journal/enums'
import { createMediaStore } from '@shared/journal/mediaStore'
import type { LinkedAccount } from '@shared/journal/records'
import { addEntryV1 } from '@shared/journal/v1/entries'
import { moveJournal } from '@window/accounts/moving/moveJournal'
import { entriesTable, mediaOfJournal } from '@window/journal/entries'
import { db, deleteDatabases } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { reopenEntry, retrieveKeptEntry, type KeptEntry } from '../keptEntry'
import { blankEntry, loadEntry, storeEntry } from '../storedEntry'
import { useDraft } from './useDraft'

const files = createMediaStore(async () => true)
const content = { text: '<p>New</p>', type: 'html' } as const

/**
 * Sorted, so that an expected list does not depend on the order of the keys. "<p>New</p>" comes
 * before "Old" and "Theirs", since "<" sorts before letters.
 */
async function textsIn(table: string): Promise<string[]> {
  return (await db.table(table).toArray()).map(({ text }) => text).sort()
}

// The spies sit on `files` and `bridge`, which the tests share, and would reach into the next
// test. A save looks for its journal in `linkedAccounts` and takes it for unlinked when no row is
// there, so both clouds need one.
beforeEach(async () => {
  vi.restoreAllMocks()
  await deleteDatabases()
  for (const id of ['sync-a', 'drive-a']) {
    await db.table('linkedAccounts').add({ id, linkedAccountId: id })
  }
})

describe.each([
  ['', 'entriesV1', 'mediaFilesV1'],
  ['sync-a', 'entriesV2', 'mediaFilesV2'],
])('in the journal %j', (journal, entries, mediaFiles) => {
  test('a save changes nothing but what was edited', async () => {
    // The values are ones that a trip through the form's fields would spoil. Berlin set its clocks
    // back at 01:00 UTC on this day, so 02:30 came twice, at 00:30 and 01:30 UTC. The seconds and
    // the nine decimals of the longitude are more than the fields show.
    const id = await storeEntry(
      journal,
      null,
      {
        text: '<p>Old</p>',
        type: 'html',
        entryDate: new Date('2019-10-27T01:30:12.345Z'),
        timezone: 'Europe/Berlin',
        address: 'Quay',
        location: { lat: 0, lng: -9.123456789 },
        activity: 3,
        sentiment: 1.1,
        tags: ['b', 'a'],
        music: { artist: 'Someone', title: 'Something' },
        weather: { id: 500, description: 'Rain', icon: '10d', place: 'Porto', degreeC: -2.5 },
      },
      files,
    )
    // Written straight into the table, because the draft is given no edit of either; the save has
    // to leave both as they are.
    await db.table(entries).update(id, { favourite: true, version: 7 })
    const before = await db.table(entries).get(id)

    const draft = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
    expect(draft.changed.value).toBe(false)
    await draft.save(content)

    // Comparing with the whole earlier row makes the test fail for any field that the save alters
    // besides those named here.
    expect(await db.table(entries).get(id)).toEqual({
      ...before,
      text: content.text,
      previewText: content.text,
      dateModified: expect.anything(),
      // What the change is based on, for the sync.
      ...(journal && { seen: expect.anything() }),
    })
  })

  test('a save that cannot write the rows of its files is finished by the next', async () => {
    const draft = useDraft(blankEntry(journal), files)
    draft.newFiles.value.push('editor/a.jpg', 'editor/b.jpg')
    const moveIn = vi.spyOn(files, 'moveIn').mockClear()
    const remove = vi.spyOn(files, 'deleteIncoming').mockClear()
    // Takes itself off before it throws, so that only the first row is refused and the second save
    // can succeed.
    function refuse() {
      db.table(mediaFiles).hook('creating').unsubscribe(refuse)
      throw new Error('The disk is full')
    }
    db.table(mediaFiles).hook('creating', refuse)

    await expect(draft.save(content)).rejects.toThrow('The disk is full')
    // The entry's row is already written when the rows of its files fail. The draft goes on
    // holding both files as new, which lets the next save store them.
    expect(await db.table(entries).toArray()).toMatchObject([{ text: content.text }])
    expect(draft.newFiles.value).toHaveLength(2)
    await draft.save(content)

    // Nothing stays behind of the first try.
    expect(moveIn).toHaveBeenCalledTimes(4)
    // Two files on each of two tries make four moves, and the two files of the failed try are
    // deleted again.
    expect(remove).toHaveBeenCalledTimes(2)
    // The first try threw before the writer was given an id, so the second has to recognise the
    // row by its alias.
    expect(await db.table(entries).count()).toBe(1)
    expect(await db.table(mediaFiles).count()).toBe(2)
    expect(draft.changed.value).toBe(false)
  })

  test('a save that cannot remove a file keeps its text once when it is tried again', async () => {
    const old = { ...blankEntry(journal).details, text: 'Old', type: 'html' as const }
    const id = await storeEntry(journal, null, old, files, { added: ['editor/a.jpg'] })
    const draft = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
    draft.removeStoredFile(draft.keptFiles.value[0]!)
    // As above, only the first deletion is refused.
    function refuse() {
      db.table(mediaFiles).hook('deleting').unsubscribe(refuse)
      throw new Error('The disk is full')
    }
    db.table(mediaFiles).hook('deleting', refuse)

    await expect(draft.save(content)).rejects.toThrow('The disk is full')
    // This text differs from that of the first try. If the first text were taken for one from
    // elsewhere, `settleWith` would keep it as a further entry, and two rows would be found below.
    await draft.save({ ...content, text: 'Written on' })
    expect(await db.table(entries).toArray()).toMatchObject([{ text: 'Written on' }])
    expect(await db.table(mediaFiles).count()).toBe(0)
  })
})

describe.each([
  ['drive-a', 'entriesV1'],
  ['sync-a', 'entriesV2'],
])('while an entry of %s is open', (journal, entries) => {
  const old = { text: 'Old', type: 'html' } as const
  const texts = () => textsIn(entries)

  // `pull` writes to the row past the draft, as a sync does, so the draft goes on comparing with
  // "Old".
  async function open() {
    const id = await storeEntry(journal, null, { ...blankEntry(journal).details, ...old }, files)
    const draft = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
    const pull = (fields: object) => db.table(entries).update(id, fields)
    return { id, draft, pull }
  }

  // The edit began with "Old". "Theirs" against "<p>New</p>" makes three different texts, so
  // theirs is kept as a further entry. Where both sides wrote the same, or the sync left "Old",
  // there is nothing to keep. Where the user left "Old", the merge takes the stored text.
  test.each([
    ['another text', 'Theirs', content, [content.text, 'Theirs']],
    ['the same text', content.text, content, [content.text]],
    ['no new text', old.text, content, [content.text]],
    ['the only new text', 'Theirs', old, ['Theirs']],
  ])('a sync that brings %s is not undone', async (_, text, edited, expected) => {
    const { id, draft, pull } = await open()
    await pull({ text, address: 'Their place' })
    draft.details.tags.push('mine')
    // The first save makes the edited version the new base. The second must then neither keep
    // "Theirs" once more nor clear the address that the draft never changed.
    await draft.save(edited)
    await draft.save(edited)

    expect(await texts()).toEqual(expected)
    expect(await loadEntry(id)).toMatchObject({
      content: { text: expected[0] },
      details: { address: 'Their place', tags: ['mine'] },
    })
  })

  test('tags that a sync adds, removes or renames stay so', async () => {
    const details = {
      ...blankEntry(journal).details,
      tags: ['old name', 'gone here', 'gone there'],
    }
    const id = await storeEntry(journal, null, { ...details, ...old }, files)
    const draft = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
    // Compared with the list that the draft was opened with, the sync has renamed "old name",
    // dropped "gone there" and added "theirs".
    const pulled = { ...details, ...old, tags: ['new name', 'gone here', 'theirs'] }
    await storeEntry(journal, id, pulled, files)
    // The user has dropped "gone here" and added "mine"; the other two are merely still there from
    // the opening.
    draft.details.tags = ['old name', 'gone there', 'mine']
    await draft.save(old)
    await draft.save(old)

    // The stored list loses "gone here" and gains "mine". The draft still holds "old name" and
    // "gone there", but it held them from the start, so they do not count as added and do not
    // return.
    expect((await loadEntry(id))?.details.tags).toEqual(['new name', 'theirs', 'mine'])
  })

  test('a text that arrives while the files are being stored is not replaced', async () => {
    const { draft, pull } = await open()
    draft.newFiles.value.push('editor/a.jpg')
    // The row changes while the save waits for its file, after the row was read. The mock answers
    // once, so a save that starts over moves the file as usual.
    vi.spyOn(files, 'moveIn').mockImplementationOnce(() => pull({ text: 'Later' }).then(Boolean))
    await draft.save(content)
    expect(await texts()).toEqual(['Later'])
    expect(draft.keptFiles.value).toHaveLength(1)
  })

  test('unlinking its journal sends the save to the local one', async () => {
    const { draft } = await open()
    // With no row for the journal, `readState` reports it as unlinked. The save then goes to the
    // local journal as a new entry, without the old id.
    await db.linkedAccounts.clear()
    await db.table(entries).clear()
    draft.newFiles.value.push('editor/a.jpg')
    await draft.save(content)

    // The draft's id is read after the save, which has replaced it with that of the local entry.
    // The file's row must point to the same one.
    const local = { linkedAccountId: '', jId: draft.id.value }
    expect(await db.entriesV1.toArray()).toMatchObject([{ ...local, text: content.text }])
    expect(await db.mediaFilesV1.toArray()).toMatchObject([local])
  })
})

/** As the host keeps it: without dates, and without what has no text. */
const fromHost = (kept: KeptEntry): KeptEntry => JSON.parse(JSON.stringify(kept))
const untouched = { text: null, caret: null, early: '' }

test.each([
  ['sync', 'while it is open'],
  ['drive', 'while it is open'],
  ['sync', 'before a crash'],
  ['drive', 'before a crash'],
] as const)('an entry that is moved into a %s journal %s is saved there', async (src, moment) => {
  // No host runs here, so each call to it is answered with true.
  vi.spyOn(bridge, 'invoke').mockResolvedValue(true)
  const { details } = blankEntry('')
  const old = { ...details, tags: ['old'], text: 'Old', type: 'html' as const }
  const added = ['editor/a.jpg', 'editor/b.jpg']
  const id = await storeEntry('', null, old, files, { added })
  const opened = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
  // Of the stored files only b is left, and c is new, which makes the two that are counted after
  // the move.
  opened.removeStoredFile(opened.keptFiles.value[0]!)
  opened.newFiles.value.push('editor/c.png')
  opened.details.tags.push('mine')

  const linkedAccountId = `${src}-a`
  // The entry gets another id in another journal, while the draft still holds the old one. The
  // writer finds no row under it, follows the move through `findMoved` and matches the kept file
  // by its `movedFrom`.
  await moveJournal('', { src, linkedAccountId } as LinkedAccount)
  const [, kept] = await mediaOfJournal(linkedAccountId)
  const isReopened = moment === 'before a crash'
  // After a crash only the snapshot is left. It still names the old journal, so `reopenEntry` has
  // to find where the entry lies now.
  const again = isReopened && (await reopenEntry(fromHost(opened.snapshot(untouched))))
  const draft = again ? useDraft(again, files) : opened
  expect(draft.filesCount.value).toBe(2)
  await draft.save(content)

  // Reads both generations of tables, so that a copy left behind in the old journal would show as
  // a second entry.
  const entries = [...(await db.entriesV1.toArray()), ...(await db.entriesV2.toArray())]
  expect(entries).toMatchObject([{ linkedAccountId, text: content.text }])
  expect(await loadEntry(draft.id.value!)).toMatchObject({
    details: { tags: ['old', 'mine'] },
    files: [kept, { ext: '.png' }],
  })
})

test('an entry that another device has brought back after its move is saved where it is', async () => {
  vi.spyOn(bridge, 'invoke').mockResolvedValue(true)
  // A fixed id, so that the entry can be added a second time under the id that it had before the
  // move.
  const jId = '1704067200000-abcdefghijklmnop'
  const entry = { ...blankEntry('drive-a').details, text: 'Old', type: 'html' as const }
  await addEntryV1(db, 'drive-a', jId, entry)
  await moveJournal('drive-a', { src: 'sync', linkedAccountId: 'sync-a' } as LinkedAccount)
  await addEntryV1(db, 'drive-a', jId, { ...entry, text: 'Theirs' })

  // The writer looks for a row under its own id first and follows a move only when there is none.
  // The copy in the sync journal therefore keeps "Old".
  await useDraft((await loadEntry(jId)) ?? expect.fail('not loaded'), files).save(content)
  expect(await db.entriesV1.toArray()).toMatchObject([{ jId, text: content.text }])
  expect(await db.entriesV2.toArray()).toMatchObject([{ text: 'Old' }])
})

test.each(['drive-a', 'sync-a'])(
  'an entry of %s is opened again as it was left',
  async (journal) => {
    const { details } = blankEntry(journal)
    const id = await storeEntry(journal, null, { ...details, text: 'Old', type: 'html' }, files, {
      added: ['editor/a.jpg', 'editor/b.jpg'],
    })
    const opened = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
    opened.details.tags.push('mine')
    opened.offer.value = { entryDate: new Date('2021-07-04T16:30:05Z') }
    opened.newFiles.value.push('editor/c.jpg')
    opened.removeStoredFile(opened.keptFiles.value[0]!)
    // The snapshot is taken before the other text arrives, so the edit is still compared with
    // "Old" when it is opened again.
    const kept = fromHost(opened.snapshot(untouched))
    const theirs = { ...details, address: 'Their place', text: 'Theirs', type: 'html' as const }
    await storeEntry(journal, id, theirs, files)

    const draft = useDraft(await reopenEntry(kept), files)
    expect([draft.changed.value, draft.filesCount.value]).toEqual([true, 2])
    expect(draft.offer.value).toEqual(opened.offer.value)
    // This is the text that the edit began with, so it counts as unchanged and "Theirs" stays. The
    // tag is a change and is laid over it. The date was only offered, never accepted, so the entry
    // keeps its own.
    await draft.save({ text: 'Old', type: 'html' })
    expect(await loadEntry(id)).toMatchObject({
      content: { text: 'Theirs' },
      details: { address: 'Their place', tags: ['mine'], entryDate: details.entryDate },
      files: [{}, {}],
    })
  },
)

test.each([
  // By a clock that was set back meanwhile.
  ['', 'entriesV1', { dateModified: 0 }],
  ['drive-a', 'entriesV1', { googleFId: 'file' }],
  ['sync-a', 'entriesV2', { externalId: 'entry', dateModified: new Date(0).toISOString() }],
])(
  'a new entry in %j whose save was not heard of is opened as saved, with its files',
  async (journal, entries, uploaded) => {
    const draft = useDraft(blankEntry(journal), files)
    draft.newFiles.value.push('editor/a.jpg')
    const steps: KeptEntry[] = []
    await draft.save(content, async () => void steps.push(fromHost(draft.snapshot(untouched))))
    // The draft is kept three times during this save: once before the entry has an id and twice
    // when it has one. The first is what remains if a crash hides the outcome.
    expect(steps.map((kept) => kept.id)).toEqual([null, draft.id.value, draft.id.value])
    await db.table(entries).update(draft.id.value, uploaded)

    // The first step has no id and must still lead to the stored entry. It lists its photo as new,
    // while the last step has none left to store.
    for (const kept of [steps[0]!, steps[2]!]) {
      const again = useDraft(await reopenEntry(kept), files)
      expect(again.id.value).toBe(draft.id.value)
      expect(again.newFiles.value).toHaveLength(kept === steps[2] ? 0 : 1)
    }
    // Writing on from the first step must update the row that was saved, not add another.
    await useDraft(await reopenEntry(steps[0]!), files).save({
      ...content,
      text: '<p>New, more</p>',
    })
    expect(await db.table(entries).toArray()).toMatchObject([{ text: '<p>New, more</p>' }])
  },
)

// The lists give what each step of the save opens; the step kept before the save is put in front
// and has to open. A save without files keeps two steps and one with a photo three. An empty
// object stands for any draft, null for none.
test.each([
  ['a new entry', null, [], [null, null]],
  ['an old entry', 'Old', [], [null, null]],
  ['a photo', null, ['editor/a.jpg'], [{}, {}, null]],
])('once %s is saved, its draft opens nothing, unless a file is missing', async (...given) => {
  const [, old, added, expected] = given
  const { details } = blankEntry('')
  const id = old && (await storeEntry('', null, { ...details, text: old, type: 'html' }, files))
  const draft = useDraft((id && (await loadEntry(id))) || blankEntry(''), files)
  draft.details.tags.push('mine')
  draft.newFiles.value.push(...added)
  let text: string | null = 'New'
  const steps: string[] = []
  const keep = async () => void steps.push(JSON.stringify(draft.snapshot({ ...untouched, text })))
  await keep()
  // From the moment that `save` calls its third argument, the snapshots hold no text of the
  // editor.
  await draft.save(content, keep, () => (text = null))

  const invoke = vi.spyOn(bridge, 'invoke')
  const opened: unknown[] = []
  for (const step of steps) {
    // The first call to the host is answered with the kept step and any further one with
    // undefined.
    invoke.mockResolvedValueOnce(step as never).mockResolvedValue(undefined as never)
    opened.push(await retrieveKeptEntry())
  }
  expect(opened).toMatchObject([{}, ...expected])
})

// "Old" is the text that the edit replaced before, so it is replaced again. "Older" is unknown to
// the draft and is kept as a further entry.
test.each([
  ['what the edit began with', 'Old', ['<p>New</p>']],
  ['an even older text', 'Older', ['<p>New</p>', 'Older']],
])('when a backup that holds %s undoes a save, the edit is unsaved again', async (...given) => {
  const [, inBackup, expected] = given
  const before = { ...blankEntry('').details, text: 'Old', type: 'html' as const }
  const id = await storeEntry('', null, before, files)
  const draft = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
  draft.details.tags.push('mine')
  const steps: string[] = []
  await draft.save(content, async () => void steps.push(JSON.stringify(draft.snapshot(untouched))))
  await storeEntry('', id, { ...before, text: inBackup }, files)

  // The last step was kept when the entry had been stored, so on its own it has nothing left to
  // save. Only the comparison with the table shows that the backup has undone it.
  vi.spyOn(bridge, 'invoke').mockResolvedValueOnce(steps.at(-1) as never)
  const kept = (await retrieveKeptEntry()) ?? expect.fail('given up')
  const again = await reopenEntry(kept)
  // The snapshot still carries the content of that save, and the edit is taken up again from
  // there.
  expect(again.unsaved?.saving).toMatchObject(content)
  await useDraft(again, files).save(content)
  expect(await textsIn('entriesV1')).toEqual(expected)
  expect(await loadEntry(id)).toMatchObject({ content, details: { tags: ['mine'] } })
})

// The draft changes only the sentiment. A local row older than the one it knows has been set back
// by a backup, so the whole edited version wins, with "Quay" and "harbour". A newer row goes
// through the usual merge: the text, address and tags were not edited, so those of the backup
// stay.
test.each([
  ['older than the entry that is edited', -1, content.text, { address: 'Quay', tags: ['harbour'] }],
  ['newer', 1, 'In the backup', { address: '', tags: [] }],
])('where a backup is %s, an edit of the details keeps what is newer', async (...given) => {
  const [, age, text, expected] = given
  const { details } = blankEntry('')
  const saved = { ...details, address: 'Quay', tags: ['harbour'], ...content }
  const id = await storeEntry('', null, saved, files)
  const draft = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
  draft.details.sentiment = 1
  const kept = fromHost(draft.snapshot(untouched))
  await storeEntry('', id, { ...details, text: 'In the backup', type: 'html' }, files)
  // One below or one above the time that the draft knows is enough to decide between the two
  // cases.
  await db.entriesV1.update(String(id), { dateModified: kept.storedOn! + age })

  await useDraft(await reopenEntry(kept), files).save(content)
  expect(await loadEntry(id)).toMatchObject({
    content: { text },
    details: { ...expected, sentiment: 1 },
  })
})

// The stored text is that of the save in both cases. A draft that begins with it and has no text
// in the editor has nothing to add, so it does not open. One that still begins with "Old" has more
// in the editor and does.
test.each([
  ['had heard of the save', content, null, false],
  ['had not heard of the save', { text: 'Old', type: 'html' }, 'In the editor', true],
])('a draft of an earlier release that %s makes no second entry', async (...given) => {
  const [, base, text, opens] = given
  const { details } = blankEntry('')
  const id = await storeEntry('', null, { ...details, ...content }, files)
  const draft = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
  const { unsaved, ...entry } = draft.snapshot({ ...untouched, text })
  const kept = { ...entry, content: base, unsaved: { ...unsaved, saving: content } }
  const invoke = vi.spyOn(bridge, 'invoke').mockResolvedValue(undefined as never)
  invoke.mockResolvedValueOnce(JSON.stringify(kept) as never)
  const found = await retrieveKeptEntry()
  expect(found !== null).toBe(opens)
  // "More" is neither the stored text nor "Old". Unless the stored text is recognised as the
  // draft's own save, it would be kept as a further entry and the count would be two.
  if (found) await useDraft(await reopenEntry(found), files).save({ ...content, text: 'More' })
  expect(await db.entriesV1.count()).toBe(1)
})

test('an edit whose save was not heard of is written on, and nothing typed after it is lost', async () => {
  const old = { ...blankEntry('').details, text: 'Old', type: 'html' as const }
  const id = await storeEntry('', null, old, files)
  const draft = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
  const steps: KeptEntry[] = []
  const keep = async () =>
    void steps.push(fromHost(draft.snapshot({ ...untouched, text: 'In the editor' })))
  draft.details.tags.push('mine')
  await draft.save(content, keep)
  await keep()

  // The first step was kept before the entry was stored, the last one after the save had ended.
  const [unheard, heard] = [await reopenEntry(steps[0]!), await reopenEntry(steps.at(-1)!)]
  expect(heard.unsaved?.text).toBe('In the editor')
  const again = useDraft(unheard, files)
  // Puts tags and text back to what they were before the first save. Compared with that older
  // state they would count as unchanged, and the merge would keep "mine" and the saved text. So
  // the reopened draft has to compare with what was saved.
  again.details.tags = []
  await again.save({ ...content, text: 'Old' })
  expect(await db.entriesV1.toArray()).toMatchObject([{ text: 'Old', tagWordIds: [] }])
})

test.each(['', 'sync-a'])(
  'a new entry of %j whose save was cut off is not taken for one of the same date and text',
  async (journal) => {
    const blank = blankEntry(journal)
    const draft = useDraft(blank, files)
    const steps: KeptEntry[] = []
    await draft.save(content, async () => void steps.push(fromHost(draft.snapshot(untouched))))
    // Empties the table as if the save had never reached it, then stores another entry with the
    // same date and text. That one is not given the draft's alias, so the draft must stay without
    // an id.
    await entriesTable(journal).clear()
    await storeEntry(journal, null, { ...blank.details, ...content }, files)
    expect((await reopenEntry(steps[0]!)).id).toBeNull()
  },
)

test.each([
  ['has brought it back', true],
  ['has not brought it back yet', false],
])('an edit of an entry that a backup lacks goes on with it where a sync %s', async (...given) => {
  const [, isBack] = given
  const old = { ...blankEntry('').details, text: 'Old', type: 'html' as const }
  const id = await storeEntry('sync-a', null, old, files)
  const stored = (await db.entriesV2.get(Number(id))) ?? expect.fail('not stored')
  const opened = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
  const kept = fromHost(opened.snapshot({ ...untouched, text: 'In the editor' }))
  await db.entriesV2.clear()
  const again = useDraft(await reopenEntry(kept), files)
  // The entry returns under another id, as from a sync that adds it anew, so the alias is what
  // ties it to the draft.
  const row = { ...stored, id: 10_000, externalId: 'entry', synced: SyncState.SYNCED }
  if (isBack) await db.entriesV2.add(row)
  // Saves twice, because the first has to find or create the row and the second must then go on
  // with that same row.
  await again.save(content)
  await again.save({ ...content, text: 'New, and more' })

  const { alias } = stored
  const known = isBack ? { id: 10_000, externalId: 'entry' } : {}
  // `seen` gains one item with each save. The first names "Old", the text that the edit began
  // with, even where no row was left to compare with, because the writer passes its base along.
  const written = {
    text: 'New, and more',
    alias,
    seen: [{ fields: { text: 'Old' } }, {}],
    ...known,
  }
  expect(await db.entriesV2.toArray()).toMatchObject([written])
})

test('a text that only the server has is left for the sync to compare', async () => {
  const old = { ...blankEntry('').details, text: 'Old', type: 'html' as const }
  const id = await storeEntry('sync-a', null, old, files)
  const draft = useDraft((await loadEntry(id)) ?? expect.fail('not loaded'), files)
  const theirs = { text: null, synced: SyncState.PARTIALLY_SYNCED, address: 'Their place' }
  await db.entriesV2.update(Number(id), { ...theirs, version: 7 })
  // The text equals the one that the edit began with, so a plain merge would store the null that
  // is there now. For a row without text the writer puts in the editor's text and merges only the
  // details, so their address stays.
  await draft.save({ text: 'Old', type: 'html' })
  expect(await db.entriesV2.toArray()).toMatchObject([
    { text: 'Old', address: 'Their place', version: -1, seen: [{ fields: { text: 'Old' } }] },
  ])
})

test('an entry that is missing, or whose text is not fetched yet, does not open', async () => {
  const { details } = blankEntry('sync-a')
  const id = await storeEntry('sync-a', null, details, files)
  // The table holds a single row, so the next id belongs to none.
  expect(await loadEntry(Number(id) + 1)).toBeNull()
  // The row exists, but it is marked as partly synced, and that alone makes `loadEntry` answer
  // null.
  await db.entriesV2.update(Number(id), { synced: SyncState.PARTIALLY_SYNCED })
  expect(await loadEntry(id)).toBeNull()
})

test('a template of an unknown type gives a blank entry', () => {
  // The cast gets types past the compiler that a template could still hold at run time.
  const contentOf = (type: string) => blankEntry('', { val: '# Hi', type: type as 'html' }).content
  expect(contentOf('markdown')).toEqual({ text: '# Hi', type: 'markdown' })
  // The text goes together with its type: an unknown one gives an empty html entry, not the raw
  // text under another type.
  expect(contentOf('fountain')).toEqual({ text: '', type: 'html' })
})
