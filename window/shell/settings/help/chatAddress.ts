/*
 * Asks the backend for a chat token and builds the help page's address around it. The reply is
 * checked first, so a missing or empty token rejects and yields no address.
 */
import { z } from '@shared/zodWithoutEval'
import { config } from '@window/services/config'
import { callService } from '@window/services/remote/http'
import { replyData } from '@window/services/remote/replySchemas'

const credentials = replyData(
  z.object({ jwt: z.string().min(1), expiresAt: z.union([z.string(), z.number()]).nullish() }),
)

/** The help desk's chat page, signed in as the current user by a fresh token in its address. */
export async function fetchChatAddress(): Promise<string> {
  const { chatBoxId, functionsBaseUrl, helpDeskUrl } = config
  const address = `${functionsBaseUrl}/zoroz/credentials`
  const { jwt, expiresAt } = await callService(address, credentials, { body: { chatBoxId } })
  // The box id is part of the parameter names. A date string or a number of milliseconds both end
  // as milliseconds, null or undefined as 0, and URLSearchParams escapes the token.
  const query = new URLSearchParams({
    [`zoroz_contact_session_jwt_${chatBoxId}`]: jwt,
    [`zoroz_contact_session_jwt_expires_at_${chatBoxId}`]: String(
      new Date(expiresAt ?? 0).getTime(),
    ),
    localeButtonOffset: '32',
  })
  return `${helpDeskUrl}/chat/${chatBoxId}?${query}`
}
