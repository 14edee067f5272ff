import { TitlePageValueNode, type TitlePage } from '../syntaxTree'

const SANS_SERIF = 'ScrivelSsFont, Arial, sans-serif'
const SERIF = "ScrivelRmFont, Times, 'Times New Roman', serif"

/** How one print format paginates. Its margins and type are in the preview's style sheet. */
export interface PrintRules {
  /** Empty for the viewer's own monospace list. */
  fontFamily: string
  /** Follows the cue of a speaker who goes on. */
  contdString: string
  /** The line under a speech that is split over two pages. */
  getMoreString: (name: string) => string
  /** The cue stands beside the lines; such formats have no dual dialogue. */
  characterDialogueBlockIsFlex: boolean
  /** With "actTitles" a level-1 section only names the level-2 headings that follow it. */
  sections: 'none' | 'headings' | 'actTitles'
  sceneStartsPage: boolean
  hidesContinuedCue: 'never' | 'always' | 'unlessRepeated'
  cueMarksSungLine: boolean
  listsSceneCast: boolean
  marksActionAfterHeading: boolean
}

const SCREENPLAY: PrintRules = {
  fontFamily: '',
  contdString: "(CONT'D)",
  getMoreString: () => '(MORE)',
  characterDialogueBlockIsFlex: false,
  sections: 'none',
  sceneStartsPage: false,
  hidesContinuedCue: 'never',
  cueMarksSungLine: false,
  listsSceneCast: false,
  marksActionAfterHeading: false,
}

const BRITISH_RADIO: Partial<PrintRules> = {
  fontFamily: SANS_SERIF,
  getMoreString: (name) => `(${name}/CONT'D OVER)`,
  characterDialogueBlockIsFlex: true,
}

/** Each format by what sets it apart from a screenplay. */
export const PRINT_FORMATS: Record<string, Partial<PrintRules>> = {
  screenplay: {},
  'screenplay-film': {},
  'screenplay-tv': { sections: 'headings' },
  'stageplay-us': {
    contdString: '(Continued)',
    sections: 'headings',
    marksActionAfterHeading: true,
  },
  'stageplay-uk': {
    characterDialogueBlockIsFlex: true,
    sections: 'actTitles',
    hidesContinuedCue: 'always',
  },
  'tv-three-camera-us-sitcom': { sections: 'actTitles', listsSceneCast: true },
  'tv-tape-live-us-studio': { sections: 'actTitles' },
  'radio-drama-us': {
    getMoreString: (name) => `${name}/CONT'D OVER...`,
    characterDialogueBlockIsFlex: true,
    cueMarksSungLine: true,
  },
  'tv-taped-drama-bbc': { fontFamily: SERIF, sceneStartsPage: true },
  'tv-taped-sitcom-bbc': { fontFamily: SANS_SERIF, sceneStartsPage: true },
  'radio-drama-bbc-scene': { ...BRITISH_RADIO, hidesContinuedCue: 'unlessRepeated' },
  'radio-sitcom-bbc-cue': { ...BRITISH_RADIO, cueMarksSungLine: true },
  'broadway-musical': { sections: 'headings' },
  'dg-modern-musical': {
    fontFamily: SERIF,
    sections: 'headings',
    hidesContinuedCue: 'unlessRepeated',
    marksActionAfterHeading: true,
  },
}

/** An unknown format paginates like a screenplay. */
export function getPrintRules(printFormat: string): PrintRules {
  return { ...SCREENPLAY, ...PRINT_FORMATS[printFormat] }
}

/** Takes any record, since a Markdown document has front matter where a title page would be. */
export function getPrintFormat(titlePage: Record<string, unknown> | null | undefined): string {
  const entry = titlePage?.['Print format']
  return (entry instanceof TitlePageValueNode && entry.children[0]?.value) || 'screenplay'
}

function getPrintFontFamily(printFormat: string): string {
  return getPrintRules(printFormat).fontFamily
}

/** Tells the preview which font must be in effect before anything is measured. */
export class Decorator {
  private readonly printFormat: string

  constructor(
    private readonly presentation: 'print' | 'view' | 'edit',
    titlePage: TitlePage | null,
  ) {
    this.printFormat = getPrintFormat(titlePage)
  }

  getFontFamily(): string | null {
    return this.presentation === 'print' ? getPrintFontFamily(this.printFormat) : null
  }
}
