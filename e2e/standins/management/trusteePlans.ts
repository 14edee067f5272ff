/*
 * Lets a drive's first member set or clear its legacy plan, which is kept on the drive itself.
 */
import { SYNC_PATHS } from '@window/accounts/clients/paths'
import { ok, refuse } from '../frame/exchange'
import type { SyncService } from '../journals/syncService'

export function routeTrusteePlans(sync: SyncService): void {
  type Plan = { interval: number; trusteeEmails: string[] }
  sync.routeDrive<Plan>(SYNC_PATHS.createLegacyPlan, (drive, { interval, trusteeEmails }, user) => {
    if (drive.members[0] !== user.uid) refuse('forbidden', 403)
    if (trusteeEmails.length > 5 || trusteeEmails.includes('')) refuse('invalid_trustees')
    // Zero or less clears the plan, though the trustees are checked first: five pass, six do not.
    drive.legacy = interval > 0 ? { interval, trusteeEmails } : null
    return ok({ execDaysBefore: 2, notifyDaysBefore: 30 })
  })
}
