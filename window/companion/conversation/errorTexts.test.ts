/*
 * Checks which words the user reads for refused calls, failed uploads and failed messages, and
 * that odd codes from the service are not repeated to the user.
 */
import { HttpError } from '@window/services/remote/http'
import { expect, test } from 'vitest'
import type { ZuzoMessage } from '../core/records'
import { describeMessageError, describeServiceError } from './errorTexts'

// 'constructor' is a name that plain objects inherit; the lookup must not find it. A code that
// does not look like an id gives way to the HTTP status.
test.each([
  [503, { status: 'conversation_busy' }, 'Rideva is still handling the previous message.'],
  [400, { status: 'invalid_attachments' }, 'Choose up to 5 attachments.'],
  [400, { status: 'constructor' }, 'Request failed: constructor'],
  [400, { status: 'visit example.com' }, 'Request failed: 400'],
  [502, null, 'Request failed: 502'],
])('status %i with %j reads %j', (status, body, text) => {
  expect(describeServiceError(new HttpError('', 'status', status, body))).toBe(text)
})

// The error's own message is withheld because of its name.
test('a failed upload is told in our words', () => {
  const failure = Object.assign(new Error('check the payload'), { name: 'FirebaseError' })
  expect(describeServiceError(failure)).toContain('Connection failed')
})

test.each([
  ['odd_code', 'Rideva could not complete this message. (odd_code)'],
  ['visit example.com', 'Rideva could not complete this message.'],
])('a message that failed with %j reads %j', (error, text) => {
  expect(describeMessageError({ error } as ZuzoMessage)).toBe(text)
})
