/*
 * Keeps a conversation in memory and writes the whole of its messages or metadata to the database
 * after each change; the context stays in memory. `receive` marks a message as the active one,
 * `answer` replies to it and clears the mark, and `reset` starts a new session version.
 */
import type { RealtimeDatabase } from '../firebase/realtimeDatabase'

type Fields = Record<string, unknown>

/** One conversation, written into the realtime database as it goes. */
export class Conversation {
  messages: Record<string, Fields> = {}
  metadata: Fields & { sessionVersion: number } = { status: 'idle', sessionVersion: 1 }
  context: Fields = {}
  readonly livePath: string
  private lastTime = 0

  constructor(
    private readonly database: RealtimeDatabase,
    readonly id: string,
    readonly driveId: string,
    readonly uid: string,
  ) {
    this.livePath = `syncDrives/${driveId}/zedazevConversations/${id}`
    this.updateMetadata({})
  }

  get activeMessageId(): string | undefined {
    return this.metadata.activeMessageId as string | undefined
  }

  updateMetadata(fields: Fields): void {
    // A field given as undefined overwrites the old value, which is how `answer` clears the active
    // message.
    this.metadata = { ...this.metadata, ...fields }
    this.database.set(`${this.livePath}/metadata`, this.metadata)
  }

  write(id: string, fields: Fields): void {
    // Strictly rising even within one millisecond: two writes at 1000 are stamped 1000 and 1001.
    this.lastTime = Math.max(this.lastTime + 1, Date.now())
    const sequence = Object.keys(this.messages).length + 1
    const { sessionVersion } = this.metadata
    this.messages[id] = { createdAt: this.lastTime, sequence, sessionVersion, ...fields }
    this.database.set(`${this.livePath}/messages`, this.messages)
  }

  /** Takes a message of the user and sets to work on it. */
  receive(id: string, fields: Fields): void {
    // Written before the metadata, so that the active id never points to a message not yet there.
    this.write(id, { role: 'user', ...fields })
    this.updateMetadata({ status: 'thinking', activeMessageId: id })
  }

  /** Answers the message in hand; `fields` may add a `voice`, an `action` or `entryIds`. */
  answer(text: string, fields: Fields = {}): void {
    // Without an active message the last time stands in, so the answer still gets an id.
    const asked = this.activeMessageId ?? `nothing_${this.lastTime}`
    this.write(`agent_${asked}`, { role: 'assistant', text, ...fields })
    this.updateMetadata({ status: 'idle', activeMessageId: undefined, activity: undefined })
  }

  reset(): void {
    this.messages = {}
    this.database.set(`${this.livePath}/messages`, null)
    const sessionVersion = this.metadata.sessionVersion + 1
    this.updateMetadata({ status: 'idle', activeMessageId: undefined, sessionVersion })
  }
}
