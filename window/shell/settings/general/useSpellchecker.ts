/*
 * Lists the host's spellchecker languages with readable names and passes the user's choices back
 * to it. Both lists are read on mount, and the computed values follow them and the store's locale.
 * Failures are logged and not thrown to the caller.
 */
import { bridge } from '@window/services/host/bridge'
import { retrieve } from '@window/services/host/retrieve'
import { useMainStore } from '@window/services/mainStore'
import { computed, onMounted, ref } from 'vue'

/**
 * With fallback 'none' a well-formed but unknown code gives undefined, and a malformed one throws;
 * callers see undefined for both and show the code itself.
 */
function displayName(code: string, locale: string): string | undefined {
  try {
    return new Intl.DisplayNames(locale, { type: 'language', fallback: 'none' }).of(code)
  } catch {
    // Dictionaries can have names that are no language tag.
    return undefined
  }
}

/** The host owns the list of selected languages; it is read again after every change. */
export function useSpellchecker() {
  const store = useMainStore()
  const available = ref<string[]>([])
  const selected = ref<string[]>([])

  // The position counts from 1 in the order of selection, and 0 means not selected: with 'de' and
  // 'en' selected, 'en' gets 2 and 'fr' gets -1 + 1 = 0.
  const languages = computed(() =>
    available.value.map((code) => {
      const name = displayName(code, store.locale)
      const position = selected.value.indexOf(code) + 1
      return { code, position, title: name ? `${name} (${code})` : code }
    }),
  )

  const selectedNames = computed(
    () => selected.value.map((code) => displayName(code, store.locale) ?? code).join(', ') || '-',
  )

  async function readSelected() {
    selected.value = (await retrieve('spellCheckerLanguages')) ?? []
  }

  async function readLanguages() {
    available.value = (await retrieve('availableSpellCheckerLanguages')) ?? []
    await readSelected()
  }

  // The host is told even if saving failed, because that error is caught first.
  async function setEnabled(enable: boolean) {
    await store.saveSpellchecker(enable).catch(console.error)
    await bridge
      .invoke('renderer->main:handle', { key: 'setSpellCheckerEnabled', enable })
      .catch(console.error)
  }

  // One code is sent, not a list. If the call fails, the selection shown stays as it was.
  async function toggleLanguage(lang: string) {
    await bridge
      .invoke('renderer->main:handle', { key: 'setSpellCheckerLanguages', lang })
      .then(readSelected)
      .catch(console.error)
  }

  onMounted(() => readLanguages().catch(console.error))

  return { languages, selectedNames, setEnabled, toggleLanguage }
}
