import { expect, test } from '../standins'
import { signInWithDrive } from './signedIn'

test('smoke', async ({ app, standIns }) => {
  await signInWithDrive(app, standIns, { passphrase: 'open sesame' })
  expect(app.errors).toEqual([])
})
