import type { Element, Parents } from 'hast'
import { attribute, isTag } from '../tree'

/** Red, green, blue and opacity, as the browser paints a colour. What is no colour is not seen. */
export type Paint = (color: string) => number[]

/** What text stands on: white paper, a dark page that stays behind, or a dark highlight that comes along. */
type Ground = 'paper' | 'dark' | 'highlight'

const TEXT_COLOR = /(?<=^|;)\s*color\s*:\s*([^;!]+)(?:!\s*important)?/gi
const BACKGROUND = /(?<=^|;)\s*background(?:-color)?\s*:\s*(#\w+|[a-z]+(?:\([^)]*\))?)[^;]*/gi
/** The style of the element with which Chromium encloses what it copies, the page's background included. */
const ENCLOSES_COPY = /float:\s*none/i
const COLOR_OF_PARENT = /^(inherit|unset|currentcolor)\b/i

const spread = ([red = 0, green = 0, blue = 0]: number[]) =>
  Math.max(red, green, blue) - Math.min(red, green, blue)
const brightness = ([red = 0, green = 0, blue = 0]: number[]) =>
  0.3 * red + 0.59 * green + 0.11 * blue

/** Whether text has this colour only because all text of its page does: it is grey, or as good as black or white. */
function isInk(channels: number[]): boolean {
  const [red, green, blue] = channels as [number, number, number]
  return (
    spread(channels) < 40 || Math.max(red, green, blue) < 80 || Math.min(red, green, blue) > 200
  )
}

/** Whether text has this background only because its page, or a label on it, has. */
const isPaper = ([red = 0, green = 0, blue = 0]: number[]) =>
  spread([red, green, blue]) < 20 || Math.max(red, green, blue) < 80

/**
 * A browser copies the look of the whole page with each piece of text. A text colour is kept where it was
 * chosen for the background that it will have here.
 */
export function keepChosenColors(parent: Parents, paint: Paint, around: Ground = 'paper'): void {
  for (const node of parent.children) {
    if (node.type !== 'element') continue
    const ground = groundOf(node, paint, around)
    const isChosen = (color: string) =>
      ground === 'highlight' || (ground === 'paper' && !isInk(paint(color)))
    const style = attribute(node, 'style')
    if (style) {
      node.properties.style = style
        .replace(TEXT_COLOR, (_, color) => {
          if (COLOR_OF_PARENT.test(color)) return ''
          return `color: ${isChosen(color) ? color : 'initial'}`
        })
        .replace(BACKGROUND, (_, color) =>
          ENCLOSES_COPY.test(style) || isPaper(paint(color)) ? '' : `background-color: ${color}`,
        )
    }
    if (node.properties.color && !isChosen(attribute(node, 'color'))) {
      node.properties.color = undefined
    }
    keepChosenColors(node, paint, ground)
  }
}

function groundOf(node: Element, paint: Paint, around: Ground): Ground {
  const style = attribute(node, 'style')
  const background = [...style.matchAll(BACKGROUND)].at(-1)?.[1] ?? attribute(node, 'bgColor')
  const channels = paint(background)
  if (channels[3]! > 127) {
    if (brightness(channels) > 127) return 'paper'
    const isKept = isTag(node, 'span', 'mark') && !ENCLOSES_COPY.test(style) && !isPaper(channels)
    return isKept ? 'highlight' : 'dark'
  }
  // Whole paragraphs are copied without the page's background, but only a dark one has pale text.
  const text = paint([...style.matchAll(TEXT_COLOR)].at(-1)?.[1] ?? attribute(node, 'color'))
  const isPale = text[3]! > 127 && isInk(text) && brightness(text) > 160
  return isPale && around === 'paper' ? 'dark' : around
}
