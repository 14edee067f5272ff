import { t } from '@window/services/i18n'
import { finishWhenLocked } from '@window/services/lock'
import { computed, reactive, ref, watchSyncEffect } from 'vue'
import { errorNotice } from '../core/notices'
import { MAX_ATTACHMENTS, MAX_MESSAGE_LENGTH } from '../core/records'
import type { Scope } from '../core/scope'
import type { Drive } from '../core/useDrive'
import { MAX_FILE_BYTES, prepareAttachment, type ComposerAttachment } from './attachments'
import type { KeptDrafts, UnansweredMessage } from './keptDrafts'
import { continued, inLines } from './messageFormat'

/** What the composer held at one moment. */
export interface DraftContent {
  text: string
  attachments: ComposerAttachment[]
}

/** What the user has typed and attached. */
export function useDraft(scope: Scope, kept: KeptDrafts, drive: Pick<Drive, 'isGone'>) {
  const { texts, attachments, recordings, unanswered } = kept
  const owner = ref({ uid: '', driveId: '' })
  const ownKey = computed(() => `${owner.value.uid}/${owner.value.driveId}`)
  const composerText = computed({
    get: () => texts[ownKey.value] ?? '',
    set: (text) => (texts[ownKey.value] = text),
  })
  const composerAttachments = computed({
    get: () => attachments[ownKey.value] ?? [],
    set: (attached) => (attachments[ownKey.value] = attached),
  })
  const preparing = ref(false)

  const content = computed<DraftContent>(() => ({
    text: composerText.value,
    attachments: composerAttachments.value,
  }))

  function refusalOf(files: File[]): string | undefined {
    const tooLarge = files.find(({ size }) => size > MAX_FILE_BYTES)
    if (tooLarge) return t('zuzo.errors.attachmentTooLarge', { name: tooLarge.name })
    if (composerAttachments.value.length + files.length <= MAX_ATTACHMENTS) return undefined
    return t('zuzo.errors.invalidImages', { count: MAX_ATTACHMENTS })
  }

  /** To the draft in which it was begun, whichever is shown by then. */
  async function attach(owner: string, file: File): Promise<void> {
    const attachment = await prepareAttachment(file)
    attachments[owner] = [...(attachments[owner] ?? []), attachment]
  }

  /** Never rejects. Answers whether all the files were added. */
  async function addAttachments(files: File[]): Promise<boolean> {
    const refusal = refusalOf(files)
    if (refusal) {
      errorNotice(refusal)
      return false
    }
    const isCurrent = scope.capture()
    const owner = ownKey.value
    preparing.value = true
    try {
      for (const file of files) await finishWhenLocked(attach(owner, file))
      return true
    } catch (error) {
      const message = error instanceof Error && error.message
      if (isCurrent()) errorNotice(message || t('zuzo.errors.imagePreparationFailed'))
      return false
    } finally {
      if (isCurrent()) preparing.value = false
    }
  }

  function awaitRecording() {
    const owner = ownKey.value
    return {
      /** For the next start, should the window go before the recording has ended. */
      keep: (soFar: File) => void (recordings[owner] = [soFar]),
      async end(file?: File): Promise<void> {
        if (file) await attach(owner, file)
        delete recordings[owner]
      },
    }
  }

  function removeAttachment(attachment: ComposerAttachment) {
    composerAttachments.value = composerAttachments.value.filter((kept) => kept !== attachment)
  }

  /** Whether this is here unchanged, with or without more after it. */
  function holds({ text, attachments }: DraftContent): boolean {
    const typedSince = composerText.value.slice(text.length)
    // Where a word goes on, the message was changed.
    const isWhole = !text || !typedSince || /\s$/.test(text) || /^\s/.test(typedSince)
    return (
      composerText.value.startsWith(text) &&
      isWhole &&
      attachments.every((attachment) => composerAttachments.value.includes(attachment))
    )
  }

  const textAfter = (first?: DraftContent) =>
    first?.text ? composerText.value.slice(first.text.length + 1) : composerText.value

  function writeAfter(first: DraftContent | undefined, text: string) {
    composerText.value = inLines(first?.text, text)
  }

  /** The message that was finished when only `text` was there. What was typed since begins the next one. */
  function finishedWith(text: string): DraftContent {
    const typedSince = composerText.value.slice(text.length)
    if (!typedSince.trim() || !composerText.value.startsWith(text)) return content.value
    const finished = { ...content.value, text }
    writeAfter(finished, typedSince.trimStart())
    return finished
  }

  /** Puts back a message that was not taken after all, before whatever was typed since. */
  function restore(content: DraftContent) {
    writeAfter(content, composerText.value)
    composerAttachments.value = [...content.attachments, ...composerAttachments.value]
  }

  /** Whoever types on, without having seen a message come back, begins the next one. */
  function beginNextLine({ text }: DraftContent) {
    if (text && composerText.value === text) composerText.value += '\n'
  }

  /** Takes out a message that has arrived after all. Answers whether it was here, unchanged. */
  function withdraw(content: DraftContent): boolean {
    if (!holds(content)) return false
    const { text, attachments } = content
    const typedSince = composerText.value.slice(text.length)
    composerText.value = text ? typedSince.trimStart() : typedSince
    composerAttachments.value = composerAttachments.value.filter(
      (attachment) => !attachments.includes(attachment),
    )
    return true
  }

  function keepAside(message: DraftContent | undefined) {
    kept.setAside.value = message && { owner: ownKey.value, ...message }
  }

  /** Resolves once the host keeps it: sent before that, a crash could make it two. */
  async function noteUnanswered(message: UnansweredMessage): Promise<void> {
    unanswered[ownKey.value] = message
    await kept.keepUnanswered()
  }

  /** Whichever journal is shown by now. */
  function forgetUnanswered({ clientId }: UnansweredMessage['payload']): void {
    for (const [owner, { payload }] of Object.entries(unanswered)) {
      if (payload.clientId === clientId) delete unanswered[owner]
    }
  }

  /** Too long a text is kept whole, for the user to shorten: cutting it would lose its end. */
  const excess = computed(() => {
    if (composerText.value.trim().length > MAX_MESSAGE_LENGTH) {
      return t('validation.maxChars', { count: MAX_MESSAGE_LENGTH })
    }
    const isOverfull = composerAttachments.value.length > MAX_ATTACHMENTS
    return isOverfull ? t('zuzo.errors.invalidImages', { count: MAX_ATTACHMENTS }) : ''
  })

  /**
   * A draft is not carried over to another user or journal. The user is known first, and what is
   * typed until the journal is known too continues that journal's draft, even at a later start.
   */
  function belongTo(uid: string, driveId = uid === owner.value.uid ? owner.value.driveId : '') {
    owner.value = { uid, driveId }
  }

  /** Typed before the journal was known, or for one that is gone by now, where nobody would find it. */
  function isStray(key: string): boolean {
    const own = `${owner.value.uid}/`
    if (!owner.value.driveId || key === ownKey.value || !key.startsWith(own)) return false
    return key === own || drive.isGone(key.slice(own.length))
  }

  watchSyncEffect(() => {
    for (const key of Object.keys(texts).filter(isStray)) {
      const typed = texts[key]
      delete texts[key]
      if (typed) composerText.value = continued(composerText.value, typed)
    }
    for (const key of Object.keys(attachments).filter(isStray)) {
      const attached = attachments[key] ?? []
      delete attachments[key]
      composerAttachments.value = [...composerAttachments.value, ...attached]
    }
  })

  return reactive({
    composerText,
    composerAttachments,
    content,
    preparing: computed(() => preparing.value || kept.returning.value),
    isEmpty: computed(() => !composerText.value.trim() && !composerAttachments.value.length),
    isFull: computed(() => composerAttachments.value.length >= MAX_ATTACHMENTS),
    addAttachments,
    awaitRecording,
    removeAttachment,
    holds,
    textAfter,
    writeAfter,
    finishedWith,
    restore,
    beginNextLine,
    withdraw,
    excess,
    unanswered: computed(() => unanswered[ownKey.value]),
    keepAside,
    noteUnanswered,
    forgetUnanswered,
    belongTo,
    abandon: () => void (preparing.value = false),
  })
}

export type Draft = ReturnType<typeof useDraft>
export type AwaitedRecording = ReturnType<Draft['awaitRecording']>
