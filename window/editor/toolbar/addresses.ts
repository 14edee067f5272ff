const WEB = /^https?:\/\/[^\s/]/i
const OTHER_LINKS = /^(?:mailto:|tel:|rideva:\/\/view\/)\S+$/i
const BARE_HOST = /^[^\s/:@.?#]+(?:\.[^\s/:@.?#]+)+(?::\d+)?(?:[/?#]\S*)?$/

/** A web address as it is stored; "example.org" is understood. Null for anything else. */
export function imageAddress(typed: string): string | null {
  const text = typed.trim()
  const address = BARE_HOST.test(text) ? `https://${text}` : text
  return WEB.test(address) && URL.canParse(address) ? address : null
}

/** A link may also lead to an e-mail address, a telephone number or another entry. */
export function linkAddress(typed: string): string | null {
  return OTHER_LINKS.test(typed.trim()) ? typed.trim() : imageAddress(typed)
}
