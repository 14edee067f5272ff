import { retrieveDraft, useKeptDraft } from '@window/services/host/drafts'
import { effectScope, reactive, shallowReactive } from 'vue'
import { keepAttachments, type Attachments } from './keptAttachments'
import { inLines } from './messageFormat'

/** What is typed and attached for the companion, by user and journal. */
export interface KeptDrafts {
  texts: Record<string, string>
  attachments: Attachments
}

const texts: KeptDrafts['texts'] = reactive({})
const attachments = shallowReactive<KeptDrafts['attachments']>({})
let retrieved: Promise<unknown> | undefined

async function retrieve(): Promise<void> {
  const kept = (await retrieveDraft('companion').catch(console.error)) as KeptDrafts['texts'] | null
  for (const [owner, text] of Object.entries(kept ?? {})) {
    texts[owner] = inLines(text, texts[owner])
  }
  const read = () => texts
  effectScope(true).run(() =>
    useKeptDraft('companion', { changes: [() => ({ ...texts })], read, isUnsaved: () => true }),
  )
}

/** They outlast the page and, since the host keeps them, also the window. */
export function keptDrafts(): KeptDrafts {
  retrieved ??= Promise.all([retrieve(), keepAttachments(attachments)])
  return { texts, attachments }
}
