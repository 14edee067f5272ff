import { config } from '@window/services/config'
import { callService } from '@window/services/http'

/** The help desk's chat page, signed in as the current user by a fresh token in its address. */
export async function fetchChatAddress(): Promise<string> {
  const { chatBoxId, functionsBaseUrl, helpDeskUrl } = config
  const { status, data } = await callService<{ jwt?: string; expiresAt?: string | number }>(
    `${functionsBaseUrl}/zoroz/credentials`,
    { chatBoxId },
  )
  if (!data?.jwt) throw new Error(`No chat token was issued: ${status}`)

  const query = new URLSearchParams({
    [`zoroz_contact_session_jwt_${chatBoxId}`]: data.jwt,
    [`zoroz_contact_session_jwt_expires_at_${chatBoxId}`]: String(
      new Date(data.expiresAt ?? 0).getTime(),
    ),
    localeButtonOffset: '32',
  })
  return `${helpDeskUrl}/chat/${chatBoxId}?${query}`
}
