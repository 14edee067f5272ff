// What the functions service keeps for each linked journal: two tokens and a reminder.
import { z } from '@shared/zodWithoutEval'
import { accountService } from '@window/accounts/accountService'
import { cloudAccount } from '@window/accounts/clients/clouds'
import { FUNCTIONS_PATHS } from '@window/accounts/clients/paths'
import { callFunctions } from '@window/accounts/clients/requests'
import { http } from '@window/services/remote/http'
import type { CloudAccount } from '@window/services/sessionState'

export type CloudSetting =
  'enableEmailToken' | 'enableZapierToken' | 'setUpReminder' | 'verifyReminder'

/** Gives the journal's record as it is now, once the user's clouds have been read again. */
export async function changeCloudSetting(
  setting: CloudSetting,
  linkedAccountId: string,
  fields: object,
): Promise<CloudAccount> {
  const body = { linkedAccountId, ...fields }
  const reply = z.object({ status: z.literal('ok'), data: cloudAccount })
  const { data } = await callFunctions(http, FUNCTIONS_PATHS[setting], reply, body)
  await accountService.fetchUserClouds()
  return data
}
