import { posix } from 'node:path'
import { readMemberText, type ZipMember } from '@host/files/zipArchive'
import type { ImportEntryContent } from '@shared/channels/import'
import { shownText } from '@shared/text/shownText'
import type { Element, Root } from 'hast'
import { matches } from 'hast-util-select'
import { toHtml } from 'hast-util-to-html'
import { visit } from 'unist-util-visit'
import { entryContent, titleHeading } from '../entryContent'
import type { ImportRun } from '../importRun'
import { folderName } from '../members'
import { readEnglishDate } from './englishDate'
import { readXmlTree } from './xmlTree'

async function readPage(member: ZipMember): Promise<Root> {
  return readXmlTree(await readMemberText(member))
}

/** The library's own search counts the siblings of each element, which can be many thousand. */
function selectAll(selector: string, page: Root): Element[] {
  const found: Element[] = []
  visit(page, 'element', (element) => {
    if (matches(selector, element)) found.push(element)
  })
  return found
}

function textOf(page: Root, selector: string): string {
  const texts = selectAll(selector, page).map(shownText)
  return texts.join('').trim()
}

function headingOf(page: Root): string {
  return textOf(page, '.pageHeader')
}

/** The first page that has a heading tells the archive's kind: those before it are damaged. */
export async function probeAppleJournal(pages: ZipMember[]): Promise<boolean> {
  let damage: unknown
  for (const page of pages) {
    try {
      const heading = headingOf(await readPage(page))
      if (heading) return readEnglishDate(heading) !== null
    } catch (error) {
      damage = error
    }
  }
  if (damage) throw damage
  return false
}

const RULE = /\.([\w-]+)\s*\{([^{}]*)\}/g
const MARKS = /font-weight:\s*bold|font-style:\s*italic|text-decoration:[\s\w-]+/g

/** Which words are bold and the like stands only in the page's style sheet, which stays behind. */
function keepMarks(page: Root): void {
  const rules = Array.from(textOf(page, 'style').matchAll(RULE))
  const marks = new Map(rules.map(([, name, rule = '']) => [name, rule.match(MARKS)?.join('; ')]))
  for (const { properties } of selectAll('span[class]', page)) {
    properties.style ??= marks.get(String(properties.className))
  }
}

function mapAppleJournalPage(page: Root): ImportEntryContent {
  const entryDate = readEnglishDate(headingOf(page))
  if (!entryDate) throw new Error('The page has no date')
  keepMarks(page)
  const body = toHtml(selectAll('.bodyText', page)[0]?.children ?? [])
  return entryContent({
    text: titleHeading(textOf(page, '.title')) + body,
    type: 'html',
    entryDate,
  })
}

/** The page may write a name as in an address, with "%20" for a blank. */
function fileNameIn(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}

function listAppleJournalMedia(page: Root): string[] {
  return selectAll('img[src], video[src], audio[src], source[src]', page)
    .filter((element) => !matches('.mediaPlayIcon', element))
    .map(({ properties }) => posix.basename(String(properties.src)))
}

export async function importAppleJournal(
  members: ZipMember[],
  pages: ZipMember[],
  run: ImportRun,
): Promise<void> {
  const resources = new Map(
    members
      .filter((member) => folderName(member) === 'Resources')
      .map((member) => [member.fileName, member]),
  )

  for (const [position, member] of pages.entries()) {
    await run.importEntry('Apple Journal', position + 1, async (draft) => {
      const page = await readPage(member)
      const content = mapAppleJournalPage(page)
      const media = listAppleJournalMedia(page).flatMap(
        (name) => resources.get(name) ?? resources.get(fileNameIn(name)) ?? [],
      )
      // A page may name a file again and again. The entry shows it once.
      await draft.addMembers([...new Set(media)])
      return content
    })
  }
}
