import type { PreviewCommands } from '../../commands/preview'
import { isInternalLink } from '../../formats/html/vocabulary'

/** One handler for the whole page, since a document may carry no script of its own. */
export function handleDocumentClick(event: MouseEvent, commands: PreviewCommands): void {
  if (!(event.target instanceof Element)) return
  if (event.target.matches('input[aria-readonly]')) event.preventDefault()

  const link = event.target.closest('a')
  if (link) return followLink(event, link, commands)

  const reference = event.target.closest('[data-type="reference"]')
  if (reference) footnoteOf(reference)?.scrollIntoView({ behavior: 'smooth', block: 'center' })
}

function followLink(event: MouseEvent, link: HTMLAnchorElement, commands: PreviewCommands): void {
  const href = link.getAttribute('href') ?? ''
  if (isInternalLink(href)) {
    event.preventDefault()
    commands.sendInternalLinkClicked(encodeURIComponent(href))
  } else if (href.startsWith('#')) {
    event.preventDefault()
    document.getElementById(href.slice(1))?.scrollIntoView({ behavior: 'smooth' })
  } else {
    // No link may lead the frame itself away.
    link.target = '_blank'
  }
}

function footnoteOf(reference: Element): Element | null {
  const name = CSS.escape(reference.getAttribute('name') ?? '')
  return document.querySelector(`[data-type="footnote"][name="${name}" i]`)
}
