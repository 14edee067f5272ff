/*
 * Describes the body that each conversation operation sends. The keys of `ConversationBodies` are
 * also the names of the operations, from which the client types its requests, its timeouts and the
 * table of answers.
 */
import type { ReactionKey } from '../core/records'
import type { ZuzoConversationContext } from './context'

type AttachmentKind = 'image' | 'pdf' | 'audio'

export interface AttachmentUpload {
  id: string
  name: string
  kind: AttachmentKind
}

export interface ZuzoReplyRequest {
  conversationId: string
  /** The service takes a second request with the same id for the same message. */
  clientId: string
  message: string
  voice: boolean
  attachmentCount: number
  attachmentMetadata: { kind: AttachmentKind; name: string }[]
  attachmentUploads: AttachmentUpload[]
  context?: Partial<ZuzoConversationContext>
}

/**
 * A new key is at once a valid operation, and its name becomes the last part of the request's
 * path.
 */
export interface ConversationBodies {
  list: object
  get: { conversationId: string }
  initiate: { context: ZuzoConversationContext }
  reply: ZuzoReplyRequest
  /**
   * The literal types let a reaction be sent only with a wish for an answer, and without a voice.
   */
  reaction: {
    conversationId: string
    clientId: string
    reaction: ReactionKey
    respond: true
    voice: false
  }
  reset: { conversationId: string; context: ZuzoConversationContext }
  report: { conversationId: string; messageId: string; reply: string }
  usage: object
}

export type ZuzoConversationOp = keyof ConversationBodies
