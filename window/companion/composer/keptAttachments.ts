/*
 * Carries attachments and unfinished recordings from one window to the next through the host's
 * drafts. `keepAttachments` first restores what was kept, passing each file through
 * `prepareAttachment` again, and only then starts the watchers that hand changes over. Files
 * travel as data URLs, and each watcher rebuilds its whole record when its source changes.
 */
import type { DraftName } from '@shared/channels/app'
import { listOf } from '@window/services/remote/replySchemas'
import { retrieveDraft, useKeptDraft } from '@window/services/host/drafts'
import { finishWhenLocked } from '@window/services/lock'
import { z } from '@shared/zodWithoutEval'
import { effectScope, shallowRef, watch, type Ref } from 'vue'
import { prepareAttachment, type ComposerAttachment } from './attachments'

/** By user and journal. */
export type Attachments = Record<string, ComposerAttachment[]>
/** What there is so far of the recording that is being made. */
export type Recordings = Record<string, File[]>

/** The content is a data URL. */
const keptFile = z.object({ name: z.string(), content: z.string() })
type KeptFile = z.infer<typeof keptFile>

/**
 * Each File is encoded once, however often the watchers run. Storing the promise lets simultaneous
 * readers share one read, and weak keys let the content go with its file.
 */
const contents = new WeakMap<File, Promise<string>>()

function contentOf(file: File): Promise<string> {
  const content =
    contents.get(file) ??
    new Promise<string>((resolve, reject) => {
      const reader = new FileReader()
      reader.onload = () => resolve(String(reader.result))
      reader.onerror = () => reject(reader.error)
      reader.readAsDataURL(file)
    })
  contents.set(file, content)
  return content
}

async function readKept(files: File[]): Promise<KeptFile[]> {
  return Promise.all(
    files.map(async (file) => ({ name: file.name, content: await contentOf(file) })),
  )
}

/**
 * Answers with a list so that a file that can't be prepared again becomes an empty one and the
 * others still come back.
 */
async function restore({ name, content }: KeptFile): Promise<ComposerAttachment[]> {
  try {
    const blob = await (await fetch(content)).blob()
    return [await prepareAttachment(new File([blob], name, { type: blob.type }))]
  } catch (error) {
    console.error(error)
    return []
  }
}

function keepFiles(name: DraftName, filesByOwner: () => [string, File[]][]): void {
  const files = shallowRef<Record<string, KeptFile[]>>({})
  watch(
    filesByOwner,
    async (entries, _, onCleanup) => {
      let isLatest = true
      // Runs when the source changes again, so a slow older read can't overwrite the result of a
      // newer one.
      onCleanup(() => (isLatest = false))
      const read = entries.map(async ([owner, held]) => [owner, await readKept(held)] as const)
      const latest = Object.fromEntries(await finishWhenLocked(Promise.all(read)))
      if (isLatest) files.value = latest
    },
    { immediate: true },
  )
  useKeptDraft(name, { changes: [files], read: () => files.value, isUnsaved: () => true })
}

/**
 * Brings back what was attached, and being recorded, when the window ended, and keeps it with the host
 * from now on.
 */
export async function keepAttachments(
  attachments: Attachments,
  recordings: Recordings,
  setAside: Readonly<Ref<{ owner: string; attachments: ComposerAttachment[] } | undefined>>,
): Promise<void> {
  // Each goes before what is there already.
  for (const name of ['companionRecording', 'companionFiles'] as const) {
    // A failed retrieval is logged and treated as nothing kept, so the other name is still tried.
    const kept = await retrieveDraft(name).catch(console.error)
    for (const [owner, files] of Object.entries(kept ?? {})) {
      const restored = await Promise.all(listOf(keptFile).parse(files).map(restore))
      // Since the files come second in the loop, they end up before the restored recording, which
      // is now an ordinary attachment.
      attachments[owner] = [...restored.flat(), ...(attachments[owner] ?? [])]
    }
  }

  const withSetAside = () => {
    const { owner, attachments: first = [] } = setAside.value ?? {}
    if (owner === undefined) return attachments
    // A message set aside is kept as if it were still at the head of its owner's attachments; the
    // live record stays as it is.
    return { ...attachments, [owner]: [...first, ...(attachments[owner] ?? [])] }
  }
  // A detached scope keeps the watchers running after the component that called this is gone.
  // Started before the loop, their immediate run would hand over records that lack the restored
  // files.
  effectScope(true).run(() => {
    keepFiles('companionFiles', () =>
      Object.entries(withSetAside()).map(([owner, held]) => [owner, held.map(({ file }) => file)]),
    )
    keepFiles('companionRecording', () => Object.entries(recordings))
  })
}
