import { SyncState } from '@shared/journal/enums'
import type { Received } from '../standins/frame/exchange'
import type { Fault } from '../standins/frame/faults'
import type { Device, Entry } from './device'
import type { Journal, ServerEntry } from './journal'

const TAGS = ['home', 'work', 'trip', 'food']

/** Every text is "<entry>:<save>", so that both can be followed wherever they go. */
const TEXT = /"text":"([^"]+)"/
export const keyOf = (text: string | null) => text?.split(':')[0] ?? ''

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

/** Drives devices at random over a bad network, and keeps the record by which they are judged. */
export class Fuzzer {
  readonly created = new Set<string>()
  /** Entries that some user deleted at some time. */
  readonly deleted = new Set<string>()
  /** The entry of each photo that nobody removed. */
  readonly photos = new Map<string, string>()
  /** The texts that the server was allowed to act on, in order. */
  readonly uploads: string[] = []
  /** Each device's latest save of each entry, unless it deleted the entry afterwards. */
  readonly latestSaves = new Map<string, string>()
  private readonly random: () => number
  private readonly running: Device[] = []
  private meddling: Promise<void> | undefined
  private serial = 0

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
    faults.atRandom = (request) => this.faultFor(request)
    for (let step = 0; step < steps; step++) {
      const device = this.pick(this.devices)
      await (this.random() < 0.4 ? this.sync(device) : this.act(device))
      await this.meddling
    }
    faults.atRandom = (request) => this.record(request)
  }

  private pick<Item>(items: Item[]): Item {
    return items[Math.floor(this.random() * items.length)] as Item
  }

  private record(request: Received): undefined {
    const text = TEXT.exec(request.body.toString())?.[1]
    if (text) this.uploads.push(this.reveal(text))
  }

  private faultFor(request: Received): Fault | undefined {
    const draw = this.random()
    if (draw < 0.06) return { kind: 'fail', code: this.pick([500, 503, 429]), reason: 'error' }
    if (draw < 0.09) return { kind: 'drop' }
    if (draw < 0.2 && !this.meddling) {
      this.meddling = this.meddle().finally(() => (this.meddling = undefined))
      return { kind: 'stall', wait: async () => this.meddling?.then(() => this.record(request)) }
    }
    this.record(request)
    return draw > 0.92 ? { kind: 'loseAnswer' } : undefined
  }

  /** What happens while a request is on its way. */
  private async meddle(): Promise<void> {
    const [device] = this.running
    const other = this.pick(this.devices.filter((candidate) => candidate !== device))
    const draw = this.random()
    if (!device) return
    if (draw < 0.2) return device.cancel()
    if (draw < 0.6) return this.act(device)
    await this.act(other)
    await this.sync(other)
  }

  private async sync(device: Device): Promise<void> {
    this.running.push(device)
    await device.sync()
    this.running.splice(this.running.indexOf(device), 1)
  }

  private async act(device: Device): Promise<void> {
    const entries = await device.entries()
    entries.sort((a, b) => keyOf(a.text).localeCompare(keyOf(b.text)))
    const draw = this.random()
    if (entries.length === 0 || draw < 0.2) return this.save(device, undefined)
    if (draw < 0.8) return this.save(device, this.pick(entries))
    if (draw < 0.92) return this.delete(device, this.pick(entries))
    this.changeServerTag()
  }

  private async save(device: Device, entry: Entry | undefined): Promise<void> {
    const key = entry ? keyOf(entry.text) : `entry${++this.serial}`
    const text = `${key}:${++this.serial}`
    const tags = TAGS.filter(() => this.random() < 0.3)
    const added = this.random() < 0.3 ? [`photo${this.serial}.jpg`] : []
    const removed = entry && this.random() < 0.15 ? await device.filesOf(entry) : []
    for (const photo of added) this.photos.set(photo, key)
    for (const file of removed) this.photos.delete(device.photoOf(file))
    this.created.add(key)
    this.latestSaves.set(`${this.devices.indexOf(device)}/${key}`, text)
    await device.save(entry, text, { tags, added, removed })
  }

  private async delete(device: Device, entry: Entry): Promise<void> {
    const key = keyOf(entry.text)
    this.deleted.add(key)
    this.latestSaves.delete(`${this.devices.indexOf(device)}/${key}`)
    await device.delete(entry)
  }

  /** As the tag manager does. */
  private changeServerTag(): void {
    const { drive } = this.journal
    const tag = this.pick(drive?.tags.all() ?? [])
    if (!drive || !tag) return
    const isFree = (name: string) => drive.tags.all().every((other) => other.name !== name)
    const name = this.pick(TAGS)
    if (isFree(name)) drive.renameTag(tag.id, name)
    else drive.deleteTag(tag.id)
  }
}

export function inOrder(entries: ServerEntry[]): ServerEntry[] {
  const sorted = entries.map((entry) => ({ ...entry, files: entry.files.toSorted() }))
  return sorted.sort((a, b) => a.text.localeCompare(b.text))
}

/** A device's journal in the server's terms. */
export async function contentsOf(device: Device): Promise<ServerEntry[]> {
  const entries = (await device.entries()).map(async (entry) => ({
    text: entry.synced === SyncState.SYNCED ? (entry.text ?? '') : `${entry.text} is not synced`,
    tags: await device.tagsOf(entry),
    files: (await device.filesOf(entry)).map((file) => device.photoOf(file)),
  }))
  return inOrder(await Promise.all(entries))
}
