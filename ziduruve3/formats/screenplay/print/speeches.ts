import type { Element } from 'hast'
import { h } from 'hastscript'
import { CENTRED } from '../html/editVisitor'
import { CharacterNode } from '../syntaxTree'
import { ONLY_IN_PRINT, type PageFlow } from './pageFlow'
import type { PrintRules } from './printFormats'
import type { PrintVisitor } from './printVisitor'
import type { Ruler } from './ruler'

function speechBlock(cue: Element | null, lines: Element[]): Element {
  return h('div', { dataType: 'character-dialogue-block' }, [
    cue,
    h('div', { dataType: 'dialogue-block' }, lines),
  ])
}

/** As other programs write it, often with a typographic apostrophe. */
const CONTINUED = /\(cont(?:inued|(?:['’]?d)?\.?)\)/i

/** Lays out speeches. A speaker is held back until it is known whether a dual partner follows. */
export class SpeechLayout {
  private waiting?: CharacterNode
  private lastSpeaker?: string

  constructor(
    private readonly flow: PageFlow,
    private readonly rules: PrintRules,
    private readonly visitor: PrintVisitor,
    private readonly ruler: Ruler,
  ) {}

  add(speaker: CharacterNode): void {
    if (this.waiting && speaker.isDual && !this.rules.characterDialogueBlockIsFlex) {
      this.printPair([this.waiting, speaker])
      this.waiting = undefined
    } else {
      this.flush()
      this.waiting = speaker
    }
  }

  flush(): void {
    if (this.waiting) this.printCharacter(this.waiting)
    this.waiting = undefined
  }

  /** Whoever speaks next does not count as continuing. */
  forgetLastSpeaker(): void {
    this.lastSpeaker = undefined
  }

  /** The speaker with the format's continuation string: respelt if typed, added if wanted. */
  private setContd({ name, extension }: CharacterNode, continues: boolean): CharacterNode {
    const { contdString } = this.rules
    if (CONTINUED.test(extension))
      return new CharacterNode(name, extension.replace(CONTINUED, contdString))
    return new CharacterNode(name, continues ? `${extension} ${contdString}`.trim() : extension)
  }

  /** The cue with one line, measured together because some formats set them side by side. */
  private openSpeech(speaker: CharacterNode, index: number) {
    const isRepeated = index > 0
    const line = speaker.children[index]
    const cue = this.visitor.visitCharacter(
      this.setContd(speaker, isRepeated || speaker.name === this.lastSpeaker),
      { isSung: line?.isLyrics ?? false, isRepeated },
    )
    const lines = line ? [this.visitor.visitDialogue(line)] : []
    return { cue, lines, height: this.ruler.calculateHeight(speechBlock(cue, lines)) }
  }

  private printCharacter(speaker: CharacterNode): void {
    const { flow } = this
    // One line is always kept free for the continuation line.
    const reserve = flow.lineHeight
    let part = this.openSpeech(speaker, 0)
    flow.makeRoom(1, part.height + reserve)
    for (const [index, dialogue] of speaker.children.entries()) {
      if (index === 0) continue
      const line = this.visitor.visitDialogue(dialogue)
      // A line takes its spacing from the block around it.
      const height = this.ruler.calculateHeight(speechBlock(null, [line]))
      if (flow.fits(part.height + height + reserve)) {
        part.lines.push(line)
        part.height += height
      } else {
        flow.append(speechBlock(part.cue, part.lines), part.height)
        flow.append(this.continuationLine(speaker), reserve)
        flow.breakPage()
        part = this.openSpeech(speaker, index)
      }
    }
    flow.append(speechBlock(part.cue, part.lines), part.height)
    this.lastSpeaker = speaker.name
  }

  private continuationLine({ name }: CharacterNode): Element {
    const properties = { dataType: 'more', style: CENTRED, dataIgnoreRender: ONLY_IN_PRINT }
    return h('p', properties, this.rules.getMoreString(name))
  }

  private printPair(speakers: CharacterNode[]): void {
    const row = (contentOf: (speaker: CharacterNode) => Element[]) => {
      const cells = speakers.map((speaker) => h('td', contentOf(speaker)))
      return h('tr', cells)
    }
    const table = h('table.dual', [
      row((speaker) => [this.visitor.visitCharacter(this.setContd(speaker, false))]),
      row((speaker) => speaker.children.map((line) => this.visitor.visitDialogue(line))),
    ])
    const height = this.ruler.calculateHeight(table)
    this.flow.makeRoom(1, height)
    this.flow.append(table, height)
    this.forgetLastSpeaker()
  }
}
