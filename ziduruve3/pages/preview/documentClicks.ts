import { followLink, type OpenInternalLink } from '../../ui/followLink'

/** One handler for the whole page, since a document may carry no script of its own. */
export function handleDocumentClick(event: MouseEvent, openInternal: OpenInternalLink): void {
  if (!(event.target instanceof Element)) return
  if (event.target.matches('input[aria-readonly]')) event.preventDefault()
  if (followLink(event, openInternal)) return

  const reference = event.target.closest('[data-type="reference"]')
  if (reference) footnoteOf(reference)?.scrollIntoView({ behavior: 'smooth', block: 'center' })
}

function footnoteOf(reference: Element): Element | null {
  const name = CSS.escape(reference.getAttribute('name') ?? '')
  return document.querySelector(`[data-type="footnote"][name="${name}" i]`)
}
