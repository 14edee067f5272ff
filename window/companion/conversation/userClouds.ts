import { useMainStore } from '@window/services/mainStore'
import type { CloudAccount } from '@window/services/sessionState'
import { isPlainObject } from '../core/checks'
import { postAsUser } from '../core/functionsClient'
import type { IsCurrent } from '../core/scope'

export async function loadUserClouds(isCurrent: IsCurrent): Promise<void> {
  const { status, data } = await postAsUser('/cloud/list')
  if (!isCurrent() || status !== 'ok' || !Array.isArray(data)) return
  useMainStore().userClouds = (data as CloudAccount[]).filter((cloud) => isPlainObject(cloud))
}
