/*
 * Feeds scripts to the preview frame and checks what comes out: measured pages, a PDF, Fountain,
 * FDX and Word files, and the data that a copy gives. The paging tests set the paper before the
 * text. The export tests set up the text first and then ask for a format, whose result arrives as
 * a message named after it. One test carries the copied data over into the screenplay editor, so
 * that both frames have to agree on it.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { readMemberText, withZipMembers } from '@host/files/zipArchive'
import type { PreviewFrameCommands } from '@shared/frames/preview'
import type { ScreenplayFrameCommands } from '@shared/frames/screenplay'
import { expect, test } from '../frames/fixture'
import { pasteInto } from '../frames/framePage'
import { layoutCounter } from '../harness/layouts'

const SAMPLE = readFileSync('ziduruve3/samples/harbour.fountain', 'utf8')
/**
 * The first run of two empty lines parts the title page from the script; a third piece would be
 * dropped without notice.
 */
const [TITLE, BODY] = SAMPLE.split('\n\n\n')

const PRINT_FORMATS = [
  ...['screenplay', 'screenplay-film', 'screenplay-tv', 'stageplay-us', 'stageplay-uk'],
  ...['tv-three-camera-us-sitcom', 'tv-tape-live-us-studio', 'tv-taped-drama-bbc'],
  ...['tv-taped-sitcom-bbc', 'radio-drama-us', 'radio-drama-bbc-scene', 'radio-sitcom-bbc-cue'],
  ...['broadway-musical', 'dg-modern-musical'],
]

const PAPER = { width: 216, height: 279 }
const BOTTOM_MARGIN = 38.1

/** How far each page's text reaches down from its top, and right from its edge, in millimetres. */
function measurePages() {
  const millimetres = (pixels: number) => (pixels * 25.4) / 96
  const headers = [...document.querySelectorAll('.header')]
  return headers.map((header, index) => {
    const range = document.createRange()
    range.setStartAfter(header)
    // The last header has no next one, so its page runs to the end of the parent.
    range.setEndAfter(headers[index + 1]?.previousSibling ?? header.parentNode!.lastChild!)
    const { bottom, right } = range.getBoundingClientRect()
    const left = header.parentElement!.getBoundingClientRect().left
    const top = header.getBoundingClientRect().top
    return { bottom: millimetres(bottom - top), right: millimetres(right - left) }
  })
}

for (const format of PRINT_FORMATS) {
  test(`no page overflows in ${format}`, async ({ openFrame, page }) => {
    const frame = await openFrame<PreviewFrameCommands>('preview/index.html')
    const speech = `NORA OF THE MAINLAND\n${'And another thing, while I have you here.\n'.repeat(70)}`
    // The format goes in as one more line of the title page, and the script ends in one speech of
    // 70 lines under a single name.
    const script = `${TITLE}\nPrint format: ${format}\n\n\n${`${BODY}\n`.repeat(3)}${speech}`
    await frame.call('configurePrint', 'Ferry', PAPER.width, PAPER.height)
    await frame.call('setupText', script, 'fountain')
    // A font that arrived later would change widths and line breaks, and the measures below with
    // them.
    expect(await page.evaluate(() => document.fonts.status)).toBe('loaded')

    const pages = await page.evaluate(measurePages)
    const lowest = Math.max(...pages.map(({ bottom }) => bottom))
    expect(lowest).toBeLessThanOrEqual(PAPER.height - BOTTOM_MARGIN + 0.5)
    // 279 less 38.1 leaves 240.9: the fullest page may reach 241.4 and has to pass 220.9, so pages
    // that are broken far too early fail as well.
    expect(lowest).toBeGreaterThan(PAPER.height - BOTTOM_MARGIN - 20)
    expect(Math.max(...pages.map(({ right }) => right))).toBeLessThanOrEqual(PAPER.width + 0.5)

    // The print engine agrees: one sheet for each page and one for the title.
    const pdf = await page.pdf({ width: `${PAPER.width}mm`, height: `${PAPER.height}mm` })
    // Read as latin1, each byte is one character. The word border keeps Pages, the node that lists
    // the pages, out of the count.
    expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(pages.length + 1)
  })
}

test('the lines of a long script are measured together', async ({ openFrame, page }) => {
  const frame = await openFrame<PreviewFrameCommands>('preview/index.html')
  await frame.call('configurePrint', 'Ferry', PAPER.width, PAPER.height)
  const countLayouts = await layoutCounter(page)
  const lines = Array.from({ length: 2000 }, (_, number) => `NORA\nThat makes ${number}.`)
  // The counter is already running, so the count before is taken off. One layout for each of the
  // 2000 speeches would go far beyond 200.
  const before = await countLayouts()
  await frame.call('setupText', lines.join('\n\n'), 'fountain')
  expect((await countLayouts()) - before).toBeLessThan(200)
  // 2000 speeches on 134 pages are about 15 on each.
  await expect(page.locator('.header:is([data-start], [data-numbered])')).toHaveCount(134)
})

test('a script is exported in both formats, whichever it came in', async ({ openFrame, page }) => {
  const frame = await openFrame<PreviewFrameCommands>('preview/index.html')
  async function convert(text: string, from: 'fountain' | 'fdx', to: 'fountain' | 'fdx') {
    await frame.call('setupTextForExport', text, from)
    await frame.call('exportFile', to)
    return (await frame.last<{ val: string }>(to))!.val
  }

  const fountain = await convert(SAMPLE, 'fountain', 'fountain')
  expect(fountain).toContain('EXT. HARBOUR - NIGHT #1#\n')
  expect(fountain).toContain('ABEL ^\n(over her)\n')
  const fdx = await convert(SAMPLE, 'fountain', 'fdx')
  expect(fdx).toContain('<Paragraph Number="1" Type="Scene Heading">')
  // FDX that is read and written again has to be the same character by character, so a detail that
  // the reader loses shows here.
  expect(await convert(fdx, 'fdx', 'fdx')).toBe(fdx)
  expect(await convert(fdx, 'fdx', 'fountain')).toContain('Metadata 1: The **Last** Ferry\n')
  await expect(page.locator('[data-type=scene-heading-number]')).toHaveText(['1', '2'])
})

test('what is copied from the view of a script is pasted as a script', async ({
  openFrame,
  page,
}) => {
  const speeches = 'ANNA (V.O.)\nWhere is **he**?\n\nBOB ^\nHere.'
  const script = `Rain. [[why?]]\n\nINT. HALL #3#\n\nAnna waits.\n\n${speeches}\n\nCUT TO:\n\n>END<`
  const view = await openFrame<PreviewFrameCommands>('preview/index.html')
  await view.call('setupTextForExport', script, 'fountain')
  await page.keyboard.press('ControlOrMeta+a')
  const copied = await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    document.body.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }))
    return Object.fromEntries(
      clipboardData.types.map((type) => [type, clipboardData.getData(type)]),
    )
  })

  const address = 'screenplay/index.html?formatType=fountain'
  const editor = await openFrame<ScreenplayFrameCommands>(address)
  await editor.call('requestFocusAt', 'start')
  await pasteInto(page.locator('.fountain.editor'), copied)
  await editor.call('content', 'save', 'fountain')
  expect((await editor.last<{ data: string }>('content'))!.data.trim()).toBe(script)
})

test('a script becomes a Word file in the screenplay styles', async ({ openFrame }, testInfo) => {
  const frame = await openFrame<PreviewFrameCommands>('preview/index.html')
  await frame.call('setupTextForExport', SAMPLE, 'fountain')
  await frame.call('exportFile', 'docx')
  const file = testInfo.outputPath('script.docx')
  writeFileSync(file, (await frame.last<{ base64: string }>('docx'))!.base64, 'base64')

  const body = await withZipMembers(file, (members) =>
    readMemberText(members.find(({ name }) => name === 'word/document.xml')!),
  )
  for (const style of ['Title', 'SCENEHEADING', 'Dialogue', 'Characterindualdialogue']) {
    expect(body).toContain(`<w:pStyle w:val="${style}"/>`)
  }
  // A paragraph that ends in text is followed directly by the section properties, and the
  // lookahead allows no plain paragraph behind them.
  expect(body).toMatch(/<\/w:t><\/w:r><\/w:p><w:sectPr[ >](?!.*<w:p>)/)
})
