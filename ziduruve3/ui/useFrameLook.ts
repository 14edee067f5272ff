import { computed, onScopeDispose, ref, watchEffect } from 'vue'
import type { FrameTheme } from '@shared/frames/editor'

const DEFAULT_ACCENT = '#00c8ab'
const THEMES: readonly FrameTheme[] = ['auto', 'light', 'dark']

/** Only a colour of six hexadecimal digits has a tint of its own; any other gives black. */
function translucent(color: string): string {
  const pairs = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color)?.slice(1) ?? ['0', '0', '0']
  return `rgba(${pairs.map((pair) => parseInt(pair, 16)).join(', ')}, 0.4)`
}

/** The accent and the theme of a page, kept in its style variables and its body's class. */
export function useFrameLook() {
  const accentColor = ref(DEFAULT_ACCENT)
  const theme = ref<FrameTheme>('auto')

  const darkScheme = matchMedia('(prefers-color-scheme: dark)')
  const systemIsDark = ref(darkScheme.matches)
  const followSystem = () => (systemIsDark.value = darkScheme.matches)
  darkScheme.addEventListener('change', followSystem)
  onScopeDispose(() => darkScheme.removeEventListener('change', followSystem))

  const resolvedTheme = computed(() => {
    if (theme.value !== 'auto') return theme.value
    return systemIsDark.value ? 'dark' : 'light'
  })

  watchEffect(() => {
    document.body.className = resolvedTheme.value === 'dark' ? 'night' : 'day'
  })
  watchEffect(() => {
    const { style } = document.documentElement
    style.setProperty('--accent-color', accentColor.value)
    style.setProperty('--accent-color-transparent', translucent(accentColor.value))
  })

  return {
    resolvedTheme,
    changeAccentColor(color?: string) {
      if (color?.startsWith('#')) accentColor.value = color
    },
    changeTheme(wanted?: string) {
      theme.value = THEMES.find((known) => known === wanted) ?? theme.value
    },
  }
}
