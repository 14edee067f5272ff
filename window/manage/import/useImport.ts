import type { EncryptedArchivePrompt } from '@shared/channels/import'
import { accountFolder } from '@shared/fileAddresses'
import { unwrapPrivateKey } from '@window/accounts/keys/pkcs8'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { finishWhenLocked } from '@window/services/lock'
import { ref, watch } from 'vue'
import { showError } from '../notices'
import { reportImport } from './importNotices'
import { receiveEntries, type ImportTarget } from './receiveEntries'

/** The import of one file into one journal, from choosing the file to the last save. */
export function useImport(onEnded: () => void) {
  const state = ref<'pickFile' | 'importing' | 'passphrase'>('pickFile')
  const busy = ref(false)
  const fileName = ref('')
  const savedCount = ref(0)
  const passphrase = ref('')
  const passphraseError = ref('')

  let target: ImportTarget = { linkedAccountId: '', src: '' }
  let importedFileDestinationPath = ''
  let encryptedArchive: EncryptedArchivePrompt | undefined
  let cancelled = false

  watch(passphrase, () => (passphraseError.value = ''))

  async function pickFile() {
    const linkedAccountId = accountFolder(target.linkedAccountId)
    const picked = await bridge.invoke('renderer->main:pickFile', { linkedAccountId })
    if (!picked.status) {
      showError(t(picked.errorCode))
      return onEnded()
    }
    importedFileDestinationPath = picked.importedFileDestinationPath
    fileName.value = picked.importedFileName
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
      onEnded()
    } else {
      encryptedArchive = reply
      state.value = 'passphrase'
    }
  }

  async function testPassphrase() {
    if (!encryptedArchive || !passphrase.value) return
    try {
      await unwrapPrivateKey(encryptedArchive.encryptedPrivateKey, passphrase.value)
    } catch {
      passphraseError.value = t('syncDrive.invalidPassphrase')
      return
    }
    if (!cancelled) await runImport()
  }

  const steps = { pickFile, importing: runImport, passphrase: testPassphrase }

  /** Carries out the step of the current state. */
  async function proceed() {
    if (busy.value || cancelled) return
    busy.value = true
    try {
      await steps[state.value]()
    } catch (error) {
      console.error('Import:', error)
      showError()
      onEnded()
    } finally {
      busy.value = false
    }
  }

  function start(journal: ImportTarget) {
    target = journal
    return proceed()
  }

  /** What the host has already read is still saved, and the outcome is still reported. */
  function cancel() {
    cancelled = true
    if (busy.value && state.value === 'importing')
      void bridge.invoke('renderer->main:cancelImport', undefined)
  }

  return { state, busy, fileName, savedCount, passphrase, passphraseError, start, proceed, cancel }
}
