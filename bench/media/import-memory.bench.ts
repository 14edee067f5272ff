/*
 * Measures the host's peak memory while it imports notes with large attachments, to show whether
 * memory grows with the size of the file. A generator writes the file piece by piece, and a
 * listener in the window then stores and acknowledges each arriving entry. The listener must be in
 * place before the import starts. Each size runs in a fresh host, because a peak never falls again
 * within one process.
 */
import { randomBytes } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { defineBenchmark } from '../measure'
import { MEGABYTE, peakHostMemory } from './largeFiles'

const NOTE_MEGABYTES = 5

function* enex(notes: number): Generator<string> {
  // Base64 makes four characters of three bytes, so 3.75 MB of random bytes become 5 MB of text,
  // before the line breaks.
  const photo = randomBytes(NOTE_MEGABYTES * MEGABYTE * 0.75)
  // One photo serves all notes, so the process that writes the file never holds the whole of it.
  const data = photo.toString('base64').replace(/.{76}/g, '$&\n')
  yield '<en-export>'
  for (let count = 1; count <= notes; count++) {
    yield `<note><title>Note ${count}</title><content><![CDATA[<div>Text</div>]]></content>`
    yield `<resource><data encoding="base64">${data}</data>`
    yield '<resource-attributes><file-name>a.jpg</file-name></resource-attributes></resource></note>'
  }
  yield '</en-export>'
}

/** Asks of the host what the import dialog does: one entry at a time, its media into the store. */
function storeArrivingMedia(): string[] {
  const { invoke, on } = window.ridevaBridge
  const stored: string[] = []
  // The end of a chain of promises: each entry waits for the one before it to be stored and
  // acknowledged, even if several arrive together.
  let saving: Promise<unknown> = Promise.resolve()
  on('main->renderer:importEntry', ({ ticket, mediaFilePaths: [newPath] }) => {
    const name = `${ticket}.jpg`
    const prefixes = ['mediaFilesV1', 'default']
    const request = JSON.stringify({ baseFolder: 'userData', prefixes, name, newPath })
    saving = saving.then(async () => {
      const saved = await invoke('renderer->main:moveFromImporterToIncomingPersistedFile', request)
      if (saved) stored.push(name)
      const outcome = saved ? 'whole' : 'withoutSomeMedia'
      await invoke('renderer->main:acknowledgeImportEntry', { ticket, outcome })
    })
  })
  // Still empty when returned. The caller keeps a handle to this same array and reads it once the
  // import is over.
  return stored
}

function importNotes(megabytes: number): Promise<number> {
  return peakHostMemory(async (app) => {
    // Rounded up to whole notes: 1,024 MB gives 205 notes, and 10 MB gives 2.
    const notes = Math.ceil(megabytes / NOTE_MEGABYTES)
    const file = join(app.files, 'notes.enex')
    await writeFile(file, enex(notes))
    const stored = await app.page.evaluateHandle(storeArrivingMedia)

    await app.answerDialog(file)
    const picked = await app.invoke('renderer->main:pickFile', { linkedAccountId: 'default' })
    if (!picked.status) throw new Error(picked.errorCode)
    await app.invoke('renderer->main:importFile', { ...picked, linkedAccountId: '' })
    // A photo that was not stored is missing from the list, so a cheap but incomplete import
    // cannot pass as a low figure.
    if ((await stored.jsonValue()).length !== notes) throw new Error('Some notes did not arrive')
  })
}

/** The host's peak memory while it imports 1 GB of notes with attachments, against 10 MB. */
export default defineBenchmark({
  unit: 'MB',
  limit: 2,
  run: async () => ({ ours: await importNotes(1024), baseline: await importNotes(10) }),
})
