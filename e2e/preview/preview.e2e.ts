/*
 * Drives the preview page by its commands, as a host would, and checks what a reader gets to see
 * and what the page reports back. A fixture opens a fresh preview for each test; a test configures
 * it where needed, sets up a text, and then measures styles, boxes, pixels or sent messages. Calls
 * go from the test to the page, while sent and last read what came the other way. Since drawing,
 * frames and height reports may lag behind a call, many checks wait or poll, and waits for an
 * event begin before the step that triggers it.
 */
import type { PreviewFrameCommands } from '@shared/frames/preview'
import { expect, test as base } from '../frames/fixture'
import type { FramePage } from '../frames/framePage'
import { layoutCounter } from '../harness/layouts'

type Preview = FramePage<PreviewFrameCommands & { testText(name: string): Promise<void> }>

const test = base.extend<{ preview: Preview }>({
  preview: async ({ openFrame }, use) => use(await openFrame('preview/index.html')),
})

// Month names and clock times appear in expected texts, so the machine's own settings must not
// matter.
test.use({ locale: 'en-US', timezoneId: 'UTC' })

test('shows an entry in the look of its host and reports its height', async ({ preview, page }) => {
  await preview.call('configureViewerLook', '#336699', 'dark', true, 16)
  await preview.call('configureViewerText', 'serif', 12, 'xl', 1.5, true)
  await preview.call('injectCssRules', 'p { letter-spacing: 2px }')
  await preview.call('setupTextForExport', '<p>Dear <a href="#a">diary</a></p>'.repeat(50), 'html')

  expect(await preview.sent('textHandled')).toEqual([{ isHandled: true }])
  const line = page.locator('p').first()
  await expect(line).toHaveCSS('font-size', '13.92px')
  await expect(line).toHaveCSS('color', 'rgb(255, 197, 179)')
  await expect(line).toHaveCSS('letter-spacing', '2px')
  await expect(line.locator('a')).toHaveCSS('color', 'rgb(51, 102, 153)')
  const height = await preview.call('getContentHeight')
  expect(height).toBeGreaterThan(1000)
  // The report of the height can come after the call, so it is polled for and compared with the
  // height asked for directly.
  await expect.poll(() => preview.last('contentHeight')).toEqual({ height })

  // Also where no link does.
  await page.keyboard.press('Tab')
  await expect(page.locator('.viewOnly')).toBeFocused()
})

test('colours that were chosen for white paper can be read at night', async ({ preview, page }) => {
  await preview.call('configureViewerLook', '#336699', 'dark', false, 16)
  const looks = [
    'color: #333',
    'color: black; background: white',
    'background-color: #fff',
    'background-color: yellow',
    'color: navy',
    'color: rgb(200, 0, 0); background-color: #eee',
  ]
  const lines = looks.map(
    (look) => `<p style="${look}">${look}</p><p><span style="${look}">a</span></p>`,
  )
  await preview.call('setupText', `${lines.join('')}<font color="#222222">font</font>`, 'html')
  await expect(page.getByText('font')).toBeVisible()
  /** By the rules for accessible texts, 4.5 is enough. */
  const contrasts = await page.evaluate(() => {
    const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
    // Painting one pixel turns whatever notation the browser gives for a colour into numbers. The
    // dark ground is painted first, so that a transparent or translucent background counts as what
    // it looks like on it.
    const luminance = (color: string) => {
      canvas.fillStyle = '#121212'
      canvas.fillRect(0, 0, 1, 1)
      canvas.fillStyle = color
      canvas.fillRect(0, 0, 1, 1)
      // Undoes the sRGB curve: parts below 10 of 255 lie on its straight piece, where 3295 is
      // about 255 times 12.92. The fourth value, the opacity, is not taken.
      const [red = 0, green = 0, blue = 0] = [...canvas.getImageData(0, 0, 1, 1).data].map(
        (part) => (part < 10 ? part / 3295 : ((part / 255 + 0.055) / 1.055) ** 2.4),
      )
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue
    }
    return [...document.querySelectorAll('[style*="--own"]')].map((element) => {
      const { color, backgroundColor } = getComputedStyle(element)
      // Sorting makes the ratio the same whichever of text and background is lighter: black with
      // white gives 1.05 / 0.05, which is 21.
      const [dark = 0, light = 0] = [color, backgroundColor]
        .map(luminance)
        .toSorted((a, b) => a - b)
      return (light + 0.05) / (dark + 0.05)
    })
  })
  // Six looks, each on a paragraph and on a span, and the font element make 13. The count guards
  // against a selector that finds nothing.
  expect(contrasts).toHaveLength(13)
  expect(Math.min(...contrasts)).toBeGreaterThan(4.5)
})

test('white words are seen on white paper, and other colours stay', async ({ preview, page }) => {
  const looks = [
    ...['color: #fff', 'color: #f0f6fc', 'color: #fff; background-color: rgba(0, 0, 0, 0)'],
    ...['color: yellow', 'color: transparent', 'color: #fff; background: #000'],
  ]
  const lines = looks.map((look) => `<p><span style="${look}">${look}</span></p>`)
  // Here the white comes from the paragraph and the black ground from the word, so judging the
  // paragraph alone would turn the word black on black.
  const inner = ['background: #000; color: unset', 'background: #000'].map(
    (look) => `<p style="color: #fff"><span style="${look}">${look}</span></p>`,
  )
  const button = '<table><tr><td bgcolor="#0055ff"><a style="color: #fff">Confirm</a></table>'
  await preview.call(
    'setupText',
    `${[...lines, ...inner].join('')}<div style="background: #fff">${button}`,
    'html',
  )
  await expect(page.locator('.viewer span')).toHaveCount(8)
  await expect(page.locator('td')).toHaveCSS('background-color', 'rgb(0, 85, 255)')
  // On paper, too.
  await expect(page.locator('td')).toHaveCSS('print-color-adjust', 'exact')
  const colors = await page.evaluate(() => {
    const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
    return [...document.querySelectorAll('.viewer span')].map((word) => {
      // White goes under each colour, as paper would, so a translucent colour is read as it is
      // seen.
      for (const color of ['white', getComputedStyle(word).color]) {
        canvas.fillStyle = color
        canvas.fillRect(0, 0, 1, 1)
      }
      return [...canvas.getImageData(0, 0, 1, 1).data.slice(0, 3)].join()
    })
  })
  const [black, grey, white] = ['0,0,0', '102,102,102', '255,255,255']
  // Three whites turn black, yellow stays, and the transparent word comes out grey instead of
  // vanishing. The last three stand on black and stay white.
  expect(colors).toEqual([black, black, black, '255,255,0', grey, white, white, white])
})

test('lines that a page gave too little height lie under each other', async ({ preview, page }) => {
  await preview.call('setupText', '<div style="height: 9px">a<br>b</div><p>c</p>', 'html')
  const [first, next] = await page.locator('.viewer > *').all()
  const { y, height } = (await first!.boundingBox())!
  // The first box must hold both of its lines, more than the 9 pixels it asks for, and the next
  // begins where it ends or lower.
  expect((await next!.boundingBox())!.y).toBeGreaterThanOrEqual(y + height)
  expect(height).toBeGreaterThan(20)
})

test('the lines of a wider page are seen whole', async ({ preview, page }) => {
  await page.setViewportSize({ width: 400, height: 600 })
  const looks = ['width: 760px', 'min-width: 600px', 'width: 100%; padding: 20px']
  const boxes = [...looks, 'white-space: nowrap'].map(
    (look) => `<div style="${look}">${'some words '.repeat(20)}</div>`,
  )
  // The indent of -18pt pulls the number to the left, out of the page if nothing makes room for
  // it.
  const item = '<p class="MsoListParagraph" style="text-indent: -18pt"><span>1.</span> item</p>'
  await preview.call('setupText', boxes.join('') + item, 'html')
  const number = await page.getByText('1.', { exact: true }).boundingBox()
  expect(number!.x).toBeGreaterThan(0)
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(400)
})

test('the oldest words of a long thread of mails have room for whole lines', async ({
  preview,
  page,
}) => {
  await page.setViewportSize({ width: 400, height: 600 })
  // The quotes are never closed, so each lies inside the one before and their 40 margins add up.
  const thread = '<blockquote style="margin-left: 1ex">'.repeat(40) + 'some words '.repeat(20)
  await preview.call('setupText', thread, 'html')
  expect((await page.locator('blockquote').last().boundingBox())!.width).toBeGreaterThan(100)
})

test('the number before an item is seen whole', async ({ preview, page }) => {
  const items = '<li>a</li>'.repeat(3)
  await preview.call('setupText', `<ol start="1986">${items}</ol><ol>${items}</ol>`, 'html')
  const [year, one] = await page.locator('li:first-child').all()
  // Browsers tell no place of a number. That of a year is about three digits wider.
  const room = async (item = one!) => (await item.boundingBox())!.x
  expect(await room(year)).toBeGreaterThan((await room()) + 10)
})

test('of a text that was selected as a whole, nothing is selected in the next one', async ({
  preview,
  page,
}) => {
  await preview.call('setupText', 'first', 'md')
  await page.keyboard.press('ControlOrMeta+a')
  const selected = () => page.evaluate(() => String(getSelection()).trim())
  expect(await selected()).toBe('first')
  await preview.call('setupText', 'second', 'md')
  expect(await selected()).toBe('')
})

test('a long document to export is read in the background and shown in part', async ({
  preview,
  page,
}) => {
  // The second page has 350,000 characters; with firstPageOnly not one of them may appear, as
  // toHaveText compares the whole text.
  const text = ['First', 'Second '.repeat(50_000)].join('<div class="pageBreak"></div>')
  await preview.call('setupTextForExport', text, 'html', { firstPageOnly: true })
  await expect(page.locator('.viewOnly')).toHaveText('First')
})

test('a long text is read in the background', async ({ preview, page }) => {
  const words = 'Some words '.repeat(20_000)
  for (const [text, type] of [
    [`<h1>Long</h1><p>${words}</p>`, 'html'],
    [`# Long\n\n${words}`, 'md'],
  ] as const) {
    // The wait begins before the call, as the worker may start while the call is still running.
    const reader = page.waitForEvent('worker')
    await preview.call('setupTextForExport', text, type)
    await reader
    await expect(page.locator('h1')).toHaveText('Long')
    expect((await page.locator('.viewOnly p').last().textContent())?.trim()).toBe(words.trim())
  }
})

test('a year of entries is drawn in parts, and can be used meanwhile', async ({
  preview,
  page,
}) => {
  const names = Array.from({ length: 400 }, (_, index) => `Entry ${index}`)
  const text = '<p>Some words and <b>a few more</b></p>'.repeat(50)
  const pages = names.map((name) => ({ head: `<h1>${name}</h1>`, text, type: 'html' }))
  // Notes at each animation frame how many headings there are. Drawing in one go would leave just
  // 0 and 400 in the set; more than three numbers show that the browser got to paint in between.
  await page.evaluate(() => {
    const counts = new Set<number>()
    const look = () => {
      counts.add(document.querySelectorAll('h1').length)
      requestAnimationFrame(look)
    }
    look()
    Reflect.set(window, 'counts', counts)
  })
  await preview.call('setupText', JSON.stringify(pages), 'pages')
  // allTextContents does not wait, so this also checks that the call ends after the last entry is
  // drawn.
  expect(await page.locator('h1').allTextContents()).toEqual(names)
  await expect(page.locator('.pageBreak')).toHaveCount(names.length - 1)
  const counts = await page.evaluate(() => (Reflect.get(window, 'counts') as Set<number>).size)
  expect(counts).toBeGreaterThan(3)
})

test('shows the blanks that were typed, and none that only lay out the markup', async ({
  preview,
  page,
}) => {
  const given = '<p>  a  b</p>\n  <p>c\n  d</p> <ul>\n <li>  e</li></ul>'
  await preview.call('setupText', given, 'html')
  // The line break inside the second paragraph becomes one blank, and those between the tags
  // disappear.
  expect(await page.locator('.viewOnly').innerText()).toBe('  a  b\n\nc d\n\n  e')
})

test('loads a converter or renderer only for a document that needs it', async ({
  preview,
  page,
}) => {
  const requests: string[] = []
  // The fixture has opened the page by now, so the list is about what a document asks for and not
  // about the page's own start.
  page.on('request', (request) => requests.push(request.url()))
  await preview.call('testText', 'entry.html')
  expect(requests.join()).not.toMatch(/markdown|tex|mermaid|markmap/i)

  await preview.call('testText', 'notes.md')
  await expect(page.locator('[data-type$="-tex"] .katex')).toHaveCount(2)
  await expect(page.locator('[data-type="citation"]')).toHaveText('(@almanac)')
  expect(requests.filter((url) => !url.startsWith(new URL(page.url()).origin))).toEqual([])
})

test('draws diagrams and mind maps in frames of their own', async ({ preview, page }) => {
  // A host gives the page no more height than its content has.
  await page.setViewportSize({ width: 700, height: 100 })
  const block = (kind: string, source: string) => `~~~text renderAs=${kind}\n${source}\n~~~`
  const blocks = [
    block('mermaid', 'flowchart LR\nCamp --> Bay'),
    block('markmap', '# Packing\n## Food'),
    block('mermaid', 'no diagram'),
    block('abc', 'K:C'),
  ]
  await preview.call('setupText', blocks.join('\n'), 'md')

  const frames = page.locator('iframe.embed')
  await expect(frames.nth(0).contentFrame().getByText('Camp')).toBeVisible()
  await expect(frames.nth(0)).toHaveAttribute('style', /^width: [\d.]+px !important; height/)
  await expect(frames.nth(1).contentFrame().getByText('Food')).toBeVisible()
  // The mind map has no size written on its frame, yet must be taller than 300 in a window of 100.
  await expect(frames.nth(1)).not.toHaveAttribute('style')
  expect((await frames.nth(1).boundingBox())?.height).toBeGreaterThan(300)
  await frames.nth(2).scrollIntoViewIfNeeded()
  const failure = frames.nth(2).contentFrame().getByRole('alert')
  await expect(frames.nth(2)).toHaveAttribute('style', /height/)
  // innerHeight is that of the frame here, so the message must end inside it.
  expect(
    await failure.evaluate((box) => box.getBoundingClientRect().bottom - innerHeight),
  ).toBeLessThanOrEqual(0)
  await expect(page.locator('pre')).toHaveText('K:C')
})

test('a mind map leaves out no words, however its text is laid out', async ({ preview, page }) => {
  for (const [source, topics] of [
    ['Trip\n- a <grin>\n- b', ['Trip', 'a <grin>', 'b']],
    ['# Trip\n- a\n\n## b\nc\n\n- d\n\n  e\n3. f', ['Trip', 'a', 'b', 'c', 'd', 'e', '3. f']],
    ['> a\n\n| b |\n| - |\n\n`c`', ['a', 'b', 'c']],
    ['# a <!-- markmap: fold -->\n- b\n\n# c', ['a', 'c']],
  ] as const) {
    await preview.call('setupText', `~~~text renderAs=markmap\n${source}\n~~~`, 'md')
    const drawn = page.locator('iframe.embed').contentFrame().locator('foreignObject')
    const words = async () =>
      (await drawn.allTextContents()).map((text) => text.trim()).filter(Boolean)
    // Both sides are sorted, so what counts is which words are drawn and not in what order. In the
    // last case the fold comment keeps b away.
    await expect.poll(async () => (await words()).toSorted(), source).toEqual(topics.toSorted())
  }
})

test('follows the links of diagrams like those of the text', async ({ preview, page }) => {
  const web = new URL('../index.html', page.url()).href
  const entry = 'rideva://view/a/1%20'
  const clicks = ['click A href "/captcha.html" _top', `click B href "${web}" _self`]
  const diagrams = {
    mermaid: ['flowchart LR', 'A[Own] --> B[Web]', ...clicks].join('\n'),
    markmap: `# [Web](${web})\n- <a href="/captcha.html" target="_top">Own</a>\n- [Entry](${entry})`,
  }
  for (const [kind, source] of Object.entries(diagrams)) {
    await preview.call('setupText', `~~~text renderAs=${kind}\n${source}\n~~~`, 'md')
    const diagram = page.locator('iframe.embed').contentFrame()
    // This link aims at the whole page with _top and must not lead away: the diagram is still
    // there at the end of the round.
    await diagram.getByText('Own').click()
    const opening = page.waitForEvent('popup')
    await diagram.getByText('Web').click()
    const opened = await opening
    await expect(opened).toHaveURL(web)
    await opened.close()
    await expect(diagram.getByText('Own')).toBeVisible()
  }
  // The mind map was drawn last and is still on the page; it is the one with this link.
  await page.locator('iframe.embed').contentFrame().getByText('Entry').click()
  await expect.poll(() => preview.sent('open')).toEqual([{ what: 'internalLink', val: entry }])
})

test('reports entry links, scrolls to headings and keeps tasks as they are', async ({
  preview,
  page,
}) => {
  const address = `rideva://view/a'b/1%20`
  // 200 lines push the heading out of sight, so its coming into view shows that the click
  // scrolled. The escaped tag must appear as text, in the link as well.
  const text = `[then](${address})\n- [ ] task\n${'line\n'.repeat(200)}# <b>End</b> \\<i>`
  await preview.call('setupTextForExport', text, 'md', { toc: true })

  await page.getByText('then').click()
  expect(await preview.sent('open')).toEqual([{ what: 'internalLink', val: address }])
  const box = page.getByRole('checkbox', { name: 'task' })
  await box.click()
  await expect(box).not.toBeChecked()
  await expect(box).toHaveAttribute('tabindex', '-1')
  await page.getByRole('link', { name: 'End <i>' }).click()
  await expect(page.locator('h1')).toBeInViewport()
})

test('the text set up last stays, and a failed one leaves it', async ({ preview, page }) => {
  await page.evaluate(() => {
    const commands = Reflect.get(window, 'commands') as PreviewFrameCommands
    // Both calls start without waiting for each other. The first needs the Markdown converter and
    // may end later, but must not replace the second.
    return Promise.all([commands.setupText('slow', 'md'), commands.setupText('last', 'html')])
  })
  await expect(page.locator('.viewOnly')).toHaveText('last')

  // From here on no further asset can load, so the formula makes the setup fail.
  await page.route('**/assets/*', (route) => route.abort())
  await expect(preview.call('setupText', '$ x $', 'md')).rejects.toThrow()
  await expect(page.locator('.viewOnly')).toHaveText('last')
  expect(await preview.sent('textHandled')).toHaveLength(2)
})

test('fades the cut edges of a wide table, but not on paper', async ({ preview, page }) => {
  await preview.call('setupText', `<table><tr>${'<td>a</td>'.repeat(12)}</tr></table>`, 'html')
  const wrapper = page.locator('.tableWrapper')
  for (const [left, mask] of [
    [0, /rightMask/],
    [50, /bothMask/],
    [9999, /leftMask/],
  ] as const) {
    // The browser stops at the end of the scroll range, so 9999 means the far right, where just
    // the left edge is cut.
    await wrapper.evaluate((element, left) => element.scrollTo({ left }), left)
    await expect(wrapper).toHaveClass(mask)
  }
  await expect(wrapper).not.toHaveCSS('mask-image', 'none')
  await page.emulateMedia({ media: 'print' })
  await expect(wrapper).toHaveCSS('mask-image', 'none')
})

test('many wide tables are not laid out one by one', async ({ preview, page }) => {
  const countLayouts = await layoutCounter(page)
  const before = await countLayouts()
  const row = `<tr>${'<td>a</td>'.repeat(12)}</tr>`
  await preview.call('setupText', `<table>${row}</table>`.repeat(300), 'html')
  await expect(page.locator('.rightMask')).toHaveCount(300)
  // Fewer than 100 layouts for 300 tables means less than one for each.
  expect((await countLayouts()) - before).toBeLessThan(100)
})

test('a formula that is wider than the paper goes on in the next line', async ({
  preview,
  page,
}) => {
  await page.emulateMedia({ media: 'print' })
  await preview.call('setupText', `$$\n${'a + '.repeat(200)} b\n$$`, 'md')
  const formula = page.locator('[data-type="block-tex"]')
  await expect(formula.locator('.katex')).toBeVisible()
  expect(await formula.evaluate((it) => it.scrollWidth - it.clientWidth)).toBeLessThanOrEqual(0)
})

test('no empty page is printed below a full one', async ({ preview, page }) => {
  await preview.call('setupText', '<p>Line</p>'.repeat(30), 'html')
  const { height } = (await page.locator('.viewOnly').boundingBox())!
  // The paper is just two or three pixels higher than the text, so a margin left below would open
  // a second page.
  const pdf = await page.pdf({ width: '700px', height: `${Math.ceil(height) + 2}px` })
  // The word boundary keeps the /Pages node of the PDF out of the count.
  expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1)
})

test('scales the paper layout to the frame', async ({ preview, page }) => {
  await page.setViewportSize({ width: 400, height: 600 })
  await preview.call('configurePrint', '', 210, 297)
  await preview.call('setupText', 'a', 'html')
  await expect(page).toHaveTitle('Document')
  // 210 millimetres at 96 pixels an inch are 793.7. That is the width of the layout; the box is
  // measured after scaling and fills the 400 of the window.
  await expect(page.locator('.viewOnly')).toHaveCSS('width', /^793\.\d+px/)
  expect((await page.locator('.viewOnly').boundingBox())?.width).toBeCloseTo(400, 0)
})

test('shows the cover, the date in its own zone and the tags', async ({ preview, page }) => {
  // The upper-case ending is still taken for a video, so the cover has a scrim to click.
  await preview.call('setMediaUrls', ['/cover.MP4', '/b.jpg'])
  // 15:05 UTC plus nine hours is 00:05 on the next day, a Tuesday. The browser itself runs in UTC,
  // so the zone must come from these arguments.
  await preview.call(
    'setStats',
    0,
    '2024-03-04T15:05Z',
    9 * 3600,
    'Asia/Tokyo',
    '24',
    '<i>Rain</i>',
  )
  await preview.call('setTags', ['travel'])

  await expect(page.locator('.stat')).toHaveText(
    /05March 5, 2024\s*Tuesday 00:05\s+·\s+Asia\/Tokyo\s*Rain/,
  )
  await expect(page.locator('.tag')).toHaveText('# travel')
  await expect(page.locator('.number')).toHaveText('2')
  await page.locator('.videoScrim').click()
  expect(await preview.sent('mediaClicked')).toEqual([{ clicked: true }])
})
