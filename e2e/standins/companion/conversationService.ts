/*
 * Serves the companion's conversation requests and keeps every conversation in one list. `route`
 * establishes the caller before a handler runs, and handlers find conversations only through `of`,
 * which limits them to that user and drive. Replies and reactions both end in `take`, which stores
 * the message and leaves the conversation busy until it is answered or reset.
 */
import type { ConversationBodies } from '@window/companion/conversation/requests'
import { RealtimeDatabase } from '../firebase/realtimeDatabase'
import type { StorageService } from '../firebase/storage'
import { refuse } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import type { SyncService } from '../journals/syncService'
import type { User, Users } from '../users'
import { Conversation } from './conversation'

/**
 * At this price the limit of 50,000 allows 500 messages, and the next is refused.
 */
const TOKENS_PER_MESSAGE = 100

interface Caller {
  user: User
  driveId: string
}

/** The companion's conversation service. It answers when a test calls `answer` on a conversation. */
export class ConversationService {
  readonly database: RealtimeDatabase
  /**
   * The newest first, since `add` puts each at the front.
   */
  readonly all: Conversation[] = []
  readonly usage = { limit: 50_000, usedTokens: 0, reservedTokens: 0 }

  constructor(
    private readonly server: StandInServer,
    private readonly users: Users,
    private readonly sync: SyncService,
    private readonly storage: StorageService,
  ) {
    // Decides whether a user may use a path in the database. The closing slash keeps
    // `conversation1` from also matching `conversation10`.
    this.database = new RealtimeDatabase(server, users, (user, path) =>
      this.all.some(({ uid, livePath }) => uid === user.uid && path.startsWith(`${livePath}/`)),
    )
    this.route('usage', () => this.usage)
    this.route('list', (caller) => ({ conversations: this.of(caller).map(({ id }) => ({ id })) }))
    this.route('get', (caller, { conversationId }) => {
      const { id, context, livePath } = this.find(caller, conversationId)
      return { conversation: { id, ...context }, livePath }
    })
    this.route('initiate', (caller, { context }) => {
      // The newest conversation of this user and drive is taken up again, and a new one is made
      // only if there is none. The context is replaced in either case.
      const conversation = this.of(caller)[0] ?? this.add(caller.user, caller.driveId)
      conversation.context = { ...context }
      return { conversationId: conversation.id, livePath: conversation.livePath }
    })
    this.route('reply', (caller, body) => {
      const { message: text, attachmentCount, attachmentMetadata } = body
      // Comes before `take`, so a reply with a missing upload is refused without using tokens or
      // leaving a message.
      this.expectUploads(caller, body)
      return this.take(caller, body, { text, attachmentCount, attachmentMetadata })
    })
    // Stored as a message like any other, so it costs the same and waits for an answer too.
    this.route('reaction', (caller, body) =>
      this.take(caller, body, { type: 'reaction', reaction: body.reaction }),
    )
    this.route('reset', (caller, body) => this.find(caller, body.conversationId).reset())
    this.route('report', (caller, { conversationId, messageId }) => {
      if (!this.find(caller, conversationId).messages[messageId]) refuse('message_not_found', 404)
    })
  }

  add(user: User, driveId: string): Conversation {
    // Nothing here removes a conversation, so the count always yields a fresh number.
    const id = `conversation${this.all.length + 1}`
    const conversation = new Conversation(this.database, id, driveId, user.uid)
    this.all.unshift(conversation)
    return conversation
  }

  private of({ user, driveId }: Caller): Conversation[] {
    return this.all.filter((held) => held.uid === user.uid && held.driveId === driveId)
  }

  private find(caller: Caller, conversationId: string): Conversation {
    // Another user's conversation gives the same refusal as one that does not exist.
    return this.of(caller).find(({ id }) => id === conversationId) ?? refuse('session_expired', 404)
  }

  private expectUploads({ user, driveId }: Caller, body: ConversationBodies['reply']): void {
    const folder = `zedazevV3AttachmentUploads/${user.uid}/syncDrives/${driveId}/conversations`
    for (const { id } of body.attachmentUploads) {
      const path = `${folder}/${body.conversationId}/${id}/original`
      // The object must be in the 'uploads' bucket as well as at the expected path. A reply
      // without attachments passes.
      if (this.storage.objects.get(path)?.bucket !== 'uploads') refuse('invalid_attachments')
    }
  }

  private take(caller: Caller, body: ConversationBodies['reply' | 'reaction'], fields: object) {
    const conversation = this.find(caller, body.conversationId)
    const messageId = `user_${conversation.metadata.sessionVersion}_${body.clientId}`
    // Checked first, so that a repeated request gets its id back even while the conversation is
    // busy or the tokens are spent. The session version is part of the id, so the same `clientId`
    // counts as new after a reset.
    if (conversation.messages[messageId]) return { messageId }
    if (conversation.activeMessageId) refuse('conversation_busy', 409)
    if (this.usage.usedTokens >= this.usage.limit) refuse('ai_tokens_count_limit_exceeded', 429)
    this.usage.usedTokens += TOKENS_PER_MESSAGE
    conversation.receive(messageId, { ...fields })
    return { messageId }
  }

  private route<Op extends keyof ConversationBodies>(
    operation: Op,
    handler: (caller: Caller, body: ConversationBodies[Op]) => unknown,
  ): void {
    const path = `^/zedazev/v3/syncDrives/([^/]+)/users/([^/]+)/conversations/${operation}$`
    this.server.route('POST', new RegExp(path), (request, [driveId = '', uid]) => {
      const user = this.users.ofToken(request.bearer)
      // The user named in the path must be the one the token belongs to.
      if (!user || user.uid !== uid) refuse('auth_required', 401)
      const drive = this.sync.drivesOf(user).find(({ id }) => id === driveId)
      if (!drive) refuse('sync_drive_not_found', 404)
      if (drive.encryption) refuse('sync_drive_encrypted')
      return handler({ user, driveId }, request.json())
    })
  }
}
