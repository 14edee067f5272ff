/*
 * Walks one import through its states: `proceed` runs the step that `state` names, and the step
 * sets the state that follows. Choosing a file leads to importing; a reply that is not an array
 * leads to the passphrase, with which the import is then requested again. A thrown error ends the
 * import. `busy` keeps two steps from overlapping, and `cancelled` keeps further ones from
 * starting.
 */
import type { EncryptedArchivePrompt } from '@shared/channels/import'
import { accountFolder } from '@shared/fileAddresses'
import { unwrapPrivateKey } from '@window/accounts/keys/pkcs8'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { finishWhenLocked } from '@window/services/lock'
import { computed, reactive, ref } from 'vue'
import { showError } from '../notices'
import { reportImport } from './importNotices'
import { receiveEntries, type ImportTarget } from './receiveEntries'

export type Import = ReturnType<typeof createImport>

/** The import of one file into one journal, from choosing the file to the last save. */
export function createImport(target: ImportTarget) {
  const state = ref<'pickFile' | 'importing' | 'passphrase' | 'ended'>('pickFile')
  const busy = ref(false)
  const fileName = ref('')
  const savedCount = ref(0)
  const passphrase = ref('')
  const refused = ref('')
  // The message goes as soon as the text differs from the refused one, and returns if the same
  // text is entered again.
  const passphraseError = computed(() =>
    refused.value && refused.value === passphrase.value ? t('syncDrive.invalidPassphrase') : '',
  )

  let importedFileDestinationPath = ''
  let encryptedArchive: EncryptedArchivePrompt | undefined
  let cancelled = false

  async function pickFile() {
    const linkedAccountId = accountFolder(target.linkedAccountId)
    const picked = await bridge.invoke('renderer->main:pickFile', { linkedAccountId })
    if (!picked.status) {
      showError(t(picked.errorCode))
      state.value = 'ended'
      return
    }
    importedFileDestinationPath = picked.importedFileDestinationPath
    fileName.value = picked.importedFileName
    // Only the state changes here; the import itself waits for the next `proceed`.
    state.value = 'importing'
  }

  function requestImport() {
    const { linkedAccountId } = target
    if (!encryptedArchive) {
      const request = { linkedAccountId, importedFileDestinationPath }
      return bridge.invoke('renderer->main:importFile', request)
    }
    const request = { ...encryptedArchive, linkedAccountId, passphrase: passphrase.value }
    return bridge.invoke('renderer->main:importEncryptedRidevaV2', request)
  }

  async function runImport() {
    state.value = 'importing'
    const reply = await finishWhenLocked(
      receiveEntries(target, requestImport, () => savedCount.value++),
    )
    if (Array.isArray(reply)) {
      reportImport(reply, savedCount.value, fileName.value)
      state.value = 'ended'
    } else {
      // Once this is set, `requestImport` sends the encrypted request with the passphrase instead
      // of the plain one.
      encryptedArchive = reply
      state.value = 'passphrase'
    }
  }

  async function testPassphrase() {
    if (!encryptedArchive || !passphrase.value) return
    try {
      // The key is unwrapped only to test the passphrase, and the result is dropped. A failure
      // leaves the state as it is, so that the user can try again.
      await unwrapPrivateKey(encryptedArchive.encryptedPrivateKey, passphrase.value)
    } catch {
      refused.value = passphrase.value
      return
    }
    // `cancel` may have been called while the key was being unwrapped. It tells the host only
    // during an import, so without this check the import would still start.
    if (!cancelled) await runImport()
  }

  const steps = { pickFile, importing: runImport, passphrase: testPassphrase, ended() {} }

  /** Carries out the step of the current state. */
  async function proceed() {
    if (busy.value || cancelled) return
    busy.value = true
    try {
      await steps[state.value]()
    } catch (error) {
      console.error('Import:', error)
      showError()
      state.value = 'ended'
    } finally {
      busy.value = false
    }
  }

  /** What the host has already read is still saved, and the outcome is still reported. */
  function cancel() {
    cancelled = true
    // Outside a running import the flag is enough, because `proceed` then does nothing more.
    if (busy.value && state.value === 'importing')
      void bridge.invoke('renderer->main:cancelImport', undefined)
  }

  const shown = { state, busy, fileName, savedCount, passphrase, passphraseError }
  return reactive({ target, ...shown, proceed, cancel })
}
