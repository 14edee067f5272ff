import { expect, test } from 'vitest'
import { composeMessage } from '../../composer/messageFormat'
import { normalizeZuzoMessage } from '../../core/records'
import { userMessageContent } from './messageContent'

const attachmentMetadata = [{ kind: 'audio', name: 'clip.wav' }]
const pdfs = ['a\n.pdf', 'b.pdf'].map((name) => ({ name, text: 'Words' }))

test.each([
  [
    { text: composeMessage(' Read these ', pdfs) },
    { text: 'Read these', pdfNames: ['a .pdf', 'b.pdf'], attachmentCount: 2 },
  ],
  [{ text: composeMessage('x'.repeat(3990), pdfs) }, { pdfNames: [] }],
  [
    { text: 'Hello', transcription: 'Hello', attachmentMetadata },
    { text: '', transcription: 'Hello', audioNames: ['clip.wav'] },
  ],
  [
    { text: 'Listen', attachmentMetadata },
    { text: 'Listen', transcription: '', audioNames: ['clip.wav'] },
  ],
  [
    { text: 'Listen', transcription: 'clip.wav:\nHello\n\n\n\nBye', attachmentMetadata },
    { text: 'Listen', transcription: 'Hello\n\nBye' },
  ],
])('a message shows each of its parts once (%#)', (stored, shown) => {
  expect(userMessageContent(normalizeZuzoMessage('id', stored)!)).toMatchObject(shown)
})
