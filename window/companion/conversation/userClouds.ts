/*
 * Reads the user's clouds from the service and puts them in the main store, unless the caller's
 * isCurrent has turned false while the request was under way.
 */
import { z } from '@shared/zodWithoutEval'
import { cloudAccount } from '@window/accounts/clients/clouds'
import { useMainStore } from '@window/services/mainStore'
import { listOf } from '@window/services/remote/replySchemas'
import { callAsUser } from '../core/functionsClient'
import type { IsCurrent } from '../core/scope'

const cloudList = z.object({ status: z.literal('ok'), data: listOf(cloudAccount) })

export async function loadUserClouds(isCurrent: IsCurrent): Promise<void> {
  const { data } = await callAsUser('/cloud/list', cloudList)
  if (isCurrent()) useMainStore().userClouds = data
}
