import SettingsAccount from '@window/accounts/settings/SettingsAccount.vue'
import type { SettingsPage } from '@window/kit/lists/settingsPage'
import SettingsData from '@window/manage/SettingsData.vue'
import SettingsGeneral from './general/SettingsGeneral.vue'
import SettingsHelp from './help/SettingsHelp.vue'
import SettingsSecurity from './security/SettingsSecurity.vue'

/** The bus event SETTINGS names a tab by its index here. */
export const settingsTabs: SettingsPage[] = [
  { id: 'general', icon: 'mdi-cog-outline', label: 'profile.general', content: SettingsGeneral },
  {
    id: 'account',
    icon: 'mdi-account-circle-outline',
    label: 'profile.account',
    content: SettingsAccount,
  },
  { id: 'security', icon: 'mdi-key-outline', label: 'profile.security', content: SettingsSecurity },
  { id: 'data', icon: 'mdi-cloud-outline', label: 'profile.data', content: SettingsData },
  { id: 'help', icon: 'mdi-lifebuoy', label: 'profile.help', content: SettingsHelp },
]
