import type { MessageKey } from '@i18n/catalogue'
import type { PickedMetadata } from '@shared/channels/files'
import mitt from 'mitt'
import { onScopeDispose } from 'vue'

export interface ToastMessage {
  type?: 'success' | 'error' | 'info'
  /** Already translated. */
  message?: string
  /** Translated when shown; takes precedence over `message`. */
  messageKey?: MessageKey
  /** Snackbars only. */
  icon?: string
}

/** The initial text of a new entry. */
export interface EditorTemplate {
  val: string
  type: 'html' | 'markdown'
  /** What the user wrote while it was fetched. */
  typed?: string
}

export interface OpenTimelinePayload {
  /** A `jId` or a local `id`; null clears the viewer. */
  entryId: string | number | null
  mediaFileId?: string | number | null
}

/** What an export of a first-generation journal is to hold. */
export interface ExportChoices {
  linkedAccountId: string
  kind: 'print' | 'docx' | 'zip'
  /** The one entry to export; without it, dates and tags choose. */
  jId?: string
  dates: Date[]
  tagIds: number[]
}

export type AppEventPayloads = {
  SIGN_IN: undefined
  CANCEL_SIGN_IN: undefined
  /** The tab to show; none keeps the one last shown. */
  SETTINGS: number | undefined
  CLOSE_SETTINGS: undefined
  LINK_ACCOUNT: { cloudService: 'sync' | 'sync_shared' | 'sync_self'; forced?: boolean }
  OPEN_CLOUD_PICKER: undefined
  CHANGED_SETTINGS: undefined
  OPEN_NEW_EDITOR: EditorTemplate | undefined
  /** The entry's id. */
  OPEN_EDITED_EDITOR: string | number
  VERIFY_EMAIL: undefined
  REQUEST_SYNC: undefined
  REQUEST_CANCEL_SYNC: undefined
  OPEN_TIMELINE: OpenTimelinePayload
  HANDLE_CONTEXT_MENU: { payload: string }
  OPEN_WHATSAPP_JOURNAL_DIALOG: undefined
  OPEN_SYNC_VIEW_DIALOG: undefined
  SHOW_APP_WHISPER: ToastMessage
  SHOW_APP_SNACKBAR: ToastMessage
  /** `source` is "default" for the local journal, else the journal's `src`. */
  OPEN_MOVE_TO_CLOUD_DIALOG: { source: string; linkedAccountId: string }
  /** An export that the lock has interrupted, to be made after it. */
  REPEAT_EXPORT: ExportChoices
  /** Shown in the settings, or in the window where they are not open. */
  SHOW_SETTINGS_WHISPER: ToastMessage
  HANDLE_EDITOR_METADATA: PickedMetadata
  OPEN_DECRYPT_CLOUD: undefined
}

export type AppEvent = keyof AppEventPayloads

export const AppEvent = {
  SIGN_IN: 'SIGN_IN',
  CANCEL_SIGN_IN: 'CANCEL_SIGN_IN',
  SETTINGS: 'SETTINGS',
  CLOSE_SETTINGS: 'CLOSE_SETTINGS',
  LINK_ACCOUNT: 'LINK_ACCOUNT',
  OPEN_CLOUD_PICKER: 'OPEN_CLOUD_PICKER',
  CHANGED_SETTINGS: 'CHANGED_SETTINGS',
  OPEN_NEW_EDITOR: 'OPEN_NEW_EDITOR',
  OPEN_EDITED_EDITOR: 'OPEN_EDITED_EDITOR',
  VERIFY_EMAIL: 'VERIFY_EMAIL',
  REQUEST_SYNC: 'REQUEST_SYNC',
  REQUEST_CANCEL_SYNC: 'REQUEST_CANCEL_SYNC',
  OPEN_TIMELINE: 'OPEN_TIMELINE',
  HANDLE_CONTEXT_MENU: 'HANDLE_CONTEXT_MENU',
  OPEN_WHATSAPP_JOURNAL_DIALOG: 'OPEN_WHATSAPP_JOURNAL_DIALOG',
  OPEN_SYNC_VIEW_DIALOG: 'OPEN_SYNC_VIEW_DIALOG',
  SHOW_APP_WHISPER: 'SHOW_APP_WHISPER',
  SHOW_APP_SNACKBAR: 'SHOW_APP_SNACKBAR',
  OPEN_MOVE_TO_CLOUD_DIALOG: 'OPEN_MOVE_TO_CLOUD_DIALOG',
  REPEAT_EXPORT: 'REPEAT_EXPORT',
  SHOW_SETTINGS_WHISPER: 'SHOW_SETTINGS_WHISPER',
  HANDLE_EDITOR_METADATA: 'HANDLE_EDITOR_METADATA',
  OPEN_DECRYPT_CLOUD: 'OPEN_DECRYPT_CLOUD',
} as const satisfies { [Name in AppEvent]: Name }

/** Carries requests from one screen to another; the root view answers most of them. */
export const bus = mitt<AppEventPayloads>()

/** Listens to a bus event for as long as the calling component lives. */
export function useBusEvent<E extends AppEvent>(
  event: E,
  listener: (payload: AppEventPayloads[E]) => void,
): void {
  bus.on(event, listener)
  onScopeDispose(() => bus.off(event, listener))
}
