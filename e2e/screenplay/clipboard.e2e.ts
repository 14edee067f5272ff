/*
 * Runs one long check inside the page: it loads a script, then copies a range and pastes it at a
 * place, over and over, and compares the words before and after. The ranges and places come from
 * the borders of the text blocks. Each finding goes into a list of strings, which must come back
 * empty.
 */
import type { TiptapEditorHTMLElement } from '@tiptap/core'
import { expect, test } from './screenplayPage'

const SCRIPT = `INT. HALL #1#

She goes.
He stays.

TOM
(softly)
One.
Two.

JOAN
~Three.
Four.

CUT TO:

= Five

Snow.`

/** A prime, so that all pairs of places are met in turn. */
const STRIDE = 17

test('what is copied from anywhere to anywhere keeps its words and makes no half speech', async ({
  editor,
}) => {
  await editor.load(SCRIPT)
  const faults = await editor.surface.evaluate((surface, stride) => {
    const { state: loaded, view, commands } = (surface as TiptapEditorHTMLElement).editor!
    const places: number[] = []
    loaded.doc.descendants((node, position) => {
      if (!node.isTextblock || node.childCount === 0) return
      // Before the first letter, behind it, and behind the last one: for a block with Snow. that
      // starts at 40, these are 41, 42 and 46.
      places.push(position + 1, position + 2, position + 1 + node.content.size)
    })
    const send = (type: string, clipboardData: DataTransfer) =>
      surface.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
    const letters = (text: string) => [...text.replace(/\s/g, '')].sort().join('')

    const faults: string[] = []
    const pairs = places.flatMap((from, index) =>
      places.slice(index + 1).map((to) => ({ from, to })),
    )
    const cases = pairs.flatMap((piece) => places.map((place) => ({ ...piece, place })))
    for (let index = 0; index < cases.length; index += stride) {
      const { from, to, place } = cases[index]!
      // Without this the next case would start from what the last paste left, and its positions
      // would no longer fit.
      view.updateState(loaded)
      const copied = new DataTransfer()
      commands.setTextSelection({ from, to })
      send('copy', copied)
      commands.setTextSelection(place)
      send('paste', copied)

      const { doc } = view.state
      const piece = loaded.doc.textBetween(from, to, ' ')
      const isHalf = doc.children.some(
        ({ type, firstChild, textContent }) =>
          type.name === 'characterDialogueBlock' && !firstChild!.textContent && textContent,
      )
      const isWhole = letters(doc.textContent) === letters(loaded.doc.textContent + piece)
      if (isHalf || !isWhole) faults.push(`"${piece}" at ${place}: ${doc}`)
    }
    return faults
  }, STRIDE)
  expect(faults).toEqual([])
})
