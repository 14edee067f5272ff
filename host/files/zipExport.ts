import { jsonText } from '@host/app/channels'
import type { HostContext } from '@host/app/context'
import { signalAttention } from '@host/app/window/attention'
import { bearer, download, throughCipher } from '@host/media/byteStreams'
import { fileDecipher, fileKey, importEncryptedPrivateKey } from '@host/media/endToEnd'
import { lastSegment } from '@host/media/folders'
import type { MediaStore } from '@host/media/mediaStore'
import { accountFolder } from '@shared/fileAddresses'
import { z } from 'zod'
import { chooseTarget, saveDialogTexts } from './dialogs'
import { writeArchive, type ExportMember, type MediaSource } from './zipWriter'

const text = z.string()

const requestV2 = saveDialogTexts.extend({
  externalEntryId: text,
  json: text,
  resolvedRemoteFiles: z.array(z.object({ name: text, url: text, encryption: fileKey.nullish() })),
  incomingFiles: z.array(z.object({ linkedAccountId: text, fileName: text })),
  encryptionInfo: z
    .object({ encryption: z.object({ encryptedPrivateKey: text }), passphrase: text })
    .nullish(),
})

const mediaList = z.array(z.object({ googleFId: text.nullish(), name: text })).nullable()
const itemsV1 = z.array(z.object({ jId: text, json: text, mediaFilesJson: jsonText(mediaList) }))
const requestV1 = saveDialogTexts.extend({
  exportId: text.optional(),
  accessToken: text.nullish(),
  linkedAccountId: text,
  data: itemsV1,
  original: z.boolean(),
})

function membersV2(
  { platform: { fetch } }: HostContext,
  store: MediaStore,
  request: z.output<typeof requestV2>,
): ExportMember[] {
  const { encryptionInfo: drive } = request
  const privateKey = drive
    ? importEncryptedPrivateKey(drive.encryption.encryptedPrivateKey, drive.passphrase)
    : null

  const remote = request.resolvedRemoteFiles.map(({ name, url, encryption }) => ({
    name: lastSegment(name),
    content: [
      async () =>
        encryption
          ? throughCipher(download(fetch, url), fileDecipher(encryption, privateKey))
          : download(fetch, url),
    ],
  }))
  const incoming = request.incomingFiles.map(({ linkedAccountId, fileName }) => ({
    name: fileName,
    content: [() => store.read('incomingFiles', ['mediaFilesV2', linkedAccountId, fileName])],
  }))
  return [
    { name: `${request.externalEntryId}.json`, content: request.json },
    ...remote,
    ...incoming,
  ]
}

function membersV1(
  { config, platform: { fetch } }: HostContext,
  store: MediaStore,
  request: z.output<typeof requestV1>,
): ExportMember[] {
  const prefixes = ['mediaFilesV1', accountFolder(request.linkedAccountId)]
  const { accessToken } = request
  function onDrive(id: string): MediaSource[] {
    const url = `${config.googleApisBaseUrl}/drive/v3/files/${encodeURIComponent(id)}?alt=media`
    return accessToken ? [async () => download(fetch, url, bearer(accessToken))] : []
  }

  function mediaMember({ googleFId, name }: { googleFId?: string | null; name: string }) {
    // A file moves from the one tree to the other once Drive has it.
    const stored = (['files', 'incomingFiles'] as const).map(
      (tree) => () => store.read(tree, [...prefixes, name]),
    )
    if (!googleFId) return { name, content: stored }
    if (request.original) return { name, content: onDrive(googleFId), substitutes: stored }
    return { name, content: [...stored, ...onDrive(googleFId)] }
  }

  return request.data.flatMap(({ jId, json, mediaFilesJson }): ExportMember[] => [
    { name: `${jId}.json`, content: json },
    ...(mediaFilesJson ?? []).map(mediaMember),
  ])
}

function proposedNameV1(entries: { jId: string }[]): string {
  const [first, second] = entries
  return first && !second ? `rideva-single-${first.jId}.zip` : `rideva-multiple-${Date.now()}.zip`
}

export function registerZipExportChannels(context: HostContext, store: MediaStore): void {
  async function exportTo(target: string, members: ExportMember[], concurrency: number) {
    const written = await writeArchive(context.userDataFolder, target, members, concurrency)
    signalAttention(context)
    return written
  }

  context.channels.handle(
    'renderer->main:exportToZipFromV2',
    { argument: requestV2, failure: false },
    async (request) => {
      const target = await chooseTarget(context, request, `${request.externalEntryId}.zip`)
      return target ? exportTo(target, membersV2(context, store, request), Infinity) : null
    },
  )

  /** The entries that have come before the request for their archive. */
  const received = new Map<string, z.output<typeof itemsV1>>()
  context.onPageLoad(() => received.clear())

  context.channels.handle(
    'renderer->main:addZipEntries',
    { argument: z.object({ exportId: text, data: itemsV1 }) },
    ({ exportId, data }) => {
      received.set(exportId, [...(received.get(exportId) ?? []), ...data])
    },
  )

  context.channels.handle(
    'renderer->main:exportToGoogleDriveZip',
    { argument: requestV1, failure: false },
    async ({ exportId = '', ...rest }) => {
      const request = { ...rest, data: [...(received.get(exportId) ?? []), ...rest.data] }
      received.delete(exportId)
      const target = await chooseTarget(context, request, proposedNameV1(request.data))
      return target ? exportTo(target, membersV1(context, store, request), 1) : null
    },
  )
}
