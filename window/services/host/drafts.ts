import type { DraftName } from '@shared/channels/app'
import { useEventListener } from '@vueuse/core'
import { effectScope, onScopeDispose, shallowReactive, watch, type WatchSource } from 'vue'
import { AppEvent, bus } from '../bus'
import { bridge } from './bridge'

// A component calls `useKeptDraft` and may then be taken away at any moment: the draft is kept as
// it goes, and `retrieveDraft` waits for that. The root opens the editor again whenever the journal
// comes into view, so whoever hides the journal has nothing to do for an open entry.

/** With the write itself, the host is less than a second behind the writer. */
const DELAY_MS = 600

/** Settles when the host has taken all drafts so far: a short message overtakes a long one. */
let written: Promise<unknown> = Promise.resolve()

/** Whoever looks at the keys misses a notice, and may write on for hours. */
const TOLD_EVERY_MS = 60_000

/** When the writer was last told that the disk takes no draft; since then it has taken none. */
let toldAt = -Infinity

function tellOfFailure(error: unknown): void {
  console.error('The draft could not be kept:', error)
  if (performance.now() < toldAt + TOLD_EVERY_MS) return
  toldAt = performance.now()
  const messageKey = 'error.errorMessageCannotWrite'
  bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'error', messageKey })
}

async function write(name: DraftName, text: string | null): Promise<void> {
  try {
    await bridge.invoke('renderer->main:keepDraft', { name, text })
    toldAt = -Infinity
  } catch (error) {
    tellOfFailure(error)
  }
}

/** What was given last for each name. */
const latest = new Map<DraftName, object | null>()

function keepDraft(name: DraftName, draft: object | null): void {
  latest.set(name, draft)
  const earlier = written
  written = write(name, draft && JSON.stringify(draft)).then(() => earlier)
}

const openDrafts = shallowReactive(new Map<() => void, DraftName>())

export const isOpen = (name: DraftName) => [...openDrafts.values()].includes(name)

/** For when the window is about to go. Resolves when all that was written is with the host. */
export function keepOpenDrafts(): Promise<unknown> {
  for (const keepOpen of openDrafts.keys()) keepOpen()
  return written
}

/** What was being written there when the window, the host or the computer went down. */
export async function retrieveDraft(name: DraftName): Promise<unknown> {
  await written
  const text = await bridge.invoke('renderer->main:retrieveDraft', name)
  return text && JSON.parse(text)
}

/** For one that turns out to hold nothing unsaved. */
export async function dropDraft(name: DraftName): Promise<void> {
  keepDraft(name, null)
  await written
}

/** For the locked window, which may not hold the draft itself. */
export async function hasDraft(name: DraftName): Promise<boolean> {
  await keepOpenDrafts()
  return bridge.invoke('renderer->main:hasDraft', name)
}

/** Also before its first change, behind the lock, and after a crash that has cut it off. */
export const isBeingWritten = async (name: DraftName) => isOpen(name) || hasDraft(name)

interface DraftSource {
  /** Whatever changes with the draft. */
  changes: WatchSource[]
  /** Is told whether the component or the window is about to go. */
  read: (isLeaving: boolean) => object
  /** Whether something would be lost with it. */
  isUnsaved: () => boolean
}

/** Keeps a draft with the host while the calling component lives, and as it goes. */
export function useKeptDraft(name: DraftName, { changes, read, isUnsaved }: DraftSource) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let due = 0
  let over = false

  function keep(draft: () => object | null = () => read(false)): void {
    clearTimeout(timer)
    timer = undefined
    if (over) return
    try {
      keepDraft(name, draft())
    } catch (error) {
      // The save, the lock or the arriving picture that asked for it goes on.
      tellOfFailure(error)
    }
  }

  /** The browser puts keys before timers, so under quick ones on a busy computer a key keeps the draft. */
  function follow(): void {
    if (timer !== undefined) {
      if (performance.now() > due) keep()
      return
    }
    due = performance.now() + DELAY_MS
    timer = setTimeout(keep, DELAY_MS)
  }

  /** The user may be closing the window, and with it an editor in which nothing was written. */
  const keepOpen = () => keep(() => (isUnsaved() ? read(true) : null))

  watch(changes, follow, { flush: 'sync' })
  // At `pagehide`, the host no longer hears the page.
  useEventListener(window, 'beforeunload', keepOpen)
  openDrafts.set(keepOpen, name)
  onScopeDispose(() => {
    openDrafts.delete(keepOpen)
    keep(() => read(true))
  })

  /** Resolves once the host has the draft of this moment. A save calls it also when its editor is gone. */
  async function keepNow(): Promise<void> {
    keep()
    await written
  }

  /** For what has been saved or given up. Resolves once the host has deleted it. */
  async function forget(): Promise<void> {
    over = true
    const own = latest.get(name)
    await written
    // On a slow disk, the next entry may have a draft by then.
    if (latest.get(name) === own) keepDraft(name, null)
    await written
  }

  /** For what goes on in the next editor, which keeps it under the same name. */
  function handOver(): void {
    keep()
    over = true
  }

  /** For what could not be given up after all. */
  function resume(): void {
    over = false
    keep()
  }

  return { keepNow, forget, handOver, resume }
}

/** Brings a draft back, and keeps it from then on whichever page is open. */
export async function resumeDraft<Draft extends object>(
  name: DraftName,
  resume: (kept: Draft | null) => void | Promise<void>,
  source: DraftSource,
) {
  const kept = await retrieveDraft(name).catch(console.error)
  await resume((kept ?? null) as Draft | null)
  const draft = effectScope(true).run(() => useKeptDraft(name, source))
  // What was typed before it was back may be followed by no other key.
  if (source.isUnsaved()) void draft?.keepNow()
  return draft
}
