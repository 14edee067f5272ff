import type { Element, ElementContent, Properties } from 'hast'
import { element } from '../../html/tree'

/** Where in the document the conversion stands. */
export interface Scope {
  /** The alignment in force. The commands change it for the rest of their level. */
  level: {
    align: string
    /** Until a block carries the alignment. */
    isPending?: boolean
  }
  /** The hash form of a colour name; undefined for one that only the document knows. */
  colorOf(name: string): string | undefined
  /** A language package makes `"u` an umlaut, so the quote must stay as it is. */
  hasShorthands: boolean
  /** Commands of the document's own after which there may be no line to end. */
  paragraphEnds: ReadonlySet<string>
  /** In list items and cells the editor has no alignment, so the commands stay commands. */
  keepsAlignmentCommands?: boolean
  inArgument?: boolean
  inCaption?: boolean
  /** Typewriter fonts join no hyphens or quotes. */
  isTypewriter?: boolean
  /** In an l, c or r column there is only one line. */
  singleLine?: boolean
}

/** What holds for the whole document. */
export type DocumentScope = Pick<Scope, 'colorOf' | 'hasShorthands' | 'paragraphEnds'>

export function alignmentStyle({ level }: Scope): string | undefined {
  return level.align ? `text-align: ${level.align}` : undefined
}

export function paragraph(content: ElementContent[], scope: Scope): Element {
  return element('p', { style: alignmentStyle(scope) }, content)
}

export function div(dataType: string, properties: Properties = {}, content?: ElementContent[]) {
  return element('div', { dataType, ...properties }, content)
}

export function span(dataType: string, properties: Properties): Element {
  return element('span', { dataType, ...properties })
}

export const commandSpan = (command: string) => span('command', { command })
export const environmentSpan = (environment: string) => span('environment', { environment })
