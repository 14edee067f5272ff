import type { MessageKey } from '@window/services/i18n'
import type { Component } from 'vue'

/** An entry of the tab strip, or of a tab's own navigation column. */
export interface SettingsPage {
  id: string
  icon: string
  label: MessageKey
  content?: Component
  disabled?: boolean
}
