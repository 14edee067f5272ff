/*
 * Turns the inlines of one paragraph into docx runs. The texts are first joined to find the
 * stretches of one direction, then cut again so that no run mixes directions. Each piece becomes a
 * text run, inside a hyperlink if it has a link, while pictures and breaks keep their place
 * between the pieces. Pictures come from the loader that the caller passes in.
 */
import {
  ExternalHyperlink,
  ImageRun,
  PageBreak,
  ShadingType,
  Tab,
  TextRun,
  type IRunOptions,
  type ParagraphChild,
} from 'docx'
import type { ImageInline, Inline, TextInline, TextProperties } from '../model'
import { stretchesOf } from '../../formats/textDirection'
import { placedSize, type Size } from './pictureSize'

/** In a format that Word shows. The sides are -1 when they are unknown. */
export interface Picture extends Size {
  type: 'png' | 'jpg' | 'gif' | 'bmp'
  data: Uint8Array | string
}

export type PictureLoader = (src: string) => Promise<Picture>

/** One such character makes Word refuse the whole file. */
const NOT_IN_XML = /[^\t\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu

/** Colours as good as white, such as those of the words of a dark page. */
const UNSEEN_ON_PAPER = /^#([d-f].){3}$/

function runLook(properties: TextProperties): IRunOptions {
  const { bold, italic, strike, underline, position, code } = properties
  const { backgroundColor: fill } = properties
  // Near-white text such as #e0e0e0 falls back to the default colour, but keeps its own on a fill,
  // where it can be read.
  const color = fill || !UNSEEN_ON_PAPER.test(properties.color ?? '') ? properties.color : undefined
  // Code turns bold, italics and strike off explicitly and leaves out any underline.
  const emphasis: IRunOptions = code
    ? { style: 'HTMLCode', bold: false, italics: false, strike: false }
    : { bold, italics: italic, strike, underline: underline ? { type: 'single' } : undefined }
  const shading = fill ? { type: ShadingType.SOLID, color: fill, fill } : undefined
  const height = {
    superScript: position === 'superscript' || undefined,
    subScript: position === 'subscript' || undefined,
  }
  return { ...emphasis, ...height, color, shading }
}

interface DirectedText extends TextInline {
  rightToLeft: boolean
}

/**
 * Word gives the blanks and signs in a run the run's direction: two English words in one from right
 * to left would change places.
 */
function* inOneDirectionEach(inlines: Inline[], rightToLeft: boolean) {
  // A picture or break counts as one character, so offsets in the joined text still match the
  // inlines.
  const texts = inlines.map((inline) => (inline.kind === 'text' ? inline.text : '\n'))
  const stretches = stretchesOf(texts.join(''), rightToLeft)
  let start = 0
  let current = 0
  for (const [index, inline] of inlines.entries()) {
    const end = start + texts[index]!.length
    if (inline.kind !== 'text') yield inline
    else {
      for (let at = start; at < end;) {
        // Both the inlines and the stretches run forward, so current never has to go back. It
        // stays put when a stretch reaches into the next inline.
        while (stretches[current]!.end <= at) current++
        const stretch = stretches[current]!
        // The slice ends at the stretch or at the inline, whichever comes first. With "abc" at 0
        // and a stretch ending at 2, this gives "ab", then "c" from the next stretch. An empty
        // text yields nothing.
        const text = inline.text.slice(at - start, stretch.end - start)
        yield { ...inline, text, rightToLeft: stretch.rightToLeft } satisfies DirectedText
        at += text.length
      }
    }
    start = end
  }
}

function textRun({ text, properties, rightToLeft }: DirectedText): ParagraphChild {
  // The group in the pattern keeps the tabs: "a\tb" gives "a", a tab and "b". The filter drops the
  // empty parts around a tab at either end.
  const parts = text.replace(NOT_IN_XML, '').split(/(\t)/).filter(Boolean)
  const children = parts.map((part) => (part === '\t' ? new Tab() : part))
  const direction = { rightToLeft: rightToLeft || undefined }
  const run = new TextRun({ ...runLook(properties), ...direction, children })
  const link = properties.link?.replace(NOT_IN_XML, '')
  // A link that is missing or empty after the cleaning leaves a plain run.
  return link ? new ExternalHyperlink({ link, children: [run] }) : run
}

function pictureRun({ w, h }: ImageInline, picture: Picture): ImageRun {
  // With w 200 and h 0, a picture of 400 by 300 is placed at 200 by 150.
  const transformation = placedSize({ width: w, height: h }, picture)
  return new ImageRun({ type: picture.type, data: picture.data, transformation })
}

/** Loads one picture at a time. */
export async function buildWordRuns(
  inlines: Inline[],
  rightToLeft: boolean,
  loadPicture: PictureLoader,
) {
  const runs: ParagraphChild[] = []
  for (const inline of inOneDirectionEach(inlines, rightToLeft)) {
    if (inline.kind === 'text') runs.push(textRun(inline))
    else if (inline.kind === 'image') runs.push(pictureRun(inline, await loadPicture(inline.src)))
    else runs.push(inline.type === 'page' ? new PageBreak() : new TextRun({ break: 1 }))
  }
  return runs
}
