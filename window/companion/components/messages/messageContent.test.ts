/*
 * Checks message texts on their way through composing, normalising and display, so that typed
 * words, document names and transcriptions each show once. It also checks how composeMessage
 * divides a limited length among documents.
 */
import { expect, test } from 'vitest'
import { composeMessage } from '../../composer/messageFormat'
import { MAX_MESSAGE_LENGTH, normalizeZuzoMessage } from '../../core/records'
import { userMessageContent } from './messageContent'

const attachmentMetadata = [{ kind: 'audio', name: 'clip.wav' }]
/**
 * The line break in the first name has to come out as a space, or it would split the line that
 * holds the name.
 */
const pdfs = ['a\n.pdf', 'b.pdf'].map((name) => ({ name, text: 'Words' }))

// The expected objects name only the parts that matter to a case. With two documents, 3930 typed
// letters leave room for one name and 3990 for none, yet the typed text stays whole.
test.each([
  [
    { text: composeMessage(' Read these ', pdfs) },
    { text: 'Read these', pdfNames: ['a .pdf', 'b.pdf'], attachmentCount: 2 },
  ],
  [
    { text: composeMessage('x'.repeat(3930), pdfs) },
    { text: 'x'.repeat(3930), pdfNames: ['a .pdf'] },
  ],
  [{ text: composeMessage('x'.repeat(3990), pdfs) }, { text: 'x'.repeat(3990), pdfNames: [] }],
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

test('a long document leaves room for the others in a message', () => {
  // The short text must survive between two that would each fill the message alone.
  const texts = ['a'.repeat(9000), 'Short', 'b'.repeat(9000)]
  const message = composeMessage(
    'Compare',
    texts.map((text, index) => ({ name: `${index}`, text })),
  )
  expect(message).toHaveLength(MAX_MESSAGE_LENGTH)
  // The two long texts are cut, but each keeps at least 1800 letters.
  expect(message).toMatch(
    /^Compare\n\n-.*0\n.*\na{1800,}\n\n-.*1\n.*\nShort\n\n-.*2\n.*\nb{1800,}$/s,
  )
})
