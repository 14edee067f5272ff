import type { RestoredJournal } from '@shared/channels/journal'
import type { LinkedAccount } from '@shared/journal/records'
import type { KeptEntry } from '@window/editor/keptEntry'
import type { ExportKind } from '@window/manage/export/exportKinds'
import type { Import } from '@window/manage/import/useImport'
import type { AppEventPayloads, EditorTemplate, ExportChoices } from '@window/services/bus'
import type { Component } from 'vue'

/** The dialogs that the root view owns, with what each one's `open` receives. */
export interface DialogArguments {
  signIn: []
  cloudPicker: []
  createSyncDrive: []
  joinSharedDrive: []
  linkSelfHostedDrive: []
  onboarding: []
  settings: [tab: number]
  syncView: []
  moveToCloud: [journal: AppEventPayloads['OPEN_MOVE_TO_CLOUD_DIALOG'], into?: LinkedAccount]
  editor: [
    /** For a new entry. */
    linkedAccountId: string,
    entryId: string | number | null,
    template: EditorTemplate | null,
    kept?: KeptEntry,
  ]
  exporter: [
    journal: { linkedAccountId: string },
    kind: ExportKind,
    jId: string | undefined,
    interrupted: ExportChoices,
  ]
  importer: [linkedAccountId: string, src: LinkedAccount['src'], underWay: Import]
  whatsAppJournal: []
  verifyEmail: []
  decryptCloud: []
  restoredJournal: [journal: RestoredJournal]
}

export type DialogName = keyof DialogArguments

export interface GlobalDialog {
  /**
   * - "method": mounted and then told to `open`; removed when it emits `update:show` false.
   * - "model": mounted when first asked for, and from then on driven by `v-model`.
   * - "itself": mounted once there is a user or a cloud, and shows itself by its own rules.
   */
  opens: 'method' | 'model' | 'itself'
  load: () => Promise<{ default: Component }>
  /** Which of the root view's values it takes as properties. */
  props?: ('showSystemBar' | 'isSyncing' | 'selectedLinkedAccount' | 'isWriting')[]
}

export const globalDialogs: Record<DialogName, GlobalDialog> = {
  // Settings and onboarding
  settings: { opens: 'method', load: () => import('../settings/SettingsDialog.vue') },
  onboarding: {
    opens: 'method',
    load: () => import('../onboarding/OnboardingDialogView.vue'),
    props: ['showSystemBar'],
  },
  whatsAppJournal: { opens: 'model', load: () => import('../whatsapp/WhatsAppJournalDialog.vue') },
  restoredJournal: { opens: 'method', load: () => import('./RestoredJournalDialog.vue') },

  // Writing
  editor: {
    opens: 'method',
    load: () => import('@window/editor/EditorDialog.vue'),
    props: ['showSystemBar'],
  },

  // Only for what the lock has interrupted. Otherwise whoever offers an import or export mounts its dialog.
  importer: {
    opens: 'method',
    load: () => import('@window/manage/import/ImportFilePickerDialog.vue'),
  },
  exporter: {
    opens: 'method',
    load: () => import('@window/manage/export/ExportGoogleDrivePickerDialog.vue'),
  },

  // Accounts and sync
  signIn: { opens: 'method', load: () => import('@window/accounts/signIn/SignInDialog.vue') },
  verifyEmail: {
    opens: 'itself',
    load: () => import('@window/accounts/signIn/VerifyEmailDialog.vue'),
    props: ['isWriting'],
  },
  cloudPicker: {
    opens: 'method',
    load: () => import('@window/accounts/linking/CloudPickerDialog.vue'),
  },
  createSyncDrive: {
    opens: 'model',
    load: () => import('@window/accounts/linking/CreateRidevaSyncDriveDialog.vue'),
  },
  joinSharedDrive: {
    opens: 'model',
    load: () => import('@window/accounts/linking/JoinSharedRidevaSyncDriveDialog.vue'),
  },
  linkSelfHostedDrive: {
    opens: 'model',
    load: () => import('@window/accounts/linking/LinkSelfHostedSyncDriveDialog.vue'),
  },
  syncView: {
    opens: 'method',
    load: () => import('@window/accounts/journals/SyncViewDialog.vue'),
    props: ['isSyncing'],
  },
  moveToCloud: {
    opens: 'method',
    load: () => import('@window/manage/drive/MoveToCloudDialog.vue'),
  },
  decryptCloud: {
    opens: 'itself',
    load: () => import('@window/accounts/journals/DecryptRidevaCloudDialog.vue'),
    props: ['selectedLinkedAccount', 'isWriting'],
  },
}
