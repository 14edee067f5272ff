/*
 * Keeps the reactive state of a preview and turns incoming HTML into the nodes it shows. setupText
 * takes the pages in batches, and drawn sanitizes and reworks each batch apart from the viewer,
 * then hands back a fragment together with its held pictures. The first batch replaces the old
 * content and later ones are appended. Most other callbacks just store a value in the state, and
 * an effect carries the font settings over to the body.
 */
import { nextTick, reactive, shallowRef, watchEffect, type Ref } from 'vue'
import type { EntryStats, PreviewCallbacks } from '../../commands/preview'
import type { PreviewResult } from '../../commands/previewing/reading'
import { injectLinkHead, overrideStyleCss } from '../../ui/head'
import { sanitizeHtml } from '../../ui/sanitizeHtml'
import { directBlocks } from '../../ui/directBlocks'
import { dropPictures, holdPictures, showPictures } from '../../ui/heldPictures'
import { dropLayoutBlanks } from '../../ui/layoutBlanks'
import { partTurningParagraphs } from '../../ui/partTurningParagraphs'
import { prepareTableMasks } from '../../ui/tableMask'
import { useFrameLook } from '../../ui/useFrameLook'
import { breakLongTexts } from './breakLongTexts'
import { directLongParagraphs } from './directLongParagraphs'
import { replaceDiagramBlocks } from './embedFrames'
import { makeRoomForNumbers } from './makeRoomForNumbers'
import { drawPlayers } from './mediaPlayers'
import { nameTickBoxes } from './nameTickBoxes'
import { noteOwnColors } from './noteOwnColors'
import { putOffUnreadable } from './putOffUnreadable'

const FALLBACK_FONT_FAMILY =
  "ScrivelMnFont, 'Courier Prime', Courier, 'Courier New', monospace, sans-serif"

/** A year of entries at once would hold up the window for a minute. */
const PAGES_AT_ONCE = 10

/** The page's state, and the callbacks through which its commands change it. */
export function usePreview(viewer: Readonly<Ref<HTMLElement | null>>) {
  const { resolvedTheme, changeAccentColor, changeTheme } = useFrameLook()
  const state = reactive({
    nightVision: false,
    print: false,
    previewType: 'markdown',
    printFormat: '',
    tags: [] as string[],
    mediaUrls: [] as string[],
    stats: undefined as EntryStats | undefined,
    baseFontSize: 16,
    fontSize: 'm',
    fontFamily: '',
    lineHeight: 1.15,
    ligatures: false,
    margin: 0,
    clickableLink: true,
  })
  const writeLines = shallowRef<PreviewResult['writeLines']>()

  watchEffect(() => {
    const { style } = document.body
    // An empty family is filtered out, since a leading comma would make the whole declaration
    // invalid and the browser would ignore it.
    style.fontFamily = [state.fontFamily, FALLBACK_FONT_FAMILY].filter(Boolean).join(',')
    style.fontSize = `${state.baseFontSize || 16}px`
  })

  function maskTables(): void {
    prepareTableMasks(viewer.value?.querySelectorAll('.tableWrapper') ?? [])
  }

  // Without pages, the whole html counts as a single page. With 25 pages the loop starts at 0, 10
  // and 20, so the last batch holds five.
  async function setupText({ html, pages = [html], ...look }: PreviewResult): Promise<void> {
    for (let from = 0; from < pages.length; from += PAGES_AT_ONCE) {
      // The old text stays in place until the first batch is fully drawn, so an error up to here
      // leaves the viewer as it was.
      const { content, held } = await drawn(pages.slice(from, from + PAGES_AT_ONCE).join(''))
      if (from > 0) {
        viewer.value?.append(content)
      } else {
        state.previewType = look.previewType
        state.printFormat = look.printFormat ?? 'screenplay'
        writeLines.value = look.writeLines
        // Vue applies the new preview type to the page before the nodes are exchanged.
        await nextTick()
        // What was selected as a whole stays so, and a drag would move it in place of selecting.
        getSelection()?.empty()
        if (viewer.value) dropPictures(viewer.value)
        viewer.value?.replaceChildren(content)
      }
      // Not awaited, so that slow pictures don't keep the next batch waiting.
      showPictures(held).catch(console.error)
      // Between batches the browser gets a turn for input and painting.
      if (pages.length > PAGES_AT_ONCE) await scheduler.yield()
    }
    maskTables()
  }

  async function drawn(html: string) {
    // A document without a window loads no pictures while the HTML is parsed. They must be held
    // before adoptNode brings them into the live document, where loading would begin.
    const content = document.implementation.createHTMLDocument().createElement('div')
    content.innerHTML = sanitizeHtml(html)
    const held = holdPictures(content)
    document.adoptNode(content)
    dropLayoutBlanks(content)
    directBlocks(content)
    putOffUnreadable(content)
    breakLongTexts(content)
    directLongParagraphs(content)
    partTurningParagraphs(content)
    makeRoomForNumbers(content)
    noteOwnColors(content)
    nameTickBoxes(content)
    drawPlayers(content)
    await transformPlugins(content, resolvedTheme.value === 'dark')
    // One by one, a hundred thousand paragraphs would be more arguments than a call can take.
    const nodes = document.createRange()
    // The range moves the nodes and doesn't clone them. Scroll listeners, rendered players and the
    // frames' entries in their WeakMaps all hang on these very elements and would be lost with
    // copies.
    nodes.selectNodeContents(content)
    return { content: nodes.extractContents(), held }
  }

  function changePrint(title: string, ratio: number, width: number, height: number): void {
    const { style } = document.documentElement
    document.title = title || 'Document'
    style.setProperty('--paper-magnification-ratio', String(ratio))
    style.setProperty('--paper-width', `${width}mm`)
    style.setProperty('--paper-height', `${height}mm`)
    state.print = true
  }

  const callbacks: PreviewCallbacks = {
    setupText,
    changePrint,
    changeAccentColor,
    changeTheme,
    overrideStyleCss,
    injectLinkHead,
    changeNightVision: (nightVision) => (state.nightVision = nightVision),
    changeFontFamily: (family) => (state.fontFamily = family),
    changeFontSize: (step) => (state.fontSize = step),
    changeBaseFontSize: (pixels) => (state.baseFontSize = pixels),
    changeLineHeight: (lineHeight) => (state.lineHeight = lineHeight),
    changeLigatures: (ligatures) => (state.ligatures = ligatures),
    changeMargin: (pixels) => (state.margin = pixels),
    configureLinks: (clickable) => (state.clickableLink = clickable),
    // The array is copied, so later changes to the caller's own list don't reach the state.
    changeTags: (titles) => (state.tags = [...titles]),
    changeMediaUrls: (urls) => (state.mediaUrls = [...urls]),
    changeStats: (stats) => (state.stats = stats),
  }

  return { state, callbacks, maskTables, writeLines }
}

/** Brings formulas, diagrams and tables to life; if it fails, the old document is still shown. */
async function transformPlugins(content: HTMLElement, isDark: boolean): Promise<void> {
  await typesetFormulas(content)
  // The theme is passed along with each diagram's request here, so a frame keeps the one it was
  // drawn with.
  replaceDiagramBlocks(content, isDark)
  for (const wrapper of content.querySelectorAll('.tableWrapper')) {
    wrapper.addEventListener('scroll', () => prepareTableMasks([wrapper]), { passive: true })
  }
}

const MOST_FORMULAS = 2000
/**
 * Compared with the text's length: 3000 formulas count as 120,000 characters, so in a text of
 * 100,000 only the first 2000 are typeset, while in one of 200,000 the count sets no limit.
 */
const CHARACTERS_PER_FORMULA = 40

async function typesetFormulas(content: HTMLElement): Promise<void> {
  const formulas = content.querySelectorAll<HTMLElement>(
    '[data-type="inline-tex"], [data-type="block-tex"]',
  )
  // Leaving here spares a text without formulas the import of the typesetter.
  if (formulas.length === 0) return
  const { MOST_ELEMENTS_AT_ONCE, typesetTex } = await import('../../ui/typesetTex')
  // A year of entries may hold more. A text of hardly anything else would take minutes.
  const isDense = formulas.length * CHARACTERS_PER_FORMULA > content.textContent.length
  // Counted anew for each batch of pages, as each has its own call.
  let elements = 0
  for (const formula of [...formulas].slice(0, isDense ? MOST_FORMULAS : undefined)) {
    typesetTex(formula.textContent, formula, formula.dataset.type === 'block-tex')
    elements += formula.getElementsByTagName('*').length
    // Checked after each formula, so the one that crosses the limit is still typeset. Those after
    // it keep their TeX source as text.
    if (elements > MOST_ELEMENTS_AT_ONCE) return
  }
}
