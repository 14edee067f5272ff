import type { KeyObject } from 'node:crypto'
import { extname } from 'node:path'
import { readMemberText, withZipMembers, type ZipMember } from '@host/files/zipArchive'
import { MAX_MEDIA_FILE_SIZE } from '@host/media/limits'
import type { EncryptedArchivePrompt } from '@shared/channels/import'
import { importAppleJournal, probeAppleJournal } from './foreign/appleJournal'
import { importDaylio } from './foreign/daylio'
import { importDayOneV1, importDayOneV2 } from './foreign/dayOne'
import { importEvernote } from './foreign/evernote'
import { holdsJsonList } from './foreign/jsonList'
import type { ImportRun } from './importRun'
import {
  folderName,
  hasExtension,
  jsonMembers,
  PRIVATE_KEY_MEMBER,
  readMemberJson,
  withoutOuterFolder,
} from './members'
import { importEncryptedV2Archive } from './own/encryptedArchive'
import { beginsWithEntryV2, isPayloadV2 } from './own/entryFolders'
import { importRidevaV1, importRidevaV2 } from './own/plainArchives'

function readArchive<T>(file: string, run: ImportRun, use: (members: ZipMember[]) => Promise<T>) {
  // macOS adds attribute files that are named like the real ones, in a folder of their own or not.
  const isContent = ({ name, fileName }: ZipMember) =>
    !name.startsWith('__MACOSX/') && !fileName.startsWith('._')
  return run.readFile('ZIP', () =>
    withZipMembers(file, async (all) => {
      const members = all.filter(isContent)
      // Some megabytes of an archive can unpack to photos that fill the disk. Larger ones are left out.
      const sizes = members.map(({ size }) => size).filter((size) => size <= MAX_MEDIA_FILE_SIZE)
      const unpacked = sizes.reduce((sum, size) => sum + size, 0)
      if (await run.findsRoomFor(unpacked)) return use(withoutOuterFolder(members))
    }),
  )
}

/** What the first JSON member that holds a record is. */
interface JsonProbe {
  /** A whole journal in one member, which may be too large to parse at once. */
  journal?: ZipMember
  json?: object
  /** Why a member before it could not be read. */
  damage?: unknown
}

async function probeJson(members: ZipMember[]): Promise<JsonProbe> {
  let damage: unknown
  for (const member of jsonMembers(members)) {
    try {
      if (await holdsJsonList(member, 'entries')) return { journal: member, damage }
      const json = await readMemberJson(member)
      if (json && typeof json === 'object') return { json, damage }
    } catch (error) {
      damage ??= error
    }
  }
  return { damage }
}

/** An export of several journals has a member for each. */
async function journalsAmong(members: ZipMember[], run: ImportRun): Promise<ZipMember[]> {
  const journals: ZipMember[] = []
  for (const member of jsonMembers(members)) {
    try {
      if (await holdsJsonList(member, 'entries')) journals.push(member)
    } catch (error) {
      run.reportUnreadable('JSON', error)
    }
  }
  return journals
}

/** Tells the archive's kind from its content, and runs the importer of that kind. */
async function importArchive(members: ZipMember[], run: ImportRun): Promise<void> {
  const { journal, json, damage } = await probeJson(members)

  if (isPayloadV2(json) || (await beginsWithEntryV2(members))) {
    console.log('Archive is guppy blue version 2')
    return importRidevaV2(members, run)
  }
  if (json && 'entries' in json) return run.reportUnreadable('JSON', 'Its entries are not a list')
  if (journal) {
    console.log('Archive is bee day one 2')
    // Our own importers need no such report: to them a damaged member is one failed entry.
    if (damage) run.reportUnreadable('JSON', damage)
    const journals = await journalsAmong(members, run)
    return run.readFile('JSON', () => importDayOneV2(members, journals, run))
  }

  const propertyLists = members.filter((member) => hasExtension(member, '.doentry'))
  if (propertyLists.length > 0) {
    console.log('Archive is ape day one')
    return importDayOneV1(members, propertyLists, run)
  }

  const pages = members.filter(
    (page) => hasExtension(page, '.html') && folderName(page) === 'Entries',
  )
  if (pages.length > 0) {
    if (!(await probeAppleJournal(pages))) return
    console.log('Archive is cat apple journal')
    return importAppleJournal(members, pages, run)
  }

  if (!json && damage) return run.reportUnreadable('JSON', damage)
  console.log('Archive is frog version 1')
  return importRidevaV1(members, run)
}

/** Imports the file into the run, unless it needs a passphrase first. */
export async function readImportFile(
  file: string,
  run: ImportRun,
): Promise<EncryptedArchivePrompt | void> {
  switch (extname(file).toLowerCase()) {
    case '.zip':
      return readArchive(file, run, async (members): Promise<EncryptedArchivePrompt | void> => {
        const key = members.find((member) => member.name === PRIVATE_KEY_MEMBER)
        if (!key) return importArchive(members, run)
        return {
          passphrase: true,
          encryptedPrivateKey: await readMemberText(key),
          encryptedFilePath: file,
          linkedAccountIdDirPath: run.workFolder,
        }
      })
    case '.enex':
      console.log('Archive is Evernote (dog)')
      return run.readFile('Evernote', () => importEvernote(file, run))
    default:
      console.log('Archive is Daylio v2 (cat)')
      return run.readFile('Daylio', () => importDaylio(file, run))
  }
}

export async function readEncryptedArchive(
  file: string,
  run: ImportRun,
  privateKey: KeyObject,
): Promise<void> {
  await readArchive(file, run, (members) => {
    console.log('Archive is guppy red version 2')
    return importEncryptedV2Archive(members, run, privateKey)
  })
}
