/*
 * Checks which body and headers `servePages` answers with, and how the header rewriter treats
 * headers that are already there. `get` builds a new folder for each call and returns the body as
 * text. Pages have the configuration put in before `</head>`, so the patterns look at the end of
 * the text.
 */
import { join } from 'node:path'
import { temporaryFolder } from '@host/disk/testing/temporaryFolder'
import { resolveConfig } from '@shared/config/publicConfig'
import { expect, test } from 'vitest'
import { writeAtomically } from '../../disk/writeAtomically'
import { createHeaderRewriter } from './headers'
import { servePages } from './pages'

async function get(path: string, { accept = 'text/html,*/*', settings = {} } = {}) {
  const root = temporaryFolder()
  // The secret lies beside the served folder, so it can only turn up if a path climbs out of
  // `public`.
  const files = {
    'secret.txt': 'secret',
    'public/index.html': '<head></head>window',
    'public/ziduruve3/word/index.html': '<head></head>frame',
  }
  for (const [name, text] of Object.entries(files)) await writeAtomically(join(root, name), text)
  const config = resolveConfig(settings, { version: '1', build: 'linux' })
  const request = new Request(`rideva-assets://frontend/${path}`, { headers: { accept } })
  return (await servePages(join(root, 'public'), config)(request)).text()
}

// The path is split before it is decoded, so `..%2Fsecret.txt` becomes the one segment
// `../secret.txt`, which is refused. A lone `%` fails to decode and ends as the same 404.
test.each([
  ['', /window$/],
  ['atlas/AtlasView?zoom=2', /window$/],
  ['atlas/-36.85,174.76', /window$/],
  ['ziduruve3/word', /frame$/],
  ['ziduruve3/none', /^not_found$/],
  ['..%2Fsecret.txt', /^not_found$/],
  ['%', /^not_found$/],
])('the page at %j', async (path, expected) => {
  expect(await get(path)).toMatch(expected)
})

test('a missing file is not answered by a page', async () => {
  expect(await get('assets/none.js', { accept: '*/*' })).toBe('not_found')
})

test('the window asks again for pages that an update is replacing', async () => {
  const config = resolveConfig({}, { version: '1', build: 'linux' })
  // The folder is empty, so even `index.html` is missing, as it can be in the middle of an update.
  const serve = servePages(temporaryFolder(), config)
  const refresh = async (path: string, accept: string) => {
    const request = new Request(`rideva-assets://frontend/${path}`, { headers: { accept } })
    return (await serve(request)).headers.get('refresh')
  }
  expect(await refresh('', 'text/html,*/*')).toBe('1')
  expect(await refresh('ziduruve3/word/index.html', 'text/html,*/*')).toBeNull()
  expect(await refresh('assets/none.js', '*/*')).toBeNull()
})

test('a setting cannot break out of the embedded configuration', async () => {
  // `</script>` would end the element early, and `$'` would be expanded by a replacement given as
  // a plain string. The `<` travels as a JSON escape, which parsing turns back.
  const html = await get('', { settings: { RIDEVA_BUILD: "</script>$'" } })
  const [, json = ''] = /json">(.*?)<\/script>/.exec(html) ?? []
  expect(JSON.parse(json).build).toBe("</script>$'")
})

test('a header is replaced under its own spelling, and a cache header is kept', () => {
  // The names are in lower case to show that matching ignores case; otherwise the origin would
  // appear twice, under two spellings.
  const received = { 'cache-control': ['no-store'], 'access-control-allow-origin': ['other'] }
  expect(createHeaderRewriter('own').response(received)).toEqual({
    'cache-control': ['no-store'],
    'access-control-allow-origin': 'own',
    'Access-Control-Allow-Headers': '*',
  })
})
