import { resumeDraft } from '@window/services/host/drafts'
import { reactive, ref, shallowReactive, shallowRef, type Ref, type ShallowRef } from 'vue'
import type { ZuzoReplyRequest } from '../conversation/requests'
import type { SessionVersion } from '../core/records'
import type { ComposerAttachment } from './attachments'
import { keepAttachments, type Attachments, type Recordings } from './keptAttachments'
import { continued, inLines } from './messageFormat'

/** A message as it was sent, until the service has answered. Only sent as it was is it no second one. */
export interface UnansweredMessage {
  payload: ZuzoReplyRequest
  sessionVersion: SessionVersion | undefined
  /** As it stands in the composer. */
  text: string
}

/** A message that has left the composer, but may not have arrived. */
export interface MessageSetAside {
  owner: string
  text: string
  attachments: ComposerAttachment[]
}

/** What is typed, attached and being sent to the companion, by user and journal. */
export interface KeptDrafts {
  texts: Record<string, string>
  attachments: Attachments
  recordings: Recordings
  /** What the host kept is on its way back: without it, a message would go as half of itself. */
  returning: Ref<boolean>
  /** The host keeps it before what was typed since, where a later window looks for it. */
  setAside: ShallowRef<MessageSetAside | undefined>
  unanswered: Record<string, UnansweredMessage>
  /** Resolves once the host has the unanswered messages of this moment. */
  keepUnanswered(): Promise<void>
}

const texts: KeptDrafts['texts'] = reactive({})
const attachments = shallowReactive<KeptDrafts['attachments']>({})
const recordings = shallowReactive<KeptDrafts['recordings']>({})
const returning = ref(true)
const setAside: KeptDrafts['setAside'] = shallowRef()
const unanswered = shallowReactive<KeptDrafts['unanswered']>({})
let retrieved: ReturnType<typeof retrieveAll> | undefined

function resumeTexts() {
  const resume = (kept: KeptDrafts['texts'] | null) => {
    for (const [owner, text] of Object.entries(kept ?? {})) {
      texts[owner] = continued(text, texts[owner])
    }
  }
  const read = () => {
    const { owner, text } = setAside.value ?? {}
    return owner === undefined ? texts : { ...texts, [owner]: inLines(text, texts[owner]) }
  }
  const changes = [() => ({ ...texts }), setAside]
  return resumeDraft('companion', resume, { changes, read, isUnsaved: () => true })
}

/** After the texts and files, among which an unanswered message is looked for. */
function resumeUnanswered(earlier: Promise<unknown>) {
  const resume = async (kept: KeptDrafts['unanswered'] | null) => {
    await earlier
    Object.assign(unanswered, { ...kept, ...unanswered })
  }
  const changes = [() => ({ ...unanswered })]
  const source = { changes, read: () => unanswered, isUnsaved: () => true }
  return resumeDraft('companionMessages', resume, source)
}

function retrieveAll() {
  const text = resumeTexts()
  const files = keepAttachments(attachments, recordings, setAside)
  return Promise.all([text, resumeUnanswered(Promise.all([text, files]))])
}

/** They outlast the page and, since the host keeps them, also the window. */
export function keptDrafts(): KeptDrafts {
  const all = (retrieved ??= retrieveAll().finally(() => (returning.value = false)))
  /** Also the text as it was sent, in which a later window looks for the message. */
  const keepUnanswered = async () => {
    for (const kept of await all) await kept?.keepNow()
  }
  return { texts, attachments, recordings, returning, setAside, unanswered, keepUnanswered }
}
