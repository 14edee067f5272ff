import type { JournalSource, LinkedAccount } from '@shared/journal/records'
import type { OpenDialog } from '@window/kit/dialogs/useOnDemandDialog'
import type { MessageKey } from '@window/services/i18n'
import type { Component } from 'vue'
import type { DriveInformation } from './useDriveInformation'

/** What an item of a journal's sub-menu can see and do. */
export interface MenuContext<Journal = LinkedAccount> {
  journal: Journal
  /** Empty unless the journal is a sync drive. */
  drive: DriveInformation
  online: boolean
  hasLinkedJournals: boolean
  openDialog: OpenDialog
}

export interface MenuItem {
  title: MessageKey
  subtitle?: MessageKey
  subtitleValues?: Record<string, string>
  icon: string
  beta?: boolean
  danger?: boolean
  hidden?: boolean
  disabled?: boolean
  /** Shows a progress ring. */
  busy?: boolean
  /** A rejection is shown as the default error. */
  run(): unknown
}

/** Rows that need more than an item offers. The component gets the property `context`. */
export interface MenuSection {
  component: Component
  hidden?: boolean
}

/** A divider stands between two groups. */
export type MenuGroup = (MenuItem | MenuSection)[]

export type SourceMenus = Record<JournalSource, (context: MenuContext) => MenuGroup[]>
