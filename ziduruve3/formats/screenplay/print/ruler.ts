import type { Element } from 'hast'

/** Measures, in millimetres, under the print format's style sheet and in its font. */
export interface Ruler {
  readonly lineHeight: number
  /** The height of one element of the print form, margins included. */
  calculateHeight(element: Element): number
}
