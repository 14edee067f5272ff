import type { TiptapEditorHTMLElement } from '@tiptap/core'
import type { Page } from '@playwright/test'
import { SeededChoice } from '@ziduruve/formats/seededChoice'

/** What writers write. Each text could be taken for markup, and is none. */
const PHRASES = [
  'PS. Bring the kettle',
  'C. S. Lewis',
  '2 * 3 * 4 = 24',
  'Name: _ Age: _',
  'went home.It rained',
  'a ~~ b ~~ c',
  '5` by 6`',
  'I said -- no',
]

type Clipboard = Record<string, string>

/** As mail programs, office suites, web pages and code editors copy the lines. */
const SOURCES: ((lines: string[]) => string)[] = [
  (lines) => `<div dir="ltr">${lines.map((line) => `<div>${line}</div>`).join('')}</div>`,
  (lines) =>
    '<html xmlns:o="urn:schemas-microsoft-com:office:office"><body lang=EN-GB><!--StartFragment-->' +
    lines
      .map((line) => `<p class=MsoNormal><span lang=EN-GB>${line}<o:p></o:p></span></p>\n\n`)
      .join('') +
    '<!--EndFragment--></body></html>',
  (lines) =>
    `<meta charset='utf-8'><ul>${lines.map((it) => `<li><b>${it}</b></li>`).join('')}</ul>`,
  (lines) =>
    `<meta charset='utf-8'><div style="color: #d4d4d4;white-space: pre;">` +
    `${lines.map((line) => `<div><span style="color: #569cd6;">${line}</span></div>`).join('')}</div>`,
]

const FILLING = 24

/**
 * Writes with real keys, clicks, drags and pastes, and keeps the lines that the text must then have.
 * Every line ends in a word that no other text has, by which it is found on the page.
 */
export class RandomWriter extends SeededChoice {
  readonly start: string
  lines: string[]

  constructor(
    seed: number,
    private readonly page: Page,
  ) {
    super(seed)
    this.lines = Array.from({ length: FILLING + 7 }, () => `line ${this.word()}`)
    const [quoted, item, one, two, code, more, last, ...filling] = this.lines.toReversed()
    this.start =
      filling
        .map((line) => `<p>${line}</p>`)
        .toReversed()
        .join('') +
      `<p>${last}</p><pre><code>${more}\n${code}</code></pre>` +
      `<table><tr><td>${two}</td><td>${one}</td></tr></table>` +
      `<ul><li>${item}</li></ul><blockquote><p>${quoted}</p></blockquote>`
  }

  /** Does something, and tells what. */
  async step(): Promise<string> {
    const act = this.pick([
      this.typeOn,
      this.typeOn,
      this.replaceWord,
      this.replaceWords,
      this.pasteText,
      this.pasteText,
      this.pasteMarkup,
      this.moveCode,
    ])
    await act.call(this)
    return act.name
  }

  private phrase = () => `${this.pick(PHRASES)} ${this.word()}`

  /** An edge of a word on the page, which is scrolled to first, as a reader would. */
  private async placeOf(word: string, side: 'left' | 'right' = 'left') {
    // The page may still be following the last key.
    await this.page.mouse.wheel(0, 1)
    return this.page.locator('.text2').evaluate(
      (surface, { word, side }) => {
        const texts = document.createTreeWalker(surface, NodeFilter.SHOW_TEXT)
        while (texts.nextNode()) {
          const node = texts.currentNode as Text
          const index = node.data.indexOf(word)
          if (index < 0) continue
          const range = document.createRange()
          range.setStart(node, index)
          range.setEnd(node, index + word.length)
          const isSeen = () => {
            const { top, bottom } = range.getBoundingClientRect()
            return top > 0 && bottom < innerHeight
          }
          const scroller = surface.closest('.scroller')!
          scroller.scrollTo({ top: scroller.scrollTop, behavior: 'instant' })
          if (!isSeen()) node.parentElement?.scrollIntoView({ block: 'end' })
          const { left, right, top, bottom } = range.getBoundingClientRect()
          return { x: side === 'left' ? left : right, y: (top + bottom) / 2 }
        }
        throw new Error(`"${word}" is not on the page`)
      },
      { word, side },
    )
  }

  /** Both words are seen: the page was scrolled to the lower one first. */
  private async drag(from: string, side: 'left' | 'right', to: string): Promise<void> {
    await this.placeOf(to)
    const [start, end] = [await this.placeOf(from, side), await this.placeOf(to, 'right')]
    await this.page.mouse.move(start.x, start.y)
    await this.page.mouse.down()
    await this.page.mouse.move(end.x, end.y, { steps: 4 })
    await this.page.mouse.up()
  }

  private lastWord = (line: string) => line.split(' ').at(-1) ?? ''

  /** A click, and then a double click: what the first one moves, the second one misses. */
  private async select(word: string): Promise<void> {
    const { x, y } = await this.placeOf(word, 'left')
    await this.page.mouse.click(x, y)
    await this.page.waitForTimeout(300)
    // Nearer to the first click, it would be the third of three.
    await this.page.mouse.dblclick(x + 16, y)
  }

  private async goToEnd(index: number): Promise<void> {
    await this.select(this.lastWord(this.lines[index]!))
    await this.page.keyboard.press('ArrowRight')
  }

  private anyLine(): number {
    const index = this.below(this.lines.length)
    return this.lines[index] ? index : this.anyLine()
  }

  private async typeOn(): Promise<void> {
    const index = this.anyLine()
    await this.goToEnd(index)
    const phrase = this.phrase()
    await this.page.keyboard.type(` ${phrase}`)
    this.lines[index] += ` ${phrase}`
    if (this.below(2) === 0) return
    const next = this.phrase()
    await this.page.keyboard.press('Enter')
    await this.page.keyboard.type(next)
    this.lines.splice(index + 1, 0, next)
  }

  private async replaceWord(): Promise<void> {
    const index = this.anyLine()
    const [old, phrase] = [this.lastWord(this.lines[index]!), this.phrase()]
    await this.select(old)
    await this.page.keyboard.type(phrase)
    this.lines[index] = this.lines[index]!.replace(old, phrase)
  }

  /** Drags over the last two words of a line. */
  private async replaceWords(): Promise<void> {
    const index = this.anyLine()
    const [from, to] = (this.lines[index]!.match(/w\d+z/g) ?? []).slice(-2)
    if (!from || !to) return
    await this.drag(from, 'left', to)
    const phrase = this.phrase()
    await this.page.keyboard.type(phrase)
    const line = this.lines[index]!
    this.lines[index] = line.slice(0, line.indexOf(from)) + phrase
  }

  private async copy(clipboard: Clipboard): Promise<void> {
    await this.page.evaluate((data) => {
      const fill = (event: ClipboardEvent) => {
        for (const type in data) event.clipboardData?.setData(type, data[type]!)
        event.preventDefault()
        event.stopImmediatePropagation()
      }
      window.addEventListener('copy', fill, { once: true, capture: true })
    }, clipboard)
    await this.page.keyboard.press('ControlOrMeta+c')
  }

  private async paste(clipboard: Clipboard | null, lines: string[]): Promise<void> {
    const index = this.anyLine()
    await this.goToEnd(index)
    if (clipboard) await this.copy(clipboard)
    await this.page.keyboard.press('ControlOrMeta+v')
    const [first = '', ...further] = lines
    this.lines[index] += first
    this.lines.splice(index + 1, 0, ...further)
  }

  private async pasteText(): Promise<void> {
    const [first, second, third] = [this.phrase(), this.phrase(), this.phrase()]
    const lines = this.pick([[first], [`1. ${first}`, `2. ${second}`], [first, second, '', third]])
    await this.paste({ 'text/plain': lines.join('\n') }, lines)
  }

  private async pasteMarkup(): Promise<void> {
    const lines = [this.phrase(), this.phrase()]
    const html = this.pick(SOURCES)(lines)
    await this.paste({ 'text/html': html, 'text/plain': lines.join('\n') }, lines)
  }

  /** Cuts the last line out of the code, with the line feed before it, and pastes it elsewhere. */
  private async moveCode(): Promise<void> {
    const code = await this.page.locator('pre code').first().innerText()
    const [above, moved] = code.trimEnd().split('\n').slice(-2).map(this.lastWord)
    if (!above || !moved) return
    await this.drag(above, 'right', moved)
    await this.page.keyboard.press('ControlOrMeta+x')
    const [line = ''] = this.lines.splice(
      this.lines.findIndex((it) => it.endsWith(moved)),
      1,
    )
    await this.paste(null, ['', line])
  }
}

/** The lines on the page, empty ones at its end aside. */
export function linesOnPage(page: Page): Promise<string[]> {
  return page.locator('.text2').evaluate((surface) => {
    const { editor } = surface as TiptapEditorHTMLElement
    const lines: string[] = []
    editor!.state.doc.descendants((node) => {
      if (!node.isTextblock) return
      lines.push(...node.textBetween(0, node.content.size, '\n', () => '\n').split('\n'))
    })
    return lines.join('\n').replaceAll('\u{a0}', ' ').trimEnd().split('\n')
  })
}
