import type { JournalDatabase } from '@shared/journal/database'
import { createMediaStore, type MediaStore } from '@shared/journal/mediaStore'
import type { JournalSource, LinkedAccount } from '@shared/journal/records'
import { HttpClient, HttpError } from '@window/services/remote/http'
import type { SyncProgress } from '@window/services/sessionState'
import { describeFailure, isBusy, isFull } from '../clients/requests'
import type { StoreFields, StoreVerb, SyncEnvironment } from './environment'
import { STATUS_PREFIXES, StatusCode, SyncFailure } from './statusCodes'

const FLOW_NAMES = { drive: 'Google Drive', sync: 'Sync drive', self: 'Self-hosted drive' }

/** One bad item must not hold up the rest, but a dead server is not asked about each of them. */
const OUTAGE_AFTER_FAILURES = 5
const PROGRESS_INTERVAL_MS = 100

/** Queues work on the media store, which cannot be part of a transaction, for after the commit. */
export type AfterCommit = (work: () => Promise<unknown>) => void

function suggestsOutage(error: unknown): boolean {
  if (!(error instanceof HttpError)) return false
  return error.kind !== 'status' || error.status === 401 || isBusy(error)
}

/** The sync of one journal: its status, its progress, and whether it may go on. */
export class JournalRun {
  readonly db: JournalDatabase
  readonly files: MediaStore
  readonly linkedAccountId: string
  /** Aborted when the run is cancelled, when this journal is paused or unlinked, and by an open entry. */
  readonly signal: AbortSignal
  /** The first failure's code. */
  status = ''
  private readonly stopper = new AbortController()
  private readonly http = new HttpClient()
  private readonly counts = { current: 0, total: 0 }
  private shownAt = 0

  constructor(
    readonly environment: SyncEnvironment,
    readonly account: LinkedAccount,
    readonly kind: JournalSource,
    private readonly onProgress: (progress: SyncProgress[string]) => void,
  ) {
    this.db = environment.db
    this.files = createMediaStore(environment.store)
    this.linkedAccountId = account.linkedAccountId
    this.signal = AbortSignal.any([environment.signal, this.stopper.signal])
  }

  get pacing() {
    return { signal: this.signal, wait: this.environment.wait }
  }

  /** The client for the product's services, with the token of the moment. */
  async signedInClient(): Promise<HttpClient> {
    const token = await this.environment.idToken()
    if (!token) throw new SyncFailure(StatusCode.SIGNED_OUT, 'Nobody is signed in')
    this.http.setBearer(token)
    return this.http
  }

  async askStore(verb: StoreVerb, fields: StoreFields): Promise<boolean> {
    const json = JSON.stringify({ baseFolder: 'userData', ...fields })
    return (await this.environment.store(verb, json)) === true
  }

  log(text: string, isError = false): void {
    this.environment.log(`${FLOW_NAMES[this.kind]}: ${text}`, isError)
  }

  fail(step: StatusCode, error: unknown): void {
    const fallback = isFull(error) ? StatusCode.STORAGE_LIMIT : step
    const code = STATUS_PREFIXES[this.kind] + (error instanceof SyncFailure ? error.code : fallback)
    this.status ||= code
    this.log(`${code} ${describeFailure(error)}`, true)
  }

  /** Keeps a failure as the status and lets the run go on. Only a cancellation passes through. */
  async step<Result>(code: StatusCode, work: () => Promise<Result>): Promise<Result | undefined> {
    this.signal.throwIfAborted()
    try {
      return await work()
    } catch (error) {
      this.signal.throwIfAborted()
      this.fail(code, error)
      return undefined
    }
  }

  /** A step for each item, `atOnce` of them side by side. */
  async each<Item>(
    code: StatusCode,
    items: readonly Item[],
    atOnce: number,
    work: (item: Item) => Promise<void>,
    isEnough = () => false,
  ): Promise<void> {
    this.count(0, items.length)
    const queue = items.values()
    let failures = 0
    const serve = async () => {
      for (const item of queue) {
        if (failures >= OUTAGE_AFTER_FAILURES || isEnough() || !(await this.isWanted())) return
        try {
          await work(item)
          failures = 0
        } catch (error) {
          if (!this.signal.aborted) this.fail(code, error)
          failures = suggestsOutage(error) ? failures + 1 : 0
        }
        this.count(1, 0)
      }
    }
    await Promise.all(Array.from({ length: atOnce }, serve))
    this.signal.throwIfAborted()
  }

  /**
   * A step for each media file. Thousands can take hours, and what is saved meanwhile does not wait for
   * them: they go on in the run that sends it.
   */
  eachFile<Item>(
    code: StatusCode,
    files: readonly Item[],
    work: (file: Item) => Promise<void>,
  ): Promise<void> {
    return this.each(code, files, 2, work, () => this.environment.isAwaited())
  }

  /**
   * Writes all or nothing, with no save of the window's in between, and only while the journal is
   * still linked. `work` may wait for the database and for nothing else.
   */
  async transaction<Result>(work: (afterCommit: AfterCommit) => Promise<Result>): Promise<Result> {
    const { db } = this
    const generation = this.kind === 'drive' ? 'V1' : 'V2'
    const tables = db.tables.filter(({ name }) => name.endsWith(generation))
    const cleanUps: Parameters<AfterCommit>[0][] = []
    const result = await db.transaction('rw', [db.linkedAccounts, ...tables], async () => {
      if (await db.linkedAccounts.get(this.account.id)) return work((task) => cleanUps.push(task))
      this.stopper.abort()
      throw new Error('The journal is no longer linked')
    })
    for (const cleanUp of cleanUps) await cleanUp()
    return result
  }

  /** Changes only the named fields, since the window writes to the same row. */
  async saveState(fields: Partial<LinkedAccount>): Promise<void> {
    await this.db.linkedAccounts.update(this.account.id, fields)
  }

  async savedState(): Promise<Partial<LinkedAccount>> {
    return (await this.db.linkedAccounts.get(this.account.id)) ?? {}
  }

  async isWanted(): Promise<boolean> {
    const { id, pauseSync } = await this.savedState()
    if (!id || pauseSync) this.stopper.abort()
    return !this.signal.aborted
  }

  /**
   * For what another device has deleted. The open entry may be part of it, and its save needs the files, so
   * the run ends here. The window asks for another once the entry is closed.
   */
  async leaveOpenEntry(): Promise<void> {
    if (await this.environment.isEntryOpen()) this.stopper.abort()
    this.signal.throwIfAborted()
  }

  count(done: number, found: number): void {
    this.counts.current += done
    this.counts.total += found
    // New work shows at once: the bar would otherwise stand full during a long upload.
    if (found > 0 || Date.now() - this.shownAt >= PROGRESS_INTERVAL_MS) this.showProgress(true)
  }

  showProgress(isSyncing: boolean): void {
    this.shownAt = Date.now()
    this.onProgress({ ...this.counts, isSyncing })
  }
}
