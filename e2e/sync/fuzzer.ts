import { SyncState } from '@shared/journal/enums'
import { isEntryV1, measuredValue, placeOf } from '@shared/journal/generation'
import type { EntryInput } from '@shared/journal/records'
import type { RemoteTag } from '@window/accounts/clients/wire'
import type { Received } from '../standins/frame/exchange'
import type { Fault } from '../standins/frame/faults'
import { Overtaken, type Device, type Entry } from './device'
import type { Journal } from './journal'
import { keyOf, Ledger, type Details, type JudgedEntry } from './ledger'

/** Many entries share these, so nobody follows them. Those named after a save are on one entry. */
const TAGS = ['home', 'work', 'trip', 'food']
const isLasting = (tag: string) => !TAGS.includes(tag)

/** What a save sets, told apart by its number, and often as little of it as there can be. */
const SETTERS: ((serial: number) => Partial<EntryInput>)[] = [
  (serial) => ({ entryDate: new Date(serial * 3_600_000) }),
  (serial) => ({ address: serial % 2 ? `${serial} Street` : '', location: null }),
  (serial) => ({ address: '', location: { lat: serial / 100, lng: 0 } }),
  (serial) => ({ music: { title: `song${serial}`, artist: serial % 2 ? 'band' : '' } }),
  (serial) => ({ weather: { id: serial, degreeC: serial % 2 ? 0 : null } }),
  (serial) => ({ activity: serial }),
  (serial) => ({ sentiment: serial / 8 }),
]

const CHANGES = ['text', 'newPhotos', 'oldPhotos', 'tags', ...SETTERS] as const
type Change = (typeof CHANGES)[number]

const typeOf = (serial: number) => (['html', 'markdown', ''] as const)[serial % 3]

const TEXT = /"text":"([^"]+)"/

/** Mulberry32. */
export function seeded(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let bits = Math.imul(state ^ (state >>> 15), state | 1)
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61)
    return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32
  }
}

const textOf = (entry: Entry) => entry.text ?? entry.previewText
const idOf = (entry: Entry) => (isEntryV1(entry) ? entry.jId : (entry.alias ?? ''))

/** The device's row of the entry that a request reads or writes, or whose photo it does. */
async function entryNamedBy({ url, body }: Received, device: Device): Promise<Entry | undefined> {
  const request = decodeURIComponent(url.href) + body
  // A colon follows what only looks like an id, at the start of a text.
  const isNamed = (id?: string | null) => id && RegExp(`\\b${id}(?![\\w:])`).test(request)
  return (await device.entries()).find((entry) =>
    isEntryV1(entry)
      ? isNamed(entry.jId) || isNamed(entry.googleFId)
      : isNamed(entry.alias) || isNamed(entry.externalId),
  )
}

/** What the editor starts from. */
function inputOf(entry: Entry) {
  return {
    type: entry.type,
    entryDate: new Date(entry.dateOfJournal),
    address: entry.address,
    location: placeOf(entry),
    music: { artist: entry.musicArtist, title: entry.musicTitle },
    weather: { id: entry.weatherId, degreeC: measuredValue(entry.weatherDegreeC) },
    activity: isEntryV1(entry) ? entry.mood : entry.activity,
    sentiment: entry.sentiment,
  }
}

function detailsOf(input: Partial<EntryInput>): Details {
  const { address = '', location, music, weather, activity = 0, sentiment = 0 } = input
  return {
    date: String(input.entryDate?.getTime()),
    place: [address, location?.lat, location?.lng].join(),
    music: [music?.artist ?? '', music?.title ?? ''].join(),
    weather: [weather?.id ?? -1, weather?.degreeC].join(),
    activity: String(activity),
    sentiment: String(sentiment),
  }
}

/** Drives devices at random over a bad network, and keeps the ledger by which they are judged. */
export class Fuzzer {
  readonly ledger = new Ledger()
  private readonly random: () => number
  private readonly running: Device[] = []
  private meddling: Promise<void> | undefined
  /** The latest upload whose answer was lost. */
  private unanswered: { request: Received; sender: Device | undefined } | undefined
  private serial = 0
  /** The entries whose star was set while not all saw the same, and who has not synced since. */
  private readonly contested = new Map<string, Set<Device>>()
  private readonly backups = new Map<Device, () => Promise<void>>()
  /** Those that have not heard since of what has been deleted and brought back. */
  private readonly restored = new Set<Device>()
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
      await this.overtake()
    }
    faults.clear()
  }

  private pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.random() * items.length)] as Item
  }

  private fault(request: Received): Fault | undefined {
    const draw = this.random()
    if (draw < 0.06) return { kind: 'fail', code: this.pick([500, 503, 429]), reason: 'error' }
    if (draw < 0.09) return { kind: 'drop' }
    if (draw < 0.2 && !this.meddling) {
      this.meddling = this.meddle(request).finally(() => (this.meddling = undefined))
      const losesAnswer = this.random() < 0.3
      if (losesAnswer) this.loseAnswer(request)
      return {
        ...{ kind: 'stall', losesAnswer },
        wait: async () => this.meddling?.then(() => this.watchDrive(request)),
      }
    }
    this.watchDrive(request)
    if (draw <= 0.88) return undefined
    if (draw <= 0.92) return { kind: 'repeat' }
    this.loseAnswer(request)
    return { kind: 'loseAnswer' }
  }

  private loseAnswer(request: Received): void {
    const text = TEXT.exec(request.body.toString())?.[1]
    if (!text) return
    this.ledger.excuse(this.reveal(text))
    this.unanswered = { request, sender: this.running[0] }
  }

  /** Another device goes on with what was sent, before the sender learns that it has arrived. */
  private async overtake(): Promise<void> {
    const { request, sender } = this.unanswered ?? {}
    this.unanswered = undefined
    const other = this.pick(this.devices.filter((device) => device !== sender))
    if (!request || this.random() < 0.3) return
    await this.sync(other)
    const entry = await entryNamedBy(request, other)
    if (!entry) return
    await this.act(other, entry)
    await this.sync(other)
  }

  /**
   * Google Drive cannot make a write depend on what it replaces, so what another device writes
   * between a device's look at a file and its own next request is not held against it. Nor is a
   * photo that arrives between its look at the changes and its deletion of the entry.
   */
  private watchDrive(request: Received): void {
    const { method, path, bearer, url, body } = request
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
    const { id: entryId, text, tags } = JSON.parse(String(file.bytes))
    this.ledger.remove([text, ...tags, ...this.ledger.addedWith('photos', [text])])
    this.ledger.unsettle(entryId)
    const writtenText = TEXT.exec(String(body))?.[1]
    if (writtenText) this.ledger.allowReturn(writtenText)
  }

  /** What happens while a request is on its way, and mostly to what it is about. */
  private async meddle(request: Received): Promise<void> {
    const [device] = this.running
    const other = this.pick(this.devices.filter((candidate) => candidate !== device))
    const draw = this.random()
    if (!device) return
    if (draw < 0.15) return this.interrupt(device)
    if (draw < 0.25 && !this.journal.folder) return this.changeServerTag(String(request.body))
    if (draw < 0.65) return this.act(device, await entryNamedBy(request, device))
    await this.act(other, await entryNamedBy(request, other))
    await this.sync(other)
  }

  /** The answers to what is on its way are lost. */
  private async interrupt(device: Device): Promise<void> {
    for (const entry of await device.entries()) {
      if (entry.synced === SyncState.NOT_SYNCED) this.ledger.excuse(textOf(entry))
      // Nor what it was changed to before it was sent: the server has only the outcome.
      if (entry.synced === SyncState.NOT_SYNCED && entry.seen?.length) {
        this.ledger.allowCopies(textOf(entry))
        this.ledger.unsettle(idOf(entry))
      }
    }
    if (this.random() < 0.5) device.cancel()
    else device.restart()
  }

  private async sync(device: Device): Promise<void> {
    const contested = [...this.contested.values()]
    this.running.push(device)
    const status = await device.sync()
    this.running.splice(this.running.indexOf(device), 1)
    if (status !== '') return
    this.restored.delete(device)
    for (const devices of contested) devices.delete(device)
  }

  private async act(device: Device, chosen?: Entry): Promise<void> {
    const entries = await device.entries()
    entries.sort((a, b) => textOf(a).localeCompare(textOf(b)))
    const draw = this.random()
    if (entries.length === 0 || (draw < 0.2 && !chosen)) return this.save(device, undefined)
    const listed = chosen ?? this.pick(entries)
    if (draw > 0.96) return this.backUpOrRestore(device, entries)
    if (draw > 0.92) return this.journal.folder ? this.addTwin() : this.changeServerTag()
    if (draw > 0.84) return this.delete(device, listed)
    // Only an entry with its text can be edited or starred.
    const entry = await device.open(listed).catch(() => undefined)
    if (!entry) return
    this.excuseNewer(textOf(entry))
    this.ledger.excuse(textOf(entry))
    if (draw < 0.7) return this.save(device, entry)
    await this.star(device, entry)
  }

  private async star(device: Device, entry: Entry): Promise<void> {
    const [id, seen] = [idOf(entry), entry.favourite]
    const rows = (await Promise.all(this.devices.map((other) => other.entries()))).flat()
    const stars = [...rows, ...this.journal.stored()].filter(
      (other) => ('text' in other && 'files' in other ? other.id : idOf(other as Entry)) === id,
    )
    const isAgreed = stars.every(({ favourite }) => favourite === seen)
    if (isAgreed && !this.contested.get(id)?.size) {
      this.ledger.setOnly(id, 'star', String(!seen))
    } else {
      this.ledger.set(id, 'star', String(!seen), '')
      this.contested.set(id, new Set(this.devices))
    }
    await device.star(entry, !seen)
  }

  /** Brings back an older copy of the folder, in which nothing is missing that is only here. */
  private async backUpOrRestore(device: Device, entries: Entry[]): Promise<void> {
    if (this.running.includes(device)) return
    const restore = this.backups.get(device)
    if (!restore) {
      // It will not remember that this one has been sent.
      await this.save(device, undefined)
      return void this.backups.set(device, await device.backUp())
    }
    if (entries.some(({ synced }) => synced === SyncState.NOT_SYNCED)) return
    if ((await device.db.trashesV1.count()) + (await device.db.trashesV2.count()) > 0) return
    const photos = (await Promise.all(entries.map((entry) => device.filesOf(entry)))).flat()
    if (photos.some((file) => !('mId' in file ? file.googleFId : file.externalId))) return
    await restore()
    this.backups.delete(device)
    this.restored.add(device)
    for (const entry of await device.entries()) {
      this.contested.set(idOf(entry), new Set(this.devices))
      if (entry.synced !== SyncState.NOT_SYNCED) continue
      // What was not sent by then is not known to have been sent, and deleted or replaced, since.
      this.ledger.excuse(textOf(entry))
      this.ledger.allowReturn(textOf(entry))
      this.excuseNewer(textOf(entry))
      await this.save(device, entry)
    }
  }

  /** A change to an older text contradicts a deletion of the newer one that is still to be sent. */
  private excuseNewer(text: string): void {
    const onServer = this.journal.stored().map((entry) => this.reveal(entry.text))
    for (const other of onServer) {
      if (other !== text && keyOf(other) === keyOf(text)) this.ledger.excuse(other)
    }
  }

  private async save(device: Device, entry: Entry | undefined): Promise<void> {
    const { ledger } = this
    const parent = entry && textOf(entry)
    const serial = ++this.serial
    // Often one thing alone, since a change of any other could hide what becomes of it.
    const only = entry && this.random() < 0.5 ? this.pick(CHANGES) : undefined
    const changes = (change: Change, chance: number) =>
      only === undefined ? this.random() < chance : only === change
    const isRewritten = parent === undefined || changes('text', 0.4)
    const text = isRewritten ? `${parent ? keyOf(parent) : `entry${serial}`}:${serial}` : parent
    const photos = ['0', '1'].map((place) => `photo${serial}-${place}.jpg`)
    const added = changes('newPhotos', 0.3) ? photos.slice(Math.round(this.random())) : []
    const files = entry && changes('oldPhotos', 0.15) ? await device.filesOf(entry) : []
    const removedPhotos = files.map((file) => device.photoOf(file))

    const seenTags = entry ? await device.tagsOf(entry) : []
    const changesTags = changes('tags', 0.4)
    const kept = seenTags.filter((tag) => !changesTags || (isLasting(tag) && this.random() < 0.8))
    const newTags = changesTags && this.random() < 0.6 ? [`tag${serial}`] : []
    const tags = [...kept, ...newTags, ...TAGS.filter(() => changesTags && this.random() < 0.3)]

    const seen = entry && inputOf(entry)
    const setters = SETTERS.filter((setter) => changes(setter, 0.2))
    const input = {
      ...{ entryDate: new Date(serial * 3_600_000), ...seen },
      ...Object.assign({}, ...setters.map((setter) => setter(serial))),
      ...(isRewritten && { type: typeOf(serial) }),
    }
    let id: string
    try {
      id = await device.save(entry, text, { ...input, tags, seenTags, added, removed: files })
    } catch (error) {
      if (error instanceof Overtaken) return
      throw error
    }
    if (isRewritten) ledger.save(text, parent, input.type)
    ledger.add(text, { photos: added, tags: newTags })
    ledger.remove(removedPhotos)
    ledger.removeTags(
      id,
      seenTags.filter((tag) => isLasting(tag) && !kept.includes(tag)),
    )

    // One that was deleted meanwhile may be saved under another id.
    const isNew = !entry || idOf(entry) !== id
    const before = seen ? detailsOf(seen) : {}
    for (const [detail, value] of Object.entries(detailsOf(input))) {
      const old = before[detail] ?? ''
      if (isNew || value !== old) ledger.set(id, detail, value, old)
    }
    if (isNew) ledger.setOnly(id, 'star', 'false')
  }

  /** The text tells of its photos before they arrive. */
  private listedPhotos(entry: Entry): string[] {
    const names = (isEntryV1(entry) && entry.photos) || []
    const files = this.journal.folder?.files() ?? []
    return files.filter(({ name }) => names.includes(name)).map(({ bytes }) => String(bytes))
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
    ledger.delete(textOf(entry))
    ledger.remove([...tags, ...ledger.addedWith('tags', line), ...photos])
    ledger.remove(this.listedPhotos(entry))
    // Should somebody bring it back, it is as that device had it.
    ledger.unsettle(idOf(entry))
    const mayComeBack =
      this.restored.has(device) || (await this.isContradicted(entry, line, photos))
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
    this.ledger.unsettle(entry.id)
    if (this.random() < 0.6) {
      entry.text = `${keyOf(entry.text)}:${++this.serial}`
      this.ledger.save(entry.text, undefined, entry.type)
    }
    folder.create(file.name, file.mimeType, Buffer.from(JSON.stringify(entry)))
  }

  /** As the tag manager does; with an `upload`, to one of its tags. */
  private async changeServerTag(upload?: string): Promise<void> {
    const { ledger, journal } = this
    const isChosen = ({ name }: RemoteTag) => isLasting(name) && (upload ?? name).includes(name)
    const tag = this.pick(journal.drive?.tags.all().filter(isChosen) ?? [])
    if (!journal.drive || !tag) return
    // Whoever has deleted an entry, but had no answer to its upload, takes this for another's change.
    const rows = await Promise.all(this.devices.map(({ db }) => db.trashesV2.toArray()))
    const trash = rows.flat().filter(({ type }) => type === 'entry')
    for (const { id, text, tags, version } of journal.stored()) {
      const isUnanswered = trash.some((row) => row.alias === id && row.version !== version)
      if (isUnanswered && tags.includes(tag.name)) ledger.excuse(this.reveal(text))
    }
    const name = `tag${++this.serial}`
    const isRenamed = this.random() < 0.5
    if (isRenamed) journal.drive.renameTag(tag.id, name)
    else journal.drive.deleteTag(tag.id)
    ledger.manageTag(tag.name, isRenamed ? name : undefined)
  }
}

export function inOrder<Item extends Pick<JudgedEntry, 'text' | 'id'>>(entries: Item[]): Item[] {
  const placeOf = ({ text, id }: Item) => `${text} ${id}`
  return entries.toSorted((a, b) => placeOf(a).localeCompare(placeOf(b)))
}

/** A device's journal in the server's terms. */
export async function contentsOf(device: Device): Promise<JudgedEntry[]> {
  const entries = (await device.entries()).map(async (entry) => ({
    id: idOf(entry),
    text: textOf(entry) + (entry.synced === SyncState.NOT_SYNCED ? ' is not synced' : ''),
    tags: await device.tagsOf(entry),
    files: (await device.filesOf(entry)).map((file) => device.photoOf(file)),
    favourite: entry.favourite,
    version: entry.version,
    details: { ...detailsOf(inputOf(entry)), star: String(entry.favourite), type: entry.type },
  }))
  return inOrder(await Promise.all(entries))
}
