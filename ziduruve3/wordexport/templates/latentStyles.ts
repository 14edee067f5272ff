// Word's built-in styles. A part lists them so that Word knows which to offer before any is used.

export const list = (names: string) => names.split(/,\s*/)

/**
 * The last number comes before the first: `numbered('List', 5, 2)` gives List 2 to List 5.
 */
export function numbered(name: string, last: number, first = 1): string[] {
  return Array.from({ length: last - first + 1 }, (_, step) => `${name} ${first + step}`)
}

/**
 * Seven names for each one given: the plain design and its six accents.
 */
export const withAccents = (name: string) => [name, ...numbered(`${name} Accent`, 6)]

/**
 * Seven designs, of which only 2 to 4 have a bare number for a name.
 */
const designedTables = (family: string) => [
  `${family} 1 Light`,
  ...numbered(family, 4, 2),
  `${family} 5 Dark`,
  `${family} 6 Colorful`,
  `${family} 7 Colorful`,
]

/**
 * The order counts, since the place in this list becomes the priority: Normal gets 0, heading 1 to
 * 9 get 1 to 9, caption gets 10. A name put in the middle moves all that follow.
 */
const IN_THE_GALLERY = [
  'Normal',
  ...numbered('heading', 9),
  ...list(`caption, Title, Subtitle, Strong, Emphasis, No Spacing, List Paragraph, Quote,
    Intense Quote, Subtle Emphasis, Intense Emphasis, Subtle Reference, Intense Reference,
    Book Title, TOC Heading`),
]

/**
 * These get no priority of their own and so fall back on the part's default of 99. The lines of
 * the long text break after commas, where `list` swallows the blanks; a break inside a name would
 * become part of it.
 */
const HIDDEN_UNTIL_USED = [
  ...numbered('index', 9),
  ...numbered('toc', 9),
  ...list('List, List Bullet, List Number, List Continue').flatMap((name) => [
    name,
    ...numbered(name, 5, 2),
  ]),
  ...list(`Normal Indent, footnote text, annotation text, header, footer, index heading,
    table of figures, envelope address, envelope return, footnote reference, annotation reference,
    line number, page number, endnote reference, endnote text, table of authorities, macro,
    toa heading, Closing, Signature, Default Paragraph Font, Body Text, Body Text Indent,
    Message Header, Salutation, Date, Body Text First Indent, Body Text First Indent 2,
    Note Heading, Body Text 2, Body Text 3, Body Text Indent 2, Body Text Indent 3, Block Text,
    Hyperlink, FollowedHyperlink, Document Map, Plain Text, E-mail Signature, HTML Top of Form,
    HTML Bottom of Form, Normal (Web), HTML Acronym, HTML Address, HTML Cite, HTML Code,
    HTML Definition, HTML Keyboard, HTML Preformatted, HTML Sample, HTML Typewriter, HTML Variable,
    Normal Table, annotation subject, No List, Table Contemporary, Table Elegant,
    Table Professional, Balloon Text, Table Theme, Placeholder Text, Revision, Bibliography,
    Mention, Smart Hyperlink, Hashtag, Unresolved Mention, Smart Link`),
  ...numbered('Outline List', 3),
  ...Object.entries({
    Simple: 3,
    Classic: 4,
    Colorful: 3,
    Columns: 5,
    Grid: 8,
    List: 8,
    '3D effects': 3,
    Subtle: 2,
    Web: 3,
  }).flatMap(([family, count]) => numbered(`Table ${family}`, count)),
]

/**
 * The first seven names have no accents. The 28 after them are each multiplied by seven, which
 * makes 203 in all.
 */
const TABLE_DESIGNS = [
  'Table Grid',
  'Grid Table Light',
  ...numbered('Plain Table', 5),
  ...[
    ...list(`Light Shading, Light List, Light Grid, Dark List, Colorful Shading, Colorful List,
      Colorful Grid`),
    ...numbered('Medium Shading', 2),
    ...numbered('Medium List', 2),
    ...numbered('Medium Grid', 3),
    ...designedTables('Grid Table'),
    ...designedTables('List Table'),
  ].flatMap(withAccents),
]

/**
 * The three groups give 25, 148 and 203 entries, 376 together. Their order matters beyond the
 * priorities: the template of word documents takes only the first 365, which ends the list at List
 * Table 6 Colorful Accent 2. A name added or moved here changes what that cut leaves out.
 */
export const LATENT_STYLES: Record<string, string | number>[] = [
  ...IN_THE_GALLERY.map((name, rank) => ({ name, uiPriority: rank, qFormat: 1 })),
  ...HIDDEN_UNTIL_USED.map((name) => ({ name, semiHidden: 1, unhideWhenUsed: 1 })),
  ...TABLE_DESIGNS.map((name) => ({ name, uiPriority: 59 })),
]
