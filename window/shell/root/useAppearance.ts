/*
 * Carries the chosen theme and language over to Vuetify, the host's title bar and the
 * translations. Setup itself applies nothing: the first run is left to the caller, through the
 * returned applyAppearance. Later, changed settings apply both again, and a change of the system's
 * preference only the theme.
 */
import { ThemeMode } from '@shared/settings'
import { usePreferredDark } from '@vueuse/core'
import { AppEvent, useBusEvent } from '@window/services/bus'
import { reportFatalError } from '@window/services/fatalError'
import { bridge } from '@window/services/host/bridge'
import { switchLocale } from '@window/services/i18n'
import { useMainStore } from '@window/services/mainStore'
import { watch } from 'vue'
import { useTheme, type ThemeInstance } from 'vuetify'
import { themeName, themes } from '../theme/themes'

/** Keeps the window's theme and language in step with the settings. */
export function useAppearance() {
  const store = useMainStore()
  const theme = useTheme()
  const prefersDark = usePreferredDark()

  async function applyTheme(): Promise<void> {
    const dark =
      store.theme === ThemeMode.SYSTEM ? prefersDark.value : store.theme === ThemeMode.DARK
    const name = themeName(dark, store.accent)
    // The kit fills in what a theme leaves out.
    theme.themes.value[name] ??= { ...themes[name] } as ThemeInstance['current']['value']
    await theme.change(name)
    // Read after the change, because current is the theme in force; before it, the title bar would
    // get the previous colours.
    const { surface3, onSurface } = theme.current.value.colors
    bridge.send('themeChanged', {
      titlebarColor: String(surface3),
      titlebarSymbolColor: String(onSurface),
    })
  }

  const applyLocale = () => switchLocale(store.locale)

  async function applyAppearance(): Promise<void> {
    // One after the other: if the theme fails, the language is not switched and the error reaches
    // the caller.
    await applyTheme()
    await applyLocale()
  }

  watch(prefersDark, applyTheme)
  useBusEvent(AppEvent.CHANGED_SETTINGS, () => void applyAppearance().catch(reportFatalError))

  return { applyAppearance }
}
