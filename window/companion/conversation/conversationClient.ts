/*
 * Sends one conversation operation for the signed-in user and the selected drive through the
 * bridge to the main process. It first checks the user and the drive, then builds the address and
 * the token, and at last reads the answer by the schema of its operation. What it throws is turned
 * into words by `describeServiceError`.
 */
import { accountService } from '@window/accounts/accountService'
import { config } from '@window/services/config'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { HttpError, readReply } from '@window/services/remote/http'
import type { Fields } from '../core/checks'
import type { Drive } from '../core/useDrive'
import { conversationAnswers } from './answers'
import type { ConversationBodies, ZuzoConversationOp } from './requests'

const DEFAULT_TIMEOUT_MS = 20_000
const TIMEOUTS_MS: Partial<Record<ZuzoConversationOp, number>> = {
  initiate: 190_000,
  reset: 190_000,
  reply: 60_000,
}

/** A refused or unanswered call rejects with an `HttpError`. */
export async function sendConversationRequest<Op extends ZuzoConversationOp>(
  drive: Drive,
  driveId: string,
  operation: Op,
  body: ConversationBodies[Op],
): Promise<Fields> {
  const user = accountService.currentUser
  if (!user || !driveId) throw new Error(t('zuzo.errors.signInAndChooseDrive'))
  // `drive` may be a copy taken before a wait, so this compares the id with the drive as it was
  // when the request was made.
  if (drive.driveIssue || drive.selectedCloud?.id !== driveId) {
    throw new Error(t(`zuzo.drive.${drive.driveIssue || 'unsupported'}`))
  }
  // Each part is encoded before the join, so a slash inside an id cannot add a level to the path.
  const path = ['syncDrives', driveId, 'users', user.uid, 'conversations', operation]
  const request = {
    url: [config.zuzoZedazevBaseUrl, ...path.map(encodeURIComponent)].join('/'),
    token: await user.getIdToken(),
    timeout: TIMEOUTS_MS[operation] ?? DEFAULT_TIMEOUT_MS,
    // A reactive record cannot cross the bridge.
    body: JSON.parse(JSON.stringify(body)),
  }
  const { ok, status, data } = await bridge
    .invoke('renderer->main:zuzoRequest', request)
    .catch((error: unknown) => {
      // This kind tells `responseOf` that no answer came, so the user reads of the connection and
      // not of a status.
      throw new HttpError(String(error), 'unreachable')
    })
  if (!ok) throw new HttpError(`Zuzo request failed (${status})`, 'status', status, data)
  return readReply(conversationAnswers[operation], data)
}
