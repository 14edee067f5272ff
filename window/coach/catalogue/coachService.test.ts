/*
 * Checks what the catalogue's readers make of a served body and which address they ask for. Only
 * the client's request is replaced, so the schemas and the renaming of keys run as they are.
 */
import { HttpClient } from '@window/services/remote/http'
import { expect, test, vi } from 'vitest'
import { coachService } from './coachService'

function clientGiving(body: unknown) {
  const client = new HttpClient()
  return { client, request: vi.spyOn(client, 'request').mockResolvedValue(body) }
}

test('a program is rebuilt in camel case, from an address that its id cannot leave', async () => {
  const served = {
    name: 'A'.repeat(200_000),
    description_short: 's',
    bg_color: 'red',
    'image@2x': 'i',
    related_articles: Array(20_000).fill({ title: 'a' }),
    extra: 1,
  }
  const { client, request } = clientGiving(served)
  // The name is cut from 200,000 characters to 1000, the articles from 20,000 to 500, and the
  // unknown key is dropped.
  expect(await coachService.fetchCoachProgram(client, '../a?b')).toStrictEqual({
    name: 'A'.repeat(1000),
    shortDescription: 's',
    bgColor: 'red',
    'image@2x': 'i',
    relatedArticles: Array(500).fill({ title: 'a' }),
  })
  // The id's slash and question mark arrive escaped.
  expect(request.mock.lastCall?.[1]).toMatch(/\/v2\/programs\/\.\.%2Fa%3Fb\.json$/)
})

test.each(['', null, '<html>Sign in to this network</html>'])('%j is no result', async (body) => {
  expect(await coachService.fetchCoachHomePage(clientGiving(body).client)).toBeUndefined()
})
