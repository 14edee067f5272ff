/*
 * Pins the accepted forms: quoted local parts and bracketed IPv4 hosts pass, one-letter top-level
 * domains and address lists don't.
 */
import { expect, test } from 'vitest'
import { isDeliverableAddress } from './emailAddress'

test.each(['a.b+c@mail.example.com', '"a b"@Example.COM', 'é@[10.0.0.1]'])('accepts %s', (text) => {
  expect(isDeliverableAddress(text)).toBe(true)
})

test.each(['', 'a', 'a@b', 'a@b.c', 'a..b@example.com', 'a b@example.com', 'a@b.com, c@d.com'])(
  'refuses %j',
  (text) => expect(isDeliverableAddress(text)).toBe(false),
)
