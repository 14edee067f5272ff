/*
 * Drives a single button through two stages, from checking the address to sending the mail again,
 * with the label and the disabled state derived from the same few refs.
 */
import { useOnline } from '@vueuse/core'
import { t } from '@window/services/i18n'
import { computed, ref } from 'vue'
import { accountService } from '../accountService'

const CHECKS_BEFORE_RESEND = 5

/** The button that checks for a verified address and, after five checks, sends the mail again. */
export function useEmailVerification(onFailure: () => void) {
  const online = useOnline()
  const checks = ref(0)
  const working = ref(false)
  const sent = ref(false)
  const offersResend = computed(() => checks.value >= CHECKS_BEFORE_RESEND)
  // `sent` is never set back, so a successful resend disables the button for good.
  const disabled = computed(() => !online.value || working.value || sent.value)

  const label = computed(() => {
    if (sent.value) return t('signInDialog.sent')
    if (offersResend.value) return t('signInDialog.sendVerificationEmailAgain')
    return t('signInDialog.alreadyVerified') + (checks.value > 0 ? ` (${checks.value})` : '')
  })

  async function press() {
    working.value = true
    try {
      if (offersResend.value) {
        await accountService.sendEmailVerification()
        sent.value = true
      } else {
        await accountService.reloadCurrentUser()
        // Reached only when the reload succeeds. The fifth success switches the label, so "(5)" is
        // never shown.
        checks.value += 1
      }
    } catch (error) {
      console.error(error)
      onFailure()
    }
    // Also reached after a failure, which makes a retry possible.
    working.value = false
  }

  return { label, working, sent, disabled, press }
}
