import { allowedAttributeValue } from '@shared/html/sanitizer'
import { isInternalLink } from '../formats/html/vocabulary'

export type OpenInternalLink = (address: string) => void

/**
 * Follows a click on a link, if it was one: outside, or to another entry, which is left to the
 * host. No link may lead the frame, or the window around it, away from its page.
 */
export function followLink(event: MouseEvent, openInternal: OpenInternalLink = () => {}): boolean {
  const link = event.target instanceof Element && event.target.closest('a')
  if (!link) return false
  // Diagrams are SVG, whose links have the older name too.
  const address = link.getAttribute('href') ?? link.getAttribute('xlink:href') ?? ''
  const leadsOutside = !address.startsWith('#') && !isInternalLink(address)
  if (leadsOutside && allowedAttributeValue('href', address)) {
    link.setAttribute('target', '_blank')
    return true
  }
  event.preventDefault()
  if (isInternalLink(address)) openInternal(address)
  else if (address.startsWith('#')) {
    document.getElementById(address.slice(1))?.scrollIntoView({ behavior: 'smooth' })
  }
  return true
}
