// What the functions service keeps for each linked journal: two tokens and a reminder.
import { z } from '@shared/zodWithoutEval'
import { accountService } from '@window/accounts/accountService'
import { cloudAccount } from '@window/accounts/clients/clouds'
import { FUNCTIONS_PATHS } from '@window/accounts/clients/paths'
import { callFunctions } from '@window/accounts/clients/requests'
import { http } from '@window/services/remote/http'

export type TokenSetting = 'enableEmailToken' | 'enableZapierToken'
export type ReminderSetting = 'setUpReminder' | 'verifyReminder'

/** Gives the reply's data, once the user's clouds have been read again. */
async function change<Data>(
  setting: TokenSetting | ReminderSetting,
  dataSchema: z.ZodType<Data>,
  body: object,
): Promise<Data> {
  const reply = z.object({ status: z.literal('ok'), data: dataSchema })
  const { data } = await callFunctions(http, FUNCTIONS_PATHS[setting], reply, body)
  await accountService.fetchUserClouds()
  return data
}

const anyData = z.unknown().refine((data) => data != null)

/** The token itself is in the journal's record, whatever the reply holds. */
export async function setTokenEnabled(
  setting: TokenSetting,
  linkedAccountId: string,
  enable: boolean,
): Promise<void> {
  await change(setting, anyData, { linkedAccountId, enable })
}

/** Gives the journal's record as it is now. */
export function changeReminder(setting: ReminderSetting, linkedAccountId: string, fields: object) {
  return change(setting, cloudAccount, { linkedAccountId, ...fields })
}
