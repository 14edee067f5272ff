import { ok, refuse } from './frame/exchange'
import type { StandInServer } from './frame/server'
import type { SyncService } from './journals/syncService'
import type { Users } from './users'

interface ChatRequest {
  syncDriveId: string
  query?: string
  pastQueries?: string
  encryptedPastQueries?: string
  pastQueriesHash?: string
}

const hashOf = (memory?: string) => memory && `hash of ${memory}`

/** The AI chat. Its memory is the questions so far, in the clear. */
export class ChatService {
  /** The ids of the drives for which the terms were accepted. */
  readonly agreed = new Set<string>()
  /** Each question takes the first; without one it is echoed. */
  readonly answers: { answer: string; citedEntryIds?: string[] }[] = []
  /** The memories of the reported conversations. */
  readonly reports: string[] = []

  constructor(server: StandInServer, users: Users, sync: SyncService) {
    const route = (name: string, unknownDrive: string, handler: (body: ChatRequest) => unknown) =>
      server.route('POST', `/zedazev/v1/gpt/${name}`, (request) => {
        const { uid } = users.authorise(request)
        const body = request.json<ChatRequest>()
        const drive = sync.drives.get(body.syncDriveId)
        if (drive?.members[0] !== uid) refuse(unknownDrive, 404)
        if (drive.encryption) refuse('sync_drive_encrypted')
        const memory = body.pastQueries ?? body.encryptedPastQueries
        if (hashOf(memory) !== body.pastQueriesHash) refuse('invalid_memory')
        return ok(handler(body))
      })

    route('agree', 'invalid_sync_drive_account', (body) => void this.agreed.add(body.syncDriveId))
    route('ask', 'sync_drive_not_found', ({ syncDriveId, query, pastQueries = '' }) => {
      if (!this.agreed.has(syncDriveId)) refuse('agreement_not_done', 403)
      const memory = `${pastQueries}[${query}]`
      const reply = this.answers.shift() ?? { answer: `You asked: ${query}` }
      return { ...reply, encryptedPastQueries: memory, pastQueriesHash: hashOf(memory) }
    })
    route('report', 'sync_drive_not_found', ({ encryptedPastQueries = '' }) => {
      this.reports.push(encryptedPastQueries)
    })
  }
}
