/*
 * Tests the clients for journals, sync drives and self-hosted servers, mostly with real requests
 * to local services. `signedIn` gives a set-up with a client that bears the user's token;
 * `clientOf` makes one for another user. Several tests then replace the answer of `/cloud/list` to
 * see how a damaged or oversized list is taken: it is either rejected or marked as incomplete.
 */
import { linkSelfHostedDrive, listClouds } from '@window/accounts/clients/clouds'
import { refusalOf } from '@window/accounts/clients/requests'
import {
  isSelfHostedAddress,
  listSelfHostedTags,
  selfHostedDrive,
} from '@window/accounts/clients/selfHosted'
import * as drives from '@window/accounts/clients/syncDrives'
import { HttpClient } from '@window/services/remote/http'
import { expect, test, vi } from 'vitest'
import type { User } from '../standins/users'
import { opensslKeys, PASSPHRASE } from './opensslKeys'
import { twoDevices } from './setUp'

async function signedIn() {
  const setting = await twoDevices('sync')
  function clientOf(user: User): HttpClient {
    const client = new HttpClient()
    // Every client gets a token of its own, so two users can act side by side in one test.
    client.setBearer(setting.users.issueToken(user))
    return client
  }
  return { ...setting, clientOf, client: clientOf(setting.user) }
}

test('an encrypted drive is created with validated keys, and joined by invitation', async () => {
  const { client, clientOf, users } = await signedIn()
  const keys = opensslKeys()
  // The validated keys, not the raw ones, go on to the creation of the drive.
  const validated = await drives.validateDriveKeys(client, { ...keys, testData: 'x' }, PASSPHRASE)
  const created = await drives.createSyncDrive(client, '', validated ?? null)
  // The empty name passed above comes back as the default title.
  expect(created).toMatchObject({ displayName: 'My Journal', encryption: keys })

  const guest = clientOf(users.add())
  const invitation = await drives.inviteToSyncDrive(client, created?.id ?? '')
  // `refusalOf` turns the rejection into its code, so the test sees why joining failed and not
  // merely that it did.
  expect(await drives.joinSyncDrive(guest, 'wrong').catch(refusalOf)).toBe('invite_not_found')
  const joined = await drives.joinSyncDrive(guest, invitation?.inviteCode ?? '')
  // Owner and guest must share one `linkedAccountId`, as it is the same drive.
  expect(joined?.linkedAccountId).toBe(created?.linkedAccountId)
})

// In turn: no status, a status without data, an error that does carry a list, and plain text in
// place of JSON.
test.each([{}, { status: 'ok' }, { status: 'error', data: [] }, 'Log in to the hotel network'])(
  'the reply %j is not taken for an empty list of journals',
  async (reply) => {
    const { client, functions } = await signedIn()
    functions.route('/cloud/list', () => reply)
    await expect(listClouds(client)).rejects.toThrow()
  },
)

test('a journal that cannot be read leaves the list incomplete', async () => {
  const { client, functions, user } = await signedIn()
  const clouds = functions.cloudsOf(user)
  // In turn: no record at all, one that lacks most fields, and one whose `encryption` has the
  // wrong type. The odd one goes first, so the readable journals after it must survive it.
  for (const odd of [null, { id: 'b' }, { ...clouds[0], encryption: 'on' }]) {
    functions.route('/cloud/list', () => ({ status: 'ok', data: [odd, ...clouds] }))
    expect(await listClouds(client)).toMatchObject({ clouds, isComplete: false })
  }
})

test('names, tokens and lists that would hold up the window are cut', async () => {
  const { client, functions, user } = await signedIn()
  const [cloud] = functions.cloudsOf(user)
  const recordOf = (word: string) => {
    // One word fills all the text fields, so a field that is left uncut fails the comparison.
    const texts = { displayName: word, emailLower: word, emailToken: word, zapierToken: word }
    return { ...cloud, ...texts, emailNotification: { hour: 9, emailLower: word } }
  }
  // 600 journals with texts of 1100 characters go in; 500 with texts of 1000 are expected back.
  // The list counts as incomplete because 100 journals are dropped.
  const data = Array(600).fill(recordOf('N'.repeat(1100)))
  functions.route('/cloud/list', () => ({ status: 'ok', data }))
  const clouds = Array(500).fill(recordOf('N'.repeat(1000)))
  expect(await listClouds(client)).toMatchObject({ clouds, isComplete: false })
})

test('a self-hosted drive is linked only with a token that its server accepts', async () => {
  const { client, selfHosted, functions } = await signedIn()
  const { drive, access } = selfHosted.addDrive()
  drive.add({ tags: ['home'] })
  await expect(linkSelfHostedDrive(client, { ...access, apiToken: 'x' }, 'Home')).rejects.toThrow()
  // The refused token must leave no link behind, so the check has to come before the linking.
  expect(functions.links).toEqual([])

  expect(await linkSelfHostedDrive(client, access, 'Home')).toMatchObject({ src: 'self' })
  // One entry was added with this tag, hence the count of 1.
  const tags = [{ _id: drive.tags.all()[0]?.id, name: 'home', entriesCount: 1 }]
  expect(await listSelfHostedTags(access, ['*'])).toEqual({ lastId: '', tags })
})

test('a change list without news keeps the place that it was read from', async () => {
  const answer = { status: 'ok', data: { changes: [], lastId: null } }
  // Replaces a single request. Its `lastId` is null, so the expected `7` can come only from the
  // place passed in.
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(Response.json(answer))
  const drive = selfHostedDrive({ url: 'https://home.example', syncDriveId: 'a', apiToken: 'b' })
  expect(await drive.changes('entryChanges', '7')).toMatchObject({ pageToken: '7', hasMore: false })
})

// Plain http passes for the loopback address but not for a named host, even one that begins with
// `localhost`. An address without a scheme is refused.
test.each([
  ['https://home.example', true],
  ['http://127.0.0.1:8080', true],
  ['http://home.example', false],
  ['http://localhost.example', false],
  ['home.example', false],
])('%s may be a self-hosted address: %s', (address, isAllowed) => {
  expect(isSelfHostedAddress(address)).toBe(isAllowed)
})
