// How the views reach the media of a linked journal.
import type { SaveFileRequest, ZipExportV2Request } from '@shared/channels/files'
import type { MediaEncryption, PersistRequest } from '@shared/channels/media'
import {
  mediaAddress,
  mediaThumbnailAddress,
  reducedPictureAddress,
  variantAddress,
} from '@shared/fileAddresses'
import type { EntryV2, MediaFileV1, MediaFileV2 } from '@shared/journal/records'
import { MediaLimits } from '@shared/journal/mediaTypes'
import { deleteMediaFileV2Variants, mediaFilesOfEntryV2 } from '@shared/journal/v2/media'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { hostMediaStore } from '@window/services/host/mediaStore'
import { fetchDriveAccessToken } from '../clients/clouds'
import { driveDownloadUrl } from '../clients/googleDrive'
import { syncDriveIdOf } from '../clients/paths'
import { logFailure } from '../clients/requests'
import { getSyncDriveFile } from '../clients/syncDriveContent'
import type { FileVariant, VariantSize } from '../clients/wire'
import { openRemoteDrive, signedInClient, type RemoteDrive } from './remoteDrive'

const SIZES: VariantSize[] = ['small', 'medium', 'large', 'original']

type ShownFile = Pick<MediaFileV2, 'linkedAccountId' | 'externalId' | 'fileName' | 'mimeType'> & {
  id: number | string
}

const isPicture = (file: ShownFile) => file.mimeType.startsWith('image/')

const folderOf = (file: ShownFile, size: VariantSize) => [
  'mediaFilesV2',
  file.linkedAccountId,
  size,
]

function fileKeyOf({ encryptedSharedKey, iv }: FileVariant) {
  return encryptedSharedKey && iv ? { encryptedSharedKey, iv } : null
}

function encryptionOf(drive: RemoteDrive, variant: FileVariant): MediaEncryption | null {
  const fileKey = fileKeyOf(variant)
  if (!fileKey) return null
  if (!drive.passphrase) throw new Error('The file is encrypted, but its drive has no keys')
  const { encryptedPrivateKey } = drive.account
  return { ...fileKey, encryptedPrivateKey, passphrase: drive.passphrase }
}

/** A larger size serves too, but the original of a video or a sound is no thumbnail. */
function sizesFor(file: ShownFile, size: VariantSize): VariantSize[] {
  const sizes = SIZES.slice(SIZES.indexOf(size))
  return isPicture(file) || size === 'original' ? sizes : sizes.slice(0, -1)
}

/** The server of an encrypted drive cannot reduce a picture, and others may leave a GIF as it is. */
function addressOfVariant(file: ShownFile, size: VariantSize, name: string, wanted = size) {
  const address = variantAddress(file.linkedAccountId, size, name)
  const isTooLarge = size === 'original' || file.mimeType === 'image/gif'
  return isTooLarge && wanted !== 'original' ? reducedPictureAddress(address, wanted) : address
}

async function findStored(file: ShownFile, sizes: VariantSize[]): Promise<string | null> {
  for (const size of sizes) {
    const name = await hostMediaStore().findVariant(folderOf(file, size), `${file.id}.`)
    if (name) return addressOfVariant(file, size, name, sizes[0])
  }
  return null
}

/** What other devices record and send may be larger. */
const MOST_PICTURE_BYTES = MediaLimits.MAX_MEDIA_FILE_SIZE_MB * 1024 * 1024

async function download(file: ShownFile, sizes: VariantSize[]) {
  const row = await db.mediaFilesV2.get(file.id as number)
  const drive = await openRemoteDrive(file.linkedAccountId)
  const { variants = {} } = await drive.client.getFile(file.externalId)
  const size = sizes.find((candidate) => variants[candidate])
  const variant = size && variants[size]
  if (!variant) return null
  const name = `${file.id}${variant.ext}`
  const request: PersistRequest = {
    baseFolder: 'userData',
    prefixes: folderOf(file, size),
    name,
    url: variant.path,
    encryption: encryptionOf(drive, variant),
    ...((isPicture(file) || size !== 'original') && { maxSize: MOST_PICTURE_BYTES }),
  }
  const stored = await bridge.invoke(
    'renderer->main:persistThumbnailResource',
    JSON.stringify(request),
  )
  if (row && !(await db.mediaFilesV2.get(row.id))) {
    // Deleted while it was on its way.
    await deleteMediaFileV2Variants(row, hostMediaStore())
    return null
  }
  return stored ? addressOfVariant(file, size, name, sizes[0]) : null
}

const downloads = new Map<string, Promise<string | null | undefined>>()

/**
 * An address that shows a second-generation file: a picture in the three reduced sizes, the file
 * itself as "original". Fetches and decrypts it at first use. Null when there is no such picture
 * or it cannot be had now.
 */
export async function mediaFileV2Address(
  file: ShownFile,
  size: VariantSize,
): Promise<string | null> {
  const { linkedAccountId, externalId, fileName: name } = file
  if (!externalId) {
    const media = { table: 'mediaFilesV2', linkedAccountId, name, incoming: true } as const
    const showsItself = isPicture(file) || size === 'original'
    return showsItself ? mediaAddress(media) : mediaThumbnailAddress(media)
  }
  const sizes = sizesFor(file, size)
  const stored = await findStored(file, sizes)
  if (stored) return stored

  const key = `${linkedAccountId}/${size}/${file.id}`
  const running =
    downloads.get(key) ??
    download(file, sizes)
      .catch(logFailure)
      .finally(() => downloads.delete(key))
  downloads.set(key, running)
  return (await running) ?? null
}

/** A variant's address on the sync service, for a file of which no copy is to be kept. */
export async function displayAddress(
  { linkedAccountId, externalId }: Pick<MediaFileV2, 'linkedAccountId' | 'externalId'>,
  size: VariantSize,
): Promise<string | null> {
  const syncDriveId = syncDriveIdOf(linkedAccountId)
  const reply = await getSyncDriveFile(await signedInClient(), syncDriveId, externalId, [size])
  return reply?.data?.variants?.[size]?.path ?? null
}

export async function driveAccessToken(linkedAccountId: string): Promise<string> {
  return fetchDriveAccessToken(await signedInClient(), linkedAccountId)
}

type Download = Pick<SaveFileRequest, 'url' | 'name' | 'ext' | 'encryption' | 'accessToken'>

const withoutDot = (ext: string) => ext.replace(/^\./, '')

/** Where the host gets a file's original; null when the server has none. Rejects on failure. */
export async function originalDownload(file: MediaFileV1 | MediaFileV2): Promise<Download | null> {
  if ('googleFId' in file) {
    if (!file.googleFId) return null
    const url = driveDownloadUrl(file.googleFId)
    const accessToken = await driveAccessToken(file.linkedAccountId)
    return { url, name: file.name, ext: withoutDot(file.ext), accessToken }
  }
  if (!file.externalId) return null
  const drive = await openRemoteDrive(file.linkedAccountId)
  const original = (await drive.client.getFile(file.externalId)).variants?.original
  if (!original) return null
  const encryption = encryptionOf(drive, original)
  return { url: original.path, name: file.externalId, ext: withoutDot(original.ext), encryption }
}

type ExportMedia = Pick<
  ZipExportV2Request,
  'resolvedRemoteFiles' | 'incomingFiles' | 'encryptionInfo'
>

/** The media of an entry's ZIP export. Without an address, the host counts a file as missing. */
export async function entryExportMedia({
  linkedAccountId,
  ...entry
}: EntryV2): Promise<ExportMedia> {
  const files = await mediaFilesOfEntryV2(db, linkedAccountId, entry.id)
  const incomingFiles = files
    .filter((file) => !file.externalId)
    .map(({ fileName, ext }) => ({ linkedAccountId, fileName, ext }))
  const uploaded = files.filter((file) => file.externalId)
  if (!entry.externalId || uploaded.length === 0) {
    return { resolvedRemoteFiles: [], incomingFiles, encryptionInfo: null }
  }

  const drive = await openRemoteDrive(linkedAccountId).catch(logFailure)
  const listed = await drive?.client.listFiles(entry.externalId).catch(logFailure)
  const resolvedRemoteFiles = uploaded.map(({ externalId, ext }) => {
    const original = listed?.find(({ id }) => id === externalId)?.variants?.original
    if (!original) return { name: externalId + ext, url: '' }
    return { name: externalId + original.ext, url: original.path, encryption: fileKeyOf(original) }
  })
  const encryptionInfo = drive?.passphrase
    ? {
        passphrase: drive.passphrase,
        encryption: { encryptedPrivateKey: drive.account.encryptedPrivateKey },
      }
    : null
  return { resolvedRemoteFiles, incomingFiles, encryptionInfo }
}
