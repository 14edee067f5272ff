import { inviteToSyncDrive } from '@window/accounts/clients/syncDrives'
import { http } from '@window/services/remote/http'
import { ref, shallowReactive, watchEffect } from 'vue'
import { showError } from '../notices'

/** By drive, so that a code outlives its dialog and can never be shown for another drive. */
const invitations = shallowReactive(new Map<string, { inviteCode: string; expiry: number }>())

/** `code` is the drive's latest invite code for as long as it is valid, and otherwise empty. */
export function useInvitation(driveId: () => string) {
  const code = ref('')
  const inviting = ref(false)

  watchEffect((onCleanup) => {
    const { inviteCode = '', expiry = 0 } = invitations.get(driveId()) ?? {}
    const timeLeft = expiry - Date.now()
    code.value = timeLeft > 0 ? inviteCode : ''
    const timer = setTimeout(() => (code.value = ''), Math.max(timeLeft, 0))
    onCleanup(() => clearTimeout(timer))
  })

  async function invite() {
    if (inviting.value) return
    const id = driveId()
    inviting.value = true
    const invitation = await inviteToSyncDrive(http, id)
    inviting.value = false
    if (invitation) invitations.set(id, invitation)
    else showError()
  }

  return { code, inviting, invite }
}
