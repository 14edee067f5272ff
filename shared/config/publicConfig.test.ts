/*
 * Checks that `isConfigured` refuses empty and placeholder addresses and accepts others.
 */
import { expect, test } from 'vitest'
import { isConfigured } from './publicConfig'

// `.invalid` matters only where the host ends, before a port or path.
test.each([
  ['', false],
  ['https://sync.rideva.invalid', false],
  ['https://sync.rideva.invalid:8443/v1', false],
  ['https://invalid.example.com/a.invalid', true],
  ['http://127.0.0.1:4000/v1', true],
])('%j is configured: %s', (address, expected) => {
  expect(isConfigured(address)).toBe(expected)
})
