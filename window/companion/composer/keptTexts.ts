import { retrieveDraft, useKeptDraft } from '@window/services/host/drafts'
import { effectScope, reactive } from 'vue'

/** What is typed to the companion, by user and journal. */
export type ComposerTexts = Record<string, string>

const texts: ComposerTexts = reactive({})
let retrieved: Promise<void> | undefined

async function retrieve(): Promise<void> {
  const kept = (await retrieveDraft('companion').catch(console.error)) as ComposerTexts | null
  // What has been typed in the meantime is newer.
  Object.assign(texts, { ...kept, ...texts })
  const read = () => texts
  effectScope(true).run(() =>
    useKeptDraft('companion', { changes: [() => ({ ...texts })], read, isUnsaved: () => true }),
  )
}

/** They outlast the page and, with the host, the window. */
export function keptTexts(): ComposerTexts {
  retrieved ??= retrieve()
  return texts
}
