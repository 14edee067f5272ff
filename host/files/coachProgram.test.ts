/*
 * Runs the coach program channels against a test host and a server of archives built in memory.
 * Tests begin with enrolled, which installs p1, so later downloads have something to replace or
 * leave alone. An enrolment gives prompts, null when a later choice won, or an empty string after
 * a failure.
 */
import { serve } from '@host/media/testing/mediaHost'
import { expect, test, vi } from 'vitest'
import { startFilesHost } from './testing/filesHost'
import { tampered, withDeclaredSize, zipOf } from './testing/zips'

const INSTALLED = ['coachFiles/p1/author/face.png', 'coachFiles/p1/cover.jpg', 'coachFiles/p1/p1']

async function enrolled(files: Record<string, Buffer | string>) {
  const host = await startFilesHost()
  const program = await zipOf({ p1: 'a\r\nb\n', 'cover.jpg': 'cover' })
  const { url } = await serve({ '/p1.zip?v=2': program, '/face.png': 'face', ...files })
  const enrol = (archive: string, portrait?: string) =>
    host.invoke('downloadCoachProgram', {
      coachUrl: url + archive,
      coachAuthorImageUrl: portrait && url + portrait,
    })
  return { host, enrol, lines: await enrol('/p1.zip?v=2', '/face.png') }
}

test('installs one program at a time, with or without a portrait', async () => {
  const { host, enrol, lines } = await enrolled({
    '/p2.zip': await zipOf({ 'p2.txt': 'a' }),
    '/My%20caf%C3%A9.zip': await zipOf({ 'My café': 'a\nb', 'cover.jpg': 'cover' }),
  })
  // Prompts are split at \n alone, so the \r stays and the final line break yields an empty third
  // one.
  expect(lines).toEqual(['a\r', 'b', ''])
  expect(await host.textAt('coach-program-thumbnail/p1')).toBe('cover')
  expect(await host.textAt('coach-program-author-thumbnail/p1/author')).toBe('face')

  // The parsed address names the folder My%20caf%C3%A9, while its prompts are found under the
  // decoded My café.
  expect(await enrol('/My café.zip')).toEqual(['a', 'b'])
  expect(await host.textAt('coach-program-thumbnail/My%20caf%C3%A9')).toBe('cover')
  expect(await enrol('/p2.zip')).toEqual([])
  // These would mean coachFiles itself or its parent, so p2 must outlast them.
  for (const name of ['', '..', '.']) await host.invoke('deleteCoachProgram', name)
  expect(host.files()).toEqual(['coachFiles/p2/p2.txt'])
  await host.invoke('deleteCoachProgram', 'p2')
  expect(host.files()).toEqual([])
})

test('a slow download does not replace a program that was chosen after it', async () => {
  const { host, enrol } = await enrolled({
    '/slow.zip': await zipOf({ slow: 'a' }),
    '/later.zip': await zipOf({ later: 'b' }),
  })
  const { platform } = host.context
  // Taken before the spy replaces it, or the mock would call itself.
  const { fetch } = platform
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  vi.spyOn(platform, 'fetch').mockImplementation(async (url, init) => {
    if (String(url).endsWith('/slow.zip')) await released
    return fetch(url, init)
  })
  const slow = enrol('/slow.zip')
  expect(await enrol('/later.zip')).toEqual(['b'])
  release()
  // p1 was choice 1, slow 2 and later 3; with 3 installed, 2 is no longer wanted.
  expect(await slow).toBeNull()
  expect(host.files()).toEqual(['coachFiles/later/later'])
})

test('a failed or hostile download changes nothing', async () => {
  // Without its extension, "...zip" is "..", no usable folder name. Each tampered name keeps its
  // length, so the lengths and offsets stored in the archive still hold. The 2e6 bytes of long
  // exceed the 1 MiB allowed for prompts.
  const archives = {
    '/...zip': await zipOf({ a: 'a' }),
    '/up.zip': tampered(await zipOf({ 'xx/xx/xx/xx/a': 'a' }), 'xx/', '../'),
    '/back.zip': tampered(await zipOf({ 'xx/xx/xx/xx/a': 'a' }), 'xx/', '..\\'),
    '/absolute.zip': tampered(await zipOf({ 'xtmp/a': 'a' }), 'xtmp', '/tmp'),
    '/link.zip': await zipOf({ link: '/etc' }, { mode: 0o120777 }),
    '/bomb.zip': withDeclaredSize(await zipOf({ zeros: Buffer.alloc(1e6) }), 'zeros', 10),
    '/long.zip': await zipOf({ long: Buffer.alloc(2e6, 'a') }),
    '/text.zip': 'not an archive',
  }
  const { host, enrol } = await enrolled({ ...archives, '/good.zip': await zipOf({ a: 'a' }) })
  for (const path of [...Object.keys(archives), '/missing.zip', '/cut']) {
    expect(await enrol(path), path).toBe('')
  }
  // Only the portrait fails here, and the unpacked program goes with it.
  expect(await enrol('/good.zip', '/missing.png')).toBe('')
  // One piece already exceeds the 500 MiB limit, and the stream never ends by itself.
  const piece = new Uint8Array(501 * 1024 * 1024)
  const endless = new ReadableStream({ pull: (stream) => stream.enqueue(piece) })
  vi.spyOn(host.context.platform, 'fetch').mockResolvedValue(new Response(endless))
  expect(await enrol('/endless.zip')).toBe('')
  expect(host.files()).toEqual(INSTALLED)
})
