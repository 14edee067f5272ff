import { withoutComments } from '../sourceText'

const HIGHLIGHT_COMMANDS = String.raw`
\newcommand{\qkcolorboxrgb}[2]{{\fboxsep0pt\colorbox[RGB]{#1}{\strut #2}}}
\newcommand{\qkcolorboxhtml}[2]{{\fboxsep0pt\colorbox[HTML]{#1}{\strut #2}}}
`

const LOADING = /\\(?:usepackage|RequirePackage|documentclass)\s*(?:\[[^\]]*\])?\s*\{([^}]*)\}/g
/** These load xcolor themselves, after which any option would clash. */
const XCOLOR_USERS = ['beamer', 'moderncv', 'tikz', 'pgfplots', 'tcolorbox', 'minted', 'todonotes']

/** A copy of the preamble, to which is added what the body turns out to need. */
export class Preamble {
  private readonly ensured = new Set<string>()

  constructor(public text: string) {}

  checkAndAddPackage(name: string): void {
    const line = `\\usepackage{${name}}`
    this.once(name, (code) => (code.includes(line) ? '' : `\n${line}`))
  }

  checkAndAddColors(): void {
    this.once('xcolor', (code) => {
      const lists = [...code.matchAll(LOADING)].map(([, list = '']) => list)
      const loaded = lists.flatMap((list) => list.split(',').map((name) => name.trim()))
      if (loaded.includes('xcolor')) return ''
      const isImplied = loaded.some((name) => XCOLOR_USERS.includes(name))
      return `\n\\usepackage${isImplied ? '' : '[dvipsnames,svgnames]'}{xcolor}`
    })
  }

  checkAndAddHighlightCommand(): void {
    this.checkAndAddColors()
    this.once('highlight', (code) =>
      code.includes('\\newcommand{\\qkcolorbox') ? '' : HIGHLIGHT_COMMANDS,
    )
  }

  checkAndAddMath(): void {
    this.checkAndAddPackage('amsmath')
    this.checkAndAddPackage('amssymb')
  }

  private once(need: string, addition: (code: string) => string): void {
    if (this.ensured.has(need)) return
    this.ensured.add(need)
    this.text += addition(withoutComments(this.text))
  }
}
