import 'fake-indexeddb/auto'
import type { MediaFileV1 } from '@shared/journal/records'
import { db } from '@window/services/database'
import { expect, test } from 'vitest'
import { mediaIdOf, mediaOfJournal } from './entries'

test('a long journal’s files are read in parts: each once, no others, the oldest first', async () => {
  const files = Array.from({ length: 2000 }, (_, index) => ({
    mId: `${(index * 7) % 2000}`,
    linkedAccountId: '',
    uploadDate: new Date(index),
  }))
  const other = { ...files[0]!, mId: 'other', linkedAccountId: 'drive-1' }
  await db.mediaFilesV1.bulkAdd([...files.toReversed(), other] as MediaFileV1[])
  expect((await mediaOfJournal('')).map(mediaIdOf)).toEqual(files.map(({ mId }) => mId))
  expect(await mediaOfJournal('drive-1')).toHaveLength(1)
  expect(await mediaOfJournal('drive-2')).toEqual([])
})
