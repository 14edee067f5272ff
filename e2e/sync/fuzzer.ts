import { SyncState } from '@shared/journal/enums'
import type { Received } from '../standins/frame/exchange'
import type { Fault } from '../standins/frame/faults'
import { Overtaken, type Device, type Entry } from './device'
import type { Journal, ServerEntry } from './journal'
import { keyOf, Ledger } from './ledger'

/** The tag manager renames and deletes these; those named after a save stay until they are removed. */
const TAGS = ['home', 'work', 'trip', 'food']
const isLasting = (tag: string) => !TAGS.includes(tag)

const TEXT = /"text":"([^"]+)"/

/** Mulberry32. */
function seeded(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let bits = Math.imul(state ^ (state >>> 15), state | 1)
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61)
    return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32
  }
}

const textOf = (entry: Entry) => entry.text ?? entry.previewText

/** Drives devices at random over a bad network, and keeps the ledger by which they are judged. */
export class Fuzzer {
  readonly ledger = new Ledger()
  private readonly random: () => number
  private readonly running: Device[] = []
  private meddling: Promise<void> | undefined
  private serial = 0
  /** What an access token last saw: the version of a Drive file, or the place in the change list. */
  private readonly looks = new Map<string, number>()

  constructor(
    seed: number,
    private readonly journal: Journal,
    private readonly devices: Device[],
    /** The plain form of a text as the server gets it. */
    private readonly reveal: (text: string) => string,
  ) {
    this.random = seeded(seed)
  }

  async run(steps: number): Promise<void> {
    const { faults } = this.journal.standIns
    faults.atRandom = (request) => this.fault(request)
    for (let step = 0; step < steps; step++) {
      const device = this.pick(this.devices)
      await (this.random() < 0.4 ? this.sync(device) : this.act(device))
      await this.meddling
    }
    faults.clear()
  }

  private pick<Item>(items: Item[]): Item {
    return items[Math.floor(this.random() * items.length)] as Item
  }

  private fault(request: Received): Fault | undefined {
    const draw = this.random()
    if (draw < 0.06) return { kind: 'fail', code: this.pick([500, 503, 429]), reason: 'error' }
    if (draw < 0.09) return { kind: 'drop' }
    if (draw < 0.2 && !this.meddling) {
      this.meddling = this.meddle().finally(() => (this.meddling = undefined))
      return {
        kind: 'stall',
        wait: async () => this.meddling?.then(() => this.watchDrive(request)),
      }
    }
    this.watchDrive(request)
    if (draw <= 0.92) return undefined
    const text = TEXT.exec(request.body.toString())?.[1]
    if (text) this.ledger.excuse(this.reveal(text))
    return { kind: 'loseAnswer' }
  }

  /**
   * Google Drive cannot make a write depend on what it replaces, so what another device writes
   * between a device's look at a file and its own next request is not held against it. Nor is a
   * photo that arrives between its look at the changes and its deletion of the entry.
   */
  private watchDrive({ method, path, bearer, url }: Received): void {
    const { folder } = this.journal
    if (!folder) return
    const place = `${bearer} changes`
    if (path.endsWith('/changes')) return void this.looks.set(place, folder.log.position)
    const id = path.match(/\/files\/(gfile\d+)$/)?.[1]
    const file = folder.files().find((item) => item.id === id)
    if (!file?.name.endsWith('.json') || url.searchParams.get('alt')) return
    const look = `${bearer} ${id}`
    if (method === 'GET') return void this.looks.set(look, file.version)
    if (method === 'DELETE') {
      const { items } = folder.log.after(this.looks.get(place) ?? 0, Infinity)
      const photos = items.filter(({ name }) => name.startsWith(file.name.replace('.json', '-')))
      this.ledger.remove(photos.map(({ bytes }) => String(bytes)))
    }
    if (this.looks.get(look) === file.version) return
    const { text, tags } = JSON.parse(String(file.bytes))
    this.ledger.remove([text, ...tags, ...this.ledger.addedWith('photos', [text])])
    this.ledger.star(text, false)
  }

  /** What happens while a request is on its way. */
  private async meddle(): Promise<void> {
    const [device] = this.running
    const other = this.pick(this.devices.filter((candidate) => candidate !== device))
    const draw = this.random()
    if (!device) return
    if (draw < 0.2) return this.interrupt(device)
    if (draw < 0.6) return this.act(device)
    await this.act(other)
    await this.sync(other)
  }

  /** The answers to what is on its way are lost. */
  private async interrupt(device: Device): Promise<void> {
    for (const entry of await device.entries()) {
      if (entry.synced === SyncState.NOT_SYNCED) this.ledger.excuse(textOf(entry))
    }
    if (this.random() < 0.5) device.cancel()
    else device.restart()
  }

  private async sync(device: Device): Promise<void> {
    this.running.push(device)
    await device.sync()
    this.running.splice(this.running.indexOf(device), 1)
  }

  private async act(device: Device): Promise<void> {
    const entries = await device.entries()
    entries.sort((a, b) => textOf(a).localeCompare(textOf(b)))
    const draw = this.random()
    if (entries.length === 0 || draw < 0.2) return this.save(device, undefined)
    const listed = this.pick(entries)
    if (draw > 0.95) return this.journal.folder ? this.addTwin() : this.changeServerTag()
    if (draw > 0.85) return this.delete(device, listed)
    // Only an entry with its text can be edited or starred.
    const entry = await device.open(listed).catch(() => undefined)
    if (!entry) return
    this.excuseNewer(textOf(entry))
    if (draw < 0.65) return this.save(device, entry)
    this.ledger.excuse(textOf(entry))
    this.ledger.star(textOf(entry), !entry.favourite)
    await device.star(entry, !entry.favourite)
  }

  /** A change to an older text contradicts a deletion of the newer one that is still to be sent. */
  private excuseNewer(text: string): void {
    const onServer = this.journal.stored().map((entry) => this.reveal(entry.text))
    for (const other of onServer) {
      if (other !== text && keyOf(other) === keyOf(text)) this.ledger.excuse(other)
    }
  }

  private async save(device: Device, entry: Entry | undefined): Promise<void> {
    const parent = entry && textOf(entry)
    const serial = ++this.serial
    const text = `${parent ? keyOf(parent) : `entry${serial}`}:${serial}`
    const photos = this.random() < 0.3 ? [`photo${serial}.jpg`] : []
    const newTags = this.random() < 0.3 ? [`tag${serial}`] : []
    const files = entry && this.random() < 0.15 ? await device.filesOf(entry) : []
    const removedPhotos = files.map((file) => device.photoOf(file))
    const lasting = entry ? (await device.tagsOf(entry)).filter(isLasting) : []
    const removedTags = lasting.filter(() => this.random() < 0.1)
    const tags = [
      ...TAGS.filter(() => this.random() < 0.3),
      ...lasting.filter((tag) => !removedTags.includes(tag)),
      ...newTags,
    ]
    try {
      await device.save(entry, text, { tags, added: photos, removed: files })
    } catch (error) {
      if (error instanceof Overtaken) return
      throw error
    }
    this.ledger.save(text, parent, { photos, tags: newTags })
    this.ledger.remove([...removedTags, ...removedPhotos])
  }

  private async delete(device: Device, listed: Entry): Promise<void> {
    const { ledger } = this
    const photos = (await device.filesOf(listed)).map((file) => device.photoOf(file))
    const tags = await device.tagsOf(listed)
    const { deleted: entry, photos: deletedPhotos } = await device.delete(listed)
    if (!entry) return
    const line = ledger.lineOf(textOf(entry))
    // A sync may have brought more photos and tags since the entry was listed.
    photos.push(...deletedPhotos)
    ledger.remove([textOf(entry), ...tags, ...ledger.addedWith('tags', line), ...photos])
    if (entry.favourite) ledger.star(textOf(entry), false)
    const mayComeBack = await this.isContradicted(entry, line, photos)
    if (mayComeBack) for (const text of line) ledger.excuse(text)
    else ledger.withdrawExcuse(textOf(entry))
  }

  /** Whether the entry is, or is about to be, another than the one that was just deleted. */
  private async isContradicted(deleted: Entry, line: string[], photos: string[]) {
    const onServer = this.journal.stored().find(({ text }) => line.includes(this.reveal(text)))
    if (onServer && onServer.version !== deleted.version) return true
    if (onServer?.files.some((file) => !photos.includes(file))) return true
    for (const device of this.devices) {
      for (const row of await device.entries()) {
        if (keyOf(textOf(row)) !== keyOf(textOf(deleted))) continue
        // A device brings the entry back with a photo of which it does not know that it arrived.
        const files = await device.filesOf(row)
        const isUnsent = files.some((file) => !('mId' in file ? file.googleFId : file.externalId))
        if (isUnsent || row.synced === SyncState.NOT_SYNCED) return true
      }
    }
    return false
  }

  /** Adds a file of the same name, as two devices do that bring an entry back at once. */
  private addTwin(): void {
    const { folder } = this.journal
    const file = this.pick(folder?.files().filter(({ name }) => name.endsWith('.json')) ?? [])
    if (!folder || !file) return
    const entry = JSON.parse(String(file.bytes))
    this.ledger.allowCopies(entry.text)
    if (this.random() < 0.6) {
      entry.text = `${keyOf(entry.text)}:${++this.serial}`
      this.ledger.save(entry.text, undefined, {})
    }
    folder.create(file.name, file.mimeType, Buffer.from(JSON.stringify(entry)))
  }

  /** As the tag manager does. */
  private changeServerTag(): void {
    const { drive } = this.journal
    const tag = this.pick(drive?.tags.all().filter(({ name }) => !isLasting(name)) ?? [])
    if (!drive || !tag) return
    for (const entry of this.journal.stored()) {
      if (entry.tags.includes(tag.name)) this.ledger.excuse(this.reveal(entry.text))
    }
    const isFree = (name: string) => drive.tags.all().every((other) => other.name !== name)
    const name = this.pick(TAGS)
    if (isFree(name)) drive.renameTag(tag.id, name)
    else drive.deleteTag(tag.id)
  }
}

export function inOrder(entries: ServerEntry[]): ServerEntry[] {
  const placeOf = ({ text, version, favourite, files }: ServerEntry) =>
    [text, version, favourite, ...files].join()
  const sorted = entries.map((entry) => ({ ...entry, files: entry.files.toSorted() }))
  return sorted.sort((a, b) => placeOf(a).localeCompare(placeOf(b)))
}

/** A device's journal in the server's terms. */
export async function contentsOf(device: Device): Promise<ServerEntry[]> {
  const entries = (await device.entries()).map(async (entry) => ({
    text: textOf(entry) + (entry.synced === SyncState.NOT_SYNCED ? ' is not synced' : ''),
    tags: await device.tagsOf(entry),
    files: (await device.filesOf(entry)).map((file) => device.photoOf(file)),
    favourite: entry.favourite,
    version: entry.version,
  }))
  return inOrder(await Promise.all(entries))
}
