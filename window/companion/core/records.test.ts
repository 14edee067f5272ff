/*
 * Checks the normalizers with input that is partly wrong: bad fields are dropped or replaced,
 * while the record itself survives.
 */
import { expect, test } from 'vitest'
import { normalizeLocale, normalizeZuzoMessage, normalizeZuzoMetadata } from './records'

// Of the three previews only the last passes, as the others lack https or have expired. The 25
// attachments are cut to 20, and the unknown reaction leaves an ordinary message.
test('a message keeps only what passes its checks', () => {
  const preview = {
    previewAttachmentUri: 'rideva-preview-fs://zedazev-attachments/user_1/0.jpg',
    url: 'https://example.com/0.jpg',
    expiry: Date.now() + 3_600_000,
  }
  const message = normalizeZuzoMessage('id', {
    role: 'system',
    text: 7,
    action: '../wave',
    type: 'reaction',
    reaction: 'kick',
    entryIds: ['entry-1', 'a/b', 3],
    attachmentMetadata: Array(25).fill({ kind: 'image', preview: 'https://example.com' }),
    previewAttachments: [
      { ...preview, url: 'http://example.com' },
      { ...preview, expiry: 1 },
      preview,
    ],
    transcription: ' ',
    transcribedText: ' Hello ',
  })
  expect(message).toMatchObject({
    role: 'assistant',
    text: '',
    action: undefined,
    type: undefined,
    entryIds: ['entry-1'],
    attachmentMetadata: Array(20).fill({ kind: 'image', name: '', preview: undefined }),
    previewAttachments: [preview],
    transcription: 'Hello',
  })
  // An array is an object to typeof, but it is no record.
  expect(normalizeZuzoMessage('id', ['text'])).toBeUndefined()
})

test.each([
  { rewardRevision: -1 },
  { rewardRevision: 1.5 },
  { activity: { emoji: '🔎' } },
  { statusEmoji: 'a\u0007' },
  { locale: 'english' },
])('the metadata drops %j', (fields) => {
  // toEqual ignores undefined fields, so only the two that fall back to an empty text are listed.
  expect(normalizeZuzoMetadata(fields)).toEqual({ status: '', activeMessageId: '' })
})

test('a locale is written with hyphens', () => {
  expect(normalizeLocale(' zh_Hant_TW ')).toBe('zh-Hant-TW')
})
