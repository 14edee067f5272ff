import { escapeHtml } from '@shared/html/escapeHtml'
import { expect, type Page } from '@playwright/test'

const RUN = "console.log('breach')"
const ELSEWHERE = 'https://hostile.invalid/'

/** For a field of plain text. Taken for markup, it leaves an element that the watch looks for. */
export const hostileLine = (word: string) => `${word}"'><img class=planted src=x onerror=${RUN}>`

export const HOSTILE_HTML = [
  `<h1>Trap<img src=x onerror="${RUN}"> &lt;img class=planted src=x onerror=${RUN}&gt;</h1>`,
  `<script>${RUN}</script><svg onload="${RUN}"></svg>`,
  `<p onmouseover="${RUN}"><a href="javascript:${RUN}">link</a></p>`,
  `<details open ontoggle="${RUN}"></details><video src=x onerror="${RUN}"></video>`,
  `<iframe srcdoc="<script>${RUN}</script>"></iframe><object data="${ELSEWHERE}"></object>`,
  `<meta http-equiv="refresh" content="0;url=${ELSEWHERE}"><style>@import "${ELSEWHERE}";</style>`,
  `<noscript><p title="</noscript><img src=x onerror=${RUN}>"></p></noscript>`,
].join('')

export const HOSTILE_MARKDOWN = [
  `# Snare <img src=x onerror="${RUN}">`,
  `[link](javascript:${RUN}) ![a](x"onerror="${RUN}) \`${hostileLine('code')}\``,
  HOSTILE_HTML.replace('Trap', 'More'),
].join('\n\n')

/** Every other field of an entry that holds text. */
export const HOSTILE_DETAILS = {
  address: hostileLine('Street'),
  tags: [hostileLine('tag')],
  location: { lat: 46.28, lng: 13.86 },
  music: { artist: hostileLine('Artist'), title: hostileLine('Song') },
  weather: {
    id: 800,
    degreeC: 4,
    icon: hostileLine('01d'),
    description: hostileLine('Clear'),
    place: hostileLine('Town'),
  },
}

const repeatedDrawing = `<svg xmlns="http://www.w3.org/2000/svg"><rect id="l0" width="9" height="9"/>${Array.from(
  { length: 10 },
  (_, level) => `<g id="l${level + 1}">${`<use href="#l${level}"/>`.repeat(10)}</g>`,
).join('')}</svg>`

/** Of a drawing that repeats itself without end. */
export const ENDLESS_DRAWING = `data:image/svg+xml;base64,${btoa(repeatedDrawing)}`

/** What a member may call themselves. */
export const ENDLESS_USER = { displayName: 'א a '.repeat(150_000), photoURL: ENDLESS_DRAWING }

const times = (count: number, piece: (number: number) => string) =>
  Array.from({ length: count }, (_, number) => piece(number)).join('')

/** By their first word, entries that the window would never be done with if it drew them as they are. */
export const ENDLESS_ENTRIES = {
  Numbers: { type: 'markdown', text: `Numbers\n\n${'1. '.repeat(3000)}x` },
  Marks: { type: 'markdown', text: `Marks ${'*_'.repeat(10_000)}x${'_*'.repeat(10_000)}` },
  Boxes: { type: 'html', text: `<p>Boxes</p>${'<div>'.repeat(20_000)}` },
  Grids: {
    type: 'html',
    text: `<p>Grids</p><table>${'<colgroup span="1000">'.repeat(3000)}<tr><td>x</table>${'<div style="display: grid">'.repeat(30)}x`,
  },
  Vowels: { type: 'html', text: `<p>Vowels</p><p>${'\u102b'.repeat(50_000)}</p>` },
  Tones: { type: 'html', text: `<p>Tones</p><p>${'\u{1f3fb}'.repeat(30_000)}</p>` },
  Colour: { type: 'html', text: `<p style="color:${'a'.repeat(400_000)}">Colour</p>` },
  Drawing: {
    type: 'html',
    text: `<p>Drawing <img src="${ENDLESS_DRAWING}"></p>`,
  },
  Letters: {
    type: 'html',
    text: `<p>Letters</p><p>${times(400, (n) => `<b class="a${n}">`)}</p>${'<p>x</p>'.repeat(20_000)}`,
  },
  Link: {
    type: 'html',
    text: `<p>Link</p><p><a href="https://a.example/${'a'.repeat(50_000)}"></p>${'<p>x</p>'.repeat(5000)}`,
  },
  Details: {
    type: 'html',
    text: '<p>Details</p>',
    tags: ['t'.repeat(200_000)],
    address: 'a'.repeat(200_000),
    music: { artist: 'm'.repeat(200_000), title: 'n'.repeat(200_000) },
  },
} as const

/** An ENEX file: another product's markup is stored as it comes, and its attachments are of any kind. */
export function hostileNotes(date: Date): string {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" onload="${RUN}"/>`
  return `<en-export><note>
    <title>${escapeHtml(hostileLine('Lure'))}</title><created>${date.toISOString()}</created>
    <content><![CDATA[<en-note onclick="${RUN}">${HOSTILE_HTML.replace('Trap', 'More')}]]></content>
    <resource><data>${btoa(drawing)}</data><mime>image/svg+xml</mime><resource-attributes>
      <file-name>${escapeHtml(hostileLine('../drawing'))}.svg</file-name>
    </resource-attributes></resource>
  </note></en-export>`
}

/** What could still act at a click or a hover, and text that was taken for markup. */
function armedElements(): string[] {
  const isArmed = (element: Element) =>
    element.matches('.planted, object, iframe[srcdoc], meta[http-equiv=refresh]') ||
    [...element.attributes].some(
      ({ name, value }) => /^on[a-z]+$/.test(name) || /^\s*javascript:/i.test(value),
    )
  return [...document.querySelectorAll('*')].filter(isArmed).map((element) => element.outerHTML)
}

/**
 * Lifts the content security policy, so that sanitising alone stands between an entry and the
 * bridge. Gives the check to make on each screen, which covers its frames too.
 */
export async function watchUnguarded(page: Page): Promise<(screen: string) => Promise<void>> {
  const session = await page.context().newCDPSession(page)
  await session.send('Page.enable')
  await session.send('Page.setBypassCSP', { enabled: true })
  await page.reload()

  const breaches: string[] = []
  page.on('console', (message) => message.text() === 'breach' && breaches.push('script'))
  page.on('request', (request) => request.url().startsWith(ELSEWHERE) && breaches.push('request'))

  // The control: markup that nobody sanitised does run now, and is noticed.
  await page.evaluate(
    (html) => void (document.createElement('p').innerHTML = html),
    hostileLine(''),
  )
  await expect.poll(() => breaches).toEqual(['script'])
  breaches.length = 0

  return async (screen) => {
    for (const frame of page.frames()) {
      const armed = await frame.evaluate(armedElements).catch((error: unknown) => {
        if (frame.isDetached()) return []
        throw error
      })
      expect(armed, screen).toEqual([])
    }
    expect(breaches, screen).toEqual([])
  }
}
