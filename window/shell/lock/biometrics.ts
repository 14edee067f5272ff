/*
 * Puts Touch ID and Windows Hello behind one interface for switching on and unlocking. Each method
 * keeps its switch in the main store and asks the host for the rest. The host's answers pass
 * through isYes, so a failed request arrives as false and not as a rejection. Unlocking goes from
 * the switch to the availability to the prompt, and stops at the first no.
 */
import { bridge } from '@window/services/host/bridge'
import { retrieve } from '@window/services/host/retrieve'
import { t } from '@window/services/i18n'
import { useMainStore } from '@window/services/mainStore'

export interface Biometric {
  name(): string
  isEnabled(): boolean
  saveEnabled(enabled: boolean): Promise<void>
  isAvailable(): Promise<boolean>
  verify(purpose: 'enable' | 'unlock'): Promise<boolean>
}

/** Only a plain yes counts: a refusal, no answer and a failed request are all a no. */
async function isYes(answer: Promise<unknown>): Promise<boolean> {
  // A caught failure resolves to undefined, and the strict comparison also turns away texts:
  // 'Canceled' gives false.
  return (await answer.catch(console.error)) === true
}

export const touchId: Biometric = {
  name: () => t('profile.touchId'),
  isEnabled: () => useMainStore().isTouchIdEnabled,
  saveEnabled: (enabled) => useMainStore().saveIsTouchIdEnabled(enabled),
  isAvailable: () => isYes(retrieve('hasTouchId')),
  verify(purpose) {
    // The purpose changes only the text of the prompt, not how the answer is judged.
    const message = t(purpose === 'enable' ? 'permission.touchId' : 'permission.touchId2')
    return isYes(bridge.invoke('renderer->main:handle', { key: 'promptTouchId', message }))
  },
}

export const windowsHello: Biometric = {
  name: () => 'Windows Hello',
  isEnabled: () => useMainStore().isPassportEnabled,
  saveEnabled: (enabled) => useMainStore().saveIsPassportEnabled(enabled),
  isAvailable: () => isYes(retrieve('hasPassport')),
  verify(purpose) {
    const message = t(purpose === 'enable' ? 'permission.passport' : 'permission.passport2')
    return isYes(
      bridge.invoke('renderer->main:handleMicrosoftPassport', { key: 'verify', message }),
    )
  },
}

/** Prompts with the first method that is switched on; the other is never tried after it. */
export async function verifyByBiometric(): Promise<boolean> {
  const method = [touchId, windowsHello].find(({ isEnabled }) => isEnabled())
  return method !== undefined && (await method.isAvailable()) && method.verify('unlock')
}
