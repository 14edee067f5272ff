import { listOf } from '@window/services/remote/replySchemas'
import { retrieveDraft, useKeptDraft } from '@window/services/host/drafts'
import { finishWhenLocked } from '@window/services/lock'
import { z } from '@shared/zodWithoutEval'
import { effectScope, shallowRef, watch } from 'vue'
import { prepareAttachment, type ComposerAttachment } from './attachments'

/** By user and journal. */
export type Attachments = Record<string, ComposerAttachment[]>

/**
 * Recordings and photos made here exist nowhere else, and are smaller. A larger file would hold up the
 * window, and can be chosen again.
 */
const MAX_KEPT_BYTES = 3 * 1024 * 1024

/** The content is a data URL. */
const keptFile = z.object({ name: z.string(), content: z.string() })
type KeptFile = z.infer<typeof keptFile>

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

async function readKept(attachments: ComposerAttachment[]): Promise<KeptFile[]> {
  const small = attachments.filter(({ file }) => file.size <= MAX_KEPT_BYTES)
  return Promise.all(
    small.map(async ({ name, file }) => ({ name, content: await contentOf(file) })),
  )
}

async function restore({ name, content }: KeptFile): Promise<ComposerAttachment[]> {
  try {
    const blob = await (await fetch(content)).blob()
    return [await prepareAttachment(new File([blob], name, { type: blob.type }))]
  } catch (error) {
    console.error(error)
    return []
  }
}

/** Brings back what was attached when the window ended, and keeps it with the host from now on. */
export async function keepAttachments(attachments: Attachments): Promise<void> {
  const kept = await retrieveDraft('companionFiles').catch(console.error)
  for (const [owner, files] of Object.entries(kept ?? {})) {
    const restored = await Promise.all(listOf(keptFile).parse(files).map(restore))
    attachments[owner] = [...restored.flat(), ...(attachments[owner] ?? [])]
  }

  effectScope(true).run(() => {
    const files = shallowRef<Record<string, KeptFile[]>>({})
    watch(
      () => Object.entries(attachments),
      async (entries, _, onCleanup) => {
        let isLatest = true
        onCleanup(() => (isLatest = false))
        const read = entries.map(async ([owner, held]) => [owner, await readKept(held)] as const)
        const latest = Object.fromEntries(await finishWhenLocked(Promise.all(read)))
        if (isLatest) files.value = latest
      },
      { immediate: true },
    )
    const read = () => files.value
    useKeptDraft('companionFiles', { changes: [files], read, isUnsaved: () => true })
  })
}
