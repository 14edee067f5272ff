/*
 * Puts text into the screenplay editor with keys, an input method, the clipboard and the mouse,
 * and compares the Fountain text that the editor saves. Many tests walk through a table: each
 * round loads a script afresh, sets the caret by position, click or keys, acts, and reads the
 * result with a soft check, so that one bad row does not hide the rest. Clipboard data comes
 * either from a copy that the editor itself made or from formats handed to pasteInto. Where a
 * round ends with undo keys, the script has to be back as it was loaded.
 */
import { pasteInto } from '../frames/framePage'
import { expect, test } from './screenplayPage'

test('a scene typed as Fountain becomes its elements', async ({ editor }) => {
  await editor.load('')
  await editor.type('# Act\n= A start\n\nINT. KITCHEN - DAY\n')
  await editor.type('It is **very** late, *and* _cold_. [[why?]]\n\n')
  // No line end parts the name JOHN from its lyrics: the mark ^ ends the name, and what follows
  // it, ~La la, already goes into the speech.
  await editor.type('MARY\n(softly)\nHello.\n\nJOHN^~La la\n\nCUT TO:\n>THE END<\n')

  const { surface } = editor
  await expect(surface.locator('[data-type=scene-heading-title]')).toHaveText('INT. KITCHEN - DAY')
  await expect(surface.locator('strong, em, u')).toHaveText(['very', 'and', 'cold'])
  await expect(surface.locator('[data-type=note]')).toHaveCount(1)
  await expect(surface.locator('[name=MARY]')).toHaveCSS('color', 'rgb(174, 234, 0)')
  await expect(surface.locator('[data-type=transition]')).toHaveText('CUT TO:')
  expect(await editor.saved()).toBe(
    '# Act\n= A start\n\nINT. KITCHEN - DAY \n\nIt is **very** late, *and* _cold_. [[why?]]\n\n' +
      'MARY\n(softly)\nHello.\n\nJOHN ^\n~La la\n\nCUT TO:\n\n>THE END<',
  )
})

test('typing rules and keys', async ({ editor }) => {
  // Signs that the save adds show what a line has become: ! marks action that would read as
  // something else, @ marks a name, and a line of two blanks is an empty speech, without which the
  // name above would read as action. Backspaces count borders too: in the row with seven, Hi takes
  // two, the step up to the name one, TOM three and the step up to the heading one, so that WAY
  // joins HALL.
  const cases: [typed: string, saved: string][] = [
    ['.opening', '.opening '],
    ['...and then', '...and then'],
    ['hall{Home}INT. OLD ', 'INT. OLD hall '],
    ['hall{Home}.OLD ', '.OLD hall '],
    ['Tom waits.{Home}INT. HALL', 'INT. HALL \n\nTom waits.'],
    ['“Go!”{Home}.OLD', '.OLD \n\n“Go!”'],
    ['EXTRA\nfoo', '!EXTRA\nfoo'],
    ['DR. O’NEILL\nHi', 'DR. O’NEILL\nHi'],
    ['JÖRG-UWE (V.O.)\nHi', 'JÖRG-UWE (V.O.)\nHi'],
    ['GROßMUTTER\nHi', 'GROßMUTTER\nHi'],
    ['{Tab}MARY\nHi', 'MARY\nHi'],
    ['GUARD #2 ^\nHi', 'GUARD #2 ^\nHi'],
    ['T.J.\nHi', 'T.J.\nHi'],
    ['KING JR.\nHi', 'KING JR.\nHi'],
    ['ВАНЯ\nHi', '@ВАНЯ\nHi'],
    ['FADE OUT.\nfoo', '!FADE OUT.\nfoo'],
    ['One.\n\nLATER\n\nTwo', 'One.\n\nLATER\n\nTwo'],
    ['LATER\n\n{Backspace}{Backspace}\nHi', 'LATER\nHi'],
    ['@AL\n\nGo', 'AL\n  \n\nGo'],
    ['ROOF - LATER\nfoo', '!ROOF - LATER\nfoo'],
    ['1. MILK\nfoo', '!1. MILK\nfoo'],
    ['JUMP-CUT TO:', 'JUMP-CUT TO:'],
    ['@mary Lee\nHi', '@mary Lee\nHi'],
    ['@AL [[who?]]^\nHi', 'AL [[who?]] ^\nHi'],
    ['MARY (V.O.)\nHi', 'MARY (V.O.)\nHi'],
    ['MARY (V.O.) (CONT’D) ^\nHi', 'MARY (V.O.) (CONT’D) ^\nHi'],
    ['MARY (40s) storms in.\n\nRain.', 'MARY (40s) storms in.\n\nRain.'],
    ['MARY\nHi\n\nAL ^\nOh\n\nGo', 'MARY\nHi\n\nAL ^\nOh\n\nGo'],
    ['One{Shift+Enter}MARY{Shift+Enter}Hi', 'One\n\nMARY\nHi'],
    ['AL ^\n\nGo', 'AL ^\n  \n\nGo'],
    [
      'Go.\n\nAL\nHi\n\nNo.\n\nAL\nOh\n\nYes.{Control+End}?',
      'Go.\n\nAL\nHi\n\nNo.\n\nAL\nOh\n\nYes.\n?',
    ],
    ['MARY\n{Backspace} RUNS\n{Backspace}!', 'MARY RUNS!'],
    ['MARY\nHi{Control+Alt+0}!', 'MARY\n  \n\nHi!'],
    ['MARY\nHi{ArrowUp}{Control+Alt+0}', '!MARY\nHi'],
    ['MARY ^\n~La{Control+Alt+1}{ArrowUp}{Control+Alt+2}', 'MARY ^\n~La'],
    ['INT. HALL{Control+Alt+0}', '!INT. HALL'],
    ['MARY (V.O.)\nHi{Home}{Backspace}!', 'MARY (V.O.)!\nHi'],
    ['MARY (V.O.)\nHi{ArrowUp}{End}{Delete}Oh ', 'MARY (V.O.)\nOh Hi'],
    ['INT. ROOM #5 #12A#!\nfoo', 'INT. ROOM #5! #12A#\n\nfoo'],
    ['MARY\n(a)\nHi{ArrowUp}{End}{Backspace}{Backspace}{Backspace}{Backspace}!', 'MARY!\nHi'],
    ['INT. HALL\n{Backspace}WAY', 'INT. HALLWAY '],
    ['INT. HALL #3#\n{Backspace}WAY', 'INT. HALLWAY #3#'],
    [`INT. HALL\nTOM\nHi${'{Backspace}'.repeat(7)}WAY`, 'INT. HALLWAY '],
    ['INT. HALL{Shift+Home}{Control+c}{End}\n{Control+v}WAY', 'INT. HALL \n\nINT. HALLWAY '],
    ['INT. HALL{Shift+Home}{Control+c}{Control+v}WAY', 'INT. HALLWAY '],
    ['INT. HALL{Delete}WAY', 'INT. HALLWAY '],
    ['INT. HALL{ArrowRight}12{Home}{Backspace}WAY', 'INT. HALLWAY #12#'],
    ['INT. HALL{ArrowDown}Go.', 'INT. HALL \n\nGo.'],
    ['INT. HALL\nGo.{ArrowUp}{End}WAY', 'INT. HALLWAY \n\nGo.'],
    ['INT. HALL\nTOM\nHi{ArrowUp}{ArrowUp}{ArrowUp}WAY', 'INT. HALLWAY \n\nTOM\nHi'],
    ['!BANG\nfoo', '!BANG\nfoo'],
    ['> Burn to white.', '> Burn to white.'],
    ['> THE END <\nAfter', '>THE END<\nAfter'],
    ['===after', '===\nafter'],
    ['// one\ntwo', '/*\none\ntwo\n*/'],
    ['/*one\ntwo\n*/\nthree', '/*\none\ntwo\n*/\nthree'],
    ['# a *b* c', '# a \\*b\\* c'],
    ['one [[two]]{Home}/*', '/*\none [[two]]\n*/'],
    ['/*one\ntwo{Control+Alt+0}!', 'one\ntwo!'],
    ['one\ntwo{Control+a}{Control+/}', '/*\none\ntwo\n*/'],
    ['one [[two]]{Control+a}{Control+/}', '/*\none [[two]]\n*/'],
    ['/*one\n*/\ntwo{Control+a}{Control+/}', '/*\none\ntwo\n*/'],
    ['mid{Control+Shift+E}\nleft', '>mid<\nleft'],
    [
      'MARY\nOh\n~La\nLi{Shift+ArrowUp}{Shift+Home}{Control+c}{ArrowLeft}{ArrowUp}{End}\n{Control+v}',
      'MARY\nOh\n~La\n~Li\n~La\n~Li',
    ],
  ]
  for (const [typed, saved] of cases) {
    await editor.load('')
    await editor.type(typed)
    expect.soft(await editor.saved(), typed).toBe(saved)
  }
})

test('a scene that is left out comes back as it was', async ({ editor }) => {
  const scene = 'EXT. SEA #2#\n\nWaves. [[loud?]]\n\nANNA ^\n(sings)\n~La *la*\n\nCUT TO:'
  await editor.load(scene)
  // With everything selected, the scene becomes one boneyard, in which the signs for number, note,
  // dual cue and lyrics are plain characters.
  await editor.type('{Control+a}{Control+/}')
  const saved = await editor.saved()
  expect(saved).toBe(`/*\n${scene}\n*/`)

  await editor.load(saved)
  await editor.focus(3)
  // Turns the text of the boneyard back into the elements that it spells out, number, note and
  // lyrics included.
  await editor.type('{Control+Alt+0}')
  expect(await editor.saved()).toBe(scene)

  await editor.load('BOB\nYes.')
  await editor.type('{ArrowUp}{End}{Shift+ArrowUp}{Shift+Home}{Control+/}')
  await expect(editor.surface.locator('[data-type=character]')).toHaveCount(0)
  expect(await editor.saved()).toBe('/*\nBOB\nYes.\n*/')
})

test('Backspace that takes an element or a rule back leaves the next element alone', async ({
  editor,
}) => {
  const below = 'EXT. INN \n\nRain.'
  // The caret positions count a step for each start and end of an element. In the last row Waits.
  // runs from 1 to 7, the speech block and its name open at 8 and 9, BOB runs from 10 to 13 and
  // Yes from 15 to 18, where the caret is. Eight Backspaces then take Yes, the border, BOB and the
  // block itself, so ! lands behind Waits.
  const cases: [text: string, caret: number, typed: string, saved: string][] = [
    [`INT. BAR \n\nWaits.\n\n${below}`, 21, '\nINT. J{Backspace}HALL', 'Waits.\n\nINT. HALL'],
    [`Waits.\n\n${below}`, 7, '\nANNA\n{Backspace} goes', 'Waits.\nANNA goes'],
    [`Waits.\n\nBOB\nYes\n\n${below}`, 18, '{Backspace}'.repeat(8) + '!', 'Waits.!'],
  ]
  for (const [text, caret, typed, saved] of cases) {
    await editor.load(text)
    await editor.focus(caret)
    await editor.type(typed)
    expect.soft(await editor.saved(), typed).toContain(saved)
    // The heading below has to keep its empty line above it, which shows that it was not drawn
    // into what was deleted.
    expect.soft(await editor.saved(), typed).toContain(`\n\n${below}`)
  }
})

test('a cue keeps its whole name while it is edited in the middle', async ({ editor }) => {
  await editor.load('MAY (V.O.)\nHi')
  // Position 2 is before the M, so 4 is behind MA, and R makes MARY. Enter there does not cut the
  // name in two but goes to the start of the speech.
  await editor.focus(4)
  await editor.type('R\nOh. ')
  await expect(editor.surface.locator('[data-type=character]')).toHaveAttribute('name', 'MARY')
  expect(await editor.saved()).toBe('MARY (V.O.)\nOh. Hi')
})

test('a letter with an accent is composed within a name, and above the next one', async ({
  editor,
  page,
}) => {
  const inputMethod = await page.context().newCDPSession(page)
  for (const [keys, text] of [
    ['{End}', 'One.\n\nABELÉ\nTwo.'],
    ['{Home}{Shift+ArrowRight}', 'One.\n\nÉBEL\nTwo.'],
    ['{ArrowUp}{Home}{Shift+ArrowDown}', 'É\n\nABEL\nTwo.'],
  ] as const) {
    await editor.load('One.\n\nABEL\nTwo.')
    // Two ArrowUps lead to ABEL, from where the keys of the row go on: to its end, over its first
    // letter, or over the line above up to the start of the name.
    await editor.type(`{ArrowUp}{ArrowUp}${keys}`)
    const accent = { text: '´', selectionStart: 1, selectionEnd: 1 }
    await inputMethod.send('Input.imeSetComposition', accent)
    await page.keyboard.insertText('É')
    expect.soft(await editor.saved()).toBe(text)
  }
})

test('Enter leads on to the speech after a dual name whose mark was composed', async ({
  editor,
  page,
}) => {
  const inputMethod = await page.context().newCDPSession(page)
  await editor.load('')
  await editor.type('AL ')
  // The mark arrives as a composition and not as a typed character, as it does on keyboards where
  // ^ waits for a letter to sit on.
  const accent = { text: '^', selectionStart: 1, selectionEnd: 1 }
  await inputMethod.send('Input.imeSetComposition', accent)
  await page.keyboard.insertText('^')
  await expect(editor.surface.locator('[dual=true]')).toHaveText('AL')
  await editor.type('\nHi')
  expect(await editor.saved()).toBe('AL ^\nHi')
})

test('an emptied element goes with Backspace, also from an on-screen keyboard', async ({
  editor,
}) => {
  // Caret 2 is behind the start of the outer block and of its first line, caret 1 behind the start
  // of the boneyard, so each is within the empty element.
  const emptyElements: [html: string, caret: number][] = [
    [
      '<div data-type="scene-heading"><p data-type="scene-heading-title"></p><div data-type="scene-heading-number">12</div></div>',
      2,
    ],
    [
      '<div data-type="character-dialogue-block"><p data-type="character"></p><p data-type="dialogue"></p></div>',
      2,
    ],
    ['<pre data-type="boneyard"><code></code></pre>', 1],
  ]
  for (const [html, caret] of emptyElements) {
    for (const onScreen of [false, true]) {
      await editor.frame.call('setupText', html, 'html')
      await editor.focus(caret)
      // Makes sure that the empty element was kept on loading; without this, the count of 0 below
      // would prove nothing.
      await expect(editor.surface.locator('> [data-type]')).toHaveCount(1)
      if (onScreen) {
        await editor.surface.evaluate((surface) => {
          // Input methods report key code 229 whatever key was meant, so the deletion can be told
          // just from the beforeinput event that follows.
          surface.dispatchEvent(new KeyboardEvent('keydown', { keyCode: 229 }))
          const inputType = 'deleteContentBackward'
          surface.dispatchEvent(new InputEvent('beforeinput', { inputType }))
        })
      } else {
        await editor.type('{Backspace}')
      }
      await expect(editor.surface.locator('[data-type]')).toHaveCount(0)
    }
  }
})

test('names and scene headings are completed', async ({ editor, page }) => {
  const script = 'INT. HALL \n\nANNE\nOne\n\nABEL\nTwo\n\n'
  const choices = page.locator('[data-type=suggestion-popup] button')
  await editor.load(script)

  await editor.type('@a')
  // The letter a is matched whatever its case, and the names come sorted, not in the order of the
  // script.
  await expect(choices).toHaveText(['ABEL', 'ANNE'])
  await editor.type('{ArrowDown}\nThree\n\nEnter @ab')
  await expect(choices).toHaveText(['ABEL'])
  await editor.type('\nslowly.\nIn')
  await expect(choices).toHaveText(['INT. HALL'])
  await editor.type('\n\nIdle')
  await expect(choices).toHaveCount(0)
  await editor.type('\n.i')
  expect(await editor.saved()).toContain(
    `${script}ANNE\nThree\n\nEnter ABEL slowly.\n\nINT. HALL \n\nIdle\n`,
  )
})

test("a script that has another program's look is pasted as a script", async ({ editor }) => {
  const script = 'INT. HALL \n\nShe goes.\n\nANNE\nYes.\n\nEnd'
  const lines = script.split('\n').map((line) => `<div>${line || '<br>'}</div>`)
  // Replacing a plain string changes just the first div, which is where ProseMirror puts its slice
  // mark. The mark makes the lines look like a copy from another editor built on it, though the
  // text is still a script.
  const entry = lines.join('').replace('<div', '<div data-pm-slice="1 1 []"')
  const page = `<table><tr><td><pre>${script}</pre></td></tr></table>`
  // The plain text is the same in the four rounds and just the HTML differs: a div for each line,
  // preformatted text, the marked lines, and a table around the text.
  for (const html of [lines.join(''), `<pre>${script}</pre>`, entry, page]) {
    await editor.load('')
    await pasteInto(editor.surface, { 'text/plain': script, 'text/html': html })
    expect(await editor.saved()).toBe(script)
  }
})

test("a script is dragged in from another program's window", async ({ editor }) => {
  const script = 'INT. HALL \n\nShe goes.\n\nANNE\nYes.\n\nEnd'
  await editor.load('')
  await editor.surface.evaluate((surface, script) => {
    const dataTransfer = new DataTransfer()
    dataTransfer.setData('text/plain', script)
    dataTransfer.setData('text/html', `<pre>${script}</pre>`)
    const { left: clientX, top: clientY } = surface.querySelector('p')!.getBoundingClientRect()
    surface.dispatchEvent(new DragEvent('drop', { clientX, clientY, dataTransfer }))
  }, script)
  expect(await editor.saved()).toBe(script)
})

test('a script is pasted from a page whose empty lines hold a blank, are paragraphs or are missing', async ({
  editor,
}) => {
  const script = 'She goes.\n\nANNE\n(low)\nYes.\n\nINT. HALL \n\nEnd'
  const copied = script.replaceAll('\n\n', '\n \n')
  // Each line end is doubled, as when each line is a paragraph: between She goes. and ANNE there
  // are then four line ends with a blank in their middle.
  const paragraphs = copied.replaceAll('\n', '\n\n')
  // The HTML holds no more than a line or two of the script, yet the whole script is expected: the
  // words come from the plain text, and the HTML can at most tell how the other program writes its
  // lines. In the last row an empty line is added behind (low) and the one behind the heading is
  // taken out.
  for (const [text, html] of [
    [copied, '<div>She goes.</div><div>&nbsp;</div>'],
    [paragraphs, '<p>She goes.</p><p>&nbsp;</p>'],
    [paragraphs.replaceAll('\n \n', '\n\n'), '<p>She goes.</p><p><br></p>'],
    [script.replace('(low)', '(low)\n').replace('HALL \n', 'HALL'), '<h3>INT. HALL</h3><p>End</p>'],
  ] as const) {
    await editor.load('')
    await pasteInto(editor.surface, { 'text/plain': text, 'text/html': html })
    expect.soft(await editor.saved(), html).toBe(script)
  }
  // Here the plain text has no empty lines and each element has a tag of its own, but the heading
  // tags must not turn INT. HALL or ANNE into sections.
  const html = '<h3>INT. HALL</h3><h4>ANNE</h4><p>Yes.</p>'
  await editor.load('')
  await pasteInto(editor.surface, { 'text/plain': 'INT. HALL\nANNE\nYes.', 'text/html': html })
  expect(await editor.saved()).toBe('INT. HALL \n\nANNE\nYes.')
})

test('scenes stay apart in a script that has no empty lines below them', async ({ editor }) => {
  const end = 'CUT TO:\r\nEXT. SEA\r\nWaves.\r\n'
  const savedEnd = 'CUT TO:\n\nEXT. SEA \n\nWaves.'
  // But for the last row, no empty line tells an element from the next. A number at one or both
  // edges of a heading, as in 7A INT. HALL 7A, becomes #7A#, and CLOSE ON ANNE, which would read
  // as a name above She goes., is saved with a !.
  for (const [copied, saved] of [
    // From a PDF.
    ['INT. HALL\r\nShe goes.\r\nANNE\r\nYes.', 'INT. HALL \n\nShe goes.\nANNE\nYes.'],
    ['FADE IN:\r\nINT. HALL\r\nShe goes.', 'FADE IN:\n\nINT. HALL \n\nShe goes.'],
    ['7A INT. HALL 7A\r\nShe goes.', 'INT. HALL #7A#\n\nShe goes.'],
    ['INT. HALL\r\nCLOSE ON ANNE\r\nShe goes.', 'INT. HALL \n\n!CLOSE ON ANNE\nShe goes.'],
    ['7. INT. HALL\r\nShe goes.', 'INT. HALL #7#\n\nShe goes.'],
    // As many write it.
    ['INT. HALL\r\nShe goes.\r\n\r\nANNE\r\nYes.', 'INT. HALL \n\nShe goes.\n\nANNE\nYes.'],
  ]) {
    await editor.load('')
    await pasteInto(editor.surface, { 'text/plain': `${copied}\r\n${end}` })
    expect.soft(await editor.saved()).toBe(`${saved}\n\n${savedEnd}`)
  }
})

test('the next words stand behind a script that was pasted before a line', async ({ editor }) => {
  for (const script of ['One.\n\nTwo.', 'ANNE\nYes.\n\nTwo.', 'INT. HALL \n\nTwo.']) {
    await editor.load('End.')
    await editor.type('{Home}')
    await pasteInto(editor.surface, { 'text/plain': script })
    await editor.type(' And ')
    expect.soft(await editor.saved()).toBe(`${script} And End.`)
  }
})

test('a script takes the place of the speech that is selected', async ({ editor, page }) => {
  const script = 'INT. HALL \n\nANNE\nYes.'
  await editor.load('Go.\n\nTOM\nNo.\nNever.\n\nEnd')
  await page.getByText('TOM', { exact: true }).click()
  await editor.type('{Home}{Shift+ArrowDown}{Shift+ArrowDown}{Shift+End}')
  await pasteInto(editor.surface, { 'text/plain': script })
  expect(await editor.saved()).toBe(`Go.\n\n${script}\n\nEnd`)
  // One undo has to take back the deletion and the paste together.
  await editor.type('{Control+z}')
  expect(await editor.saved()).toBe('Go.\n\nTOM\nNo.\nNever.\n\nEnd')
})

test('copied elements take the place of those that are selected', async ({ editor, page }) => {
  const [hall, tom, anne] = ['INT. HALL #1#\n\nGo.', 'TOM\nNo.', 'ANNE\nYes.\nNow.']
  const script = [hall, tom, anne, 'End.'].join('\n\n')
  // The second click holds Shift and so stretches the selection from the start of the first line.
  // It may land anywhere in its line, and Shift+End makes up for that.
  const select = async (from: string, to: string) => {
    await page.getByText(from, { exact: true }).click()
    await editor.type('{Home}')
    await page.getByText(to, { exact: true }).click({ modifiers: ['Shift'] })
    await editor.type('{Shift+End}')
  }
  // Copied lines, the lines they replace, and the elements that have to be left. A name stays when
  // just its speech is selected: TOM over Yes. and Now. leaves ANNE with the two blanks of an
  // empty speech. A line that is left of a speech whose name is replaced joins what was pasted:
  // TOM over ANNE and Yes. gives TOM, No. and Now. A heading that is replaced takes its number
  // with it.
  const cases: [copied: [string, string], over: [string, string], then: string[]][] = [
    [
      ['TOM', 'No.'],
      ['ANNE', 'Now.'],
      [hall!, tom!, tom!, 'End.'],
    ],
    [
      ['TOM', 'No.'],
      ['ANNE', 'End.'],
      [hall!, tom!, tom!],
    ],
    [
      ['TOM', 'Now.'],
      ['INT. HALL', 'INT. HALL'],
      [tom!, anne!, 'Go.', tom!, anne!, 'End.'],
    ],
    [
      ['TOM', 'No.'],
      ['Yes.', 'Now.'],
      [hall!, tom!, 'ANNE\n  ', tom!, 'End.'],
    ],
    [
      ['INT. HALL', 'Go.'],
      ['TOM', 'Now.'],
      [hall!, hall!, 'End.'],
    ],
    [
      ['TOM', 'Now.'],
      ['TOM', 'Now.'],
      [hall!, tom!, anne!, 'End.'],
    ],
    [
      ['No.', 'Yes.'],
      ['No.', 'Yes.'],
      [hall!, tom!, anne!, 'End.'],
    ],
    [
      ['Go.', 'Go.'],
      ['TOM', 'No.'],
      [hall!, 'Go.', anne!, 'End.'],
    ],
    [
      ['TOM', 'No.'],
      ['ANNE', 'Yes.'],
      [hall!, tom!, `${tom}\nNow.`, 'End.'],
    ],
    [
      ['TOM', 'TOM'],
      ['ANNE', 'Yes.'],
      [hall!, tom!, 'TOM\nNow.', 'End.'],
    ],
    [
      ['INT. HALL', 'No.'],
      ['Now.', 'End.'],
      [hall!, tom!, 'ANNE\nYes.', hall!, tom!],
    ],
  ]
  for (const [copied, over, then] of cases) {
    await editor.load(script)
    await select(...copied)
    await editor.type('{ControlOrMeta+c}')
    await select(...over)
    await editor.type('{ControlOrMeta+v}')
    expect.soft(await editor.saved(), `${copied} over ${over}`).toBe(then.join('\n\n'))
    await editor.type('{ControlOrMeta+z}')
    expect.soft(await editor.saved()).toBe(script)
  }

  // As with whole lines elsewhere, nothing of the next speech is meant.
  await editor.load(script)
  await select('Go.', 'Go.')
  await editor.type('{ControlOrMeta+c}')
  await page.getByText('TOM', { exact: true }).click()
  await editor.type('{Home}{Shift+ArrowDown}{Shift+ArrowDown}{ControlOrMeta+v}')
  expect(await editor.saved()).toBe([hall, 'Go.', anne, 'End.'].join('\n\n'))
})

test('a line that is pasted alone is what it would be if it were typed', async ({ editor }) => {
  // The words typed behind the paste may change how the line is saved: CUT TO:, LATE no longer
  // ends in TO: and needs the sign >. Behind === they begin the next line, in front of Two.
  const cases: [line: string, then: string][] = [
    ['INT. HALL - DAY', 'One\n\nINT. HALL - DAY, LATE \n\nTwo'],
    ['CUT TO:', 'One\n\n> CUT TO:, LATE\n\nTwo'],
    ['===', 'One\n===\n, LATETwo'],
    ['She goes', 'One\nShe goes, LATE\nTwo'],
  ]
  for (const [line, then] of cases) {
    for (const html of ['', `<p>${line}</p>`]) {
      await editor.load('One\n\nTwo')
      await editor.focus(6)
      await pasteInto(editor.surface, { 'text/plain': line, 'text/html': html })
      await editor.type(', LATE')
      expect.soft(await editor.saved(), line).toBe(then)
    }
  }
})

test('words that are copied with a blank are pasted with it', async ({ editor }) => {
  await editor.load('She leaves.')
  // Behind She, whose own blank stays to the right of the pasted word. The no-break space in front
  // of now is saved as a plain blank.
  await editor.focus(4)
  const copied = '<span><span>&nbsp;</span>now</span>'
  await pasteInto(editor.surface, { 'text/plain': ' now', 'text/html': copied })
  expect(await editor.saved()).toBe('She now leaves.')
})

test('lines that an entry breaks within a paragraph stay lines, but for a heading', async ({
  editor,
  page,
}) => {
  const copied = '<p data-pm-slice="1 1 []">Red<br>and <b>blue</b><br><br>End</p>'
  // In action the empty line stays empty; in a speech it is saved as two blanks, which keep End
  // spoken. A heading is one line, so breaks become blanks, two of them in front of End, and the
  // bold is lost.
  const cases: [line: string, then: string][] = [
    ['Go.', 'Go.Red\nand **blue**\n\nEnd\n\nTOM\nHi.\n\n# Act'],
    ['Hi.', 'Go.\n\nTOM\nHi.Red\nand **blue**\n  \nEnd\n\n# Act'],
    ['Act', 'Go.\n\nTOM\nHi.\n\n# ActRed and blue  End'],
  ]
  for (const [line, then] of cases) {
    await editor.load('Go.\n\nTOM\nHi.\n\n# Act')
    await page.getByText(line, { exact: true }).click()
    await editor.type('{End}')
    await pasteInto(editor.surface, { 'text/html': copied, 'text/plain': 'Red\nand blue\n\nEnd' })
    expect.soft(await editor.saved()).toBe(then)
  }
})

test('code that is copied from a document keeps its lines', async ({ editor }) => {
  const code = 'if x:\n    y()'
  const html = `<p data-pm-slice="0 0 []">Run:</p><pre><code>${code}</code></pre><p>Done.</p>`
  await editor.load('')
  await pasteInto(editor.surface, { 'text/html': html, 'text/plain': `Run:\n\n${code}\n\nDone.` })
  expect(await editor.saved()).toBe(`Run:\n${code}\nDone.`)
})

test('what is pasted into a cell takes no word, and cells keep their columns', async ({
  editor,
}) => {
  // x reaches over two rows, so the second row gets an empty first cell and z stays in the second
  // column. Closing tags are left out, which HTML allows.
  const cells = '<table><tr><th rowspan="2">x<th>y<tr><td>z</table>'
  // The list goes into the cell, with its items joined by a blank: ax y. The table is laid over
  // the cells from the clicked one on, so a and b give way and a row is added.
  const cases: [copied: Record<string, string>, then: string][] = [
    [{ 'text/html': '<ul><li>x<li>y</ul>' }, 'ax y\tb'],
    [{ 'text/html': cells }, 'x\ty\n \tz'],
  ]
  for (const [copied, then] of cases) {
    await editor.load('a\tb')
    await editor.surface.getByRole('cell', { name: 'a', exact: true }).click()
    await editor.type('{End}')
    await pasteInto(editor.surface, copied)
    expect.soft(await editor.saved()).toBe(then)
  }
  for (const [copied, then] of [
    [cells, 'x\ty\n \tz'],
    ['<table><tr><td>x<td>y<tr><td><p>a<p>b<td>c</table>', 'x\ty\na b\tc'],
  ] as const) {
    await editor.load('')
    await pasteInto(editor.surface, { 'text/html': copied })
    expect.soft(await editor.saved()).toBe(then)
  }
})

test('a whole speech is moved to where the caret is', async ({ editor }) => {
  const speech = 'ANNE\n(softly)\nYes.'
  const cut = async () => {
    await editor.load(`${speech}\n\nShe goes.\n\nINT. HALL\n\nEnd`)
    await editor.type('{Control+Home}{Shift+ArrowDown}{Shift+ArrowDown}{Shift+End}')
    // The event is made by hand, so that the data the editor writes can be read back and handed to
    // pasteInto after other keys.
    return editor.surface.evaluate((surface) => {
      const clipboardData = new DataTransfer()
      surface.dispatchEvent(new ClipboardEvent('cut', { clipboardData, cancelable: true }))
      const { types } = clipboardData
      return Object.fromEntries(types.map((type) => [type, clipboardData.getData(type)]))
    })
  }
  // The keys lead from where the cut left the caret to the new place; without keys, the speech
  // goes back to where it came from.
  const cases: [keys: string, then: string][] = [
    ['', `${speech}\n\nShe goes.\n\nINT. HALL \n\nEnd`],
    ['{Control+End}{Home}', `She goes.\n\nINT. HALL \n\n${speech}\n\nEnd`],
    [
      '{Control+End}{Home}{ArrowLeft}{ArrowLeft}{Home}',
      `She goes.\n\n${speech}\n\nINT. HALL \n\nEnd`,
    ],
    ['{Control+End}\n', `She goes.\n\nINT. HALL \n\nEnd\n\n${speech}`],
  ]
  for (const [keys, then] of cases) {
    const copied = await cut()
    await editor.type(keys)
    await pasteInto(editor.surface, copied)
    expect.soft(await editor.saved(), keys).toBe(then)
  }
})

test('lines that are moved whole go above another line', async ({ editor, page }) => {
  const [hall, car] = ['INT. HALL #3#\n\nGo.', 'INT. CAR #4#\n\nMore.']
  const script = `${hall}\n\nTOM\nOne.\n~Two.\n\n${car}`
  const scene = '{Home}{Shift+ArrowDown}{Shift+ArrowDown}{Shift+End}'
  const spoken = '{Home}{Shift+ArrowDown}{Shift+End}'
  // Two. has four letters, so the fifth step crosses the border into the next element, of which
  // nothing may be lost.
  const untilNext = `{Home}${'{Shift+ArrowRight}'.repeat(5)}`
  // Taken out of the speech, ~Two. loses its sign; moved within the speech, it keeps it. A heading
  // travels with its number, and the first 13 characters of hall are just INT. HALL #3#. When its
  // lines are all moved away, TOM stays with an empty speech.
  const cases: [line: string, keys: string, place: string, then: string][] = [
    ['More.', '', 'TOM', `${hall}\nMore.\n\nTOM\nOne.\n~Two.\n\nINT. CAR #4#`],
    ['Go.', '', 'INT. CAR', `INT. HALL #3#\n\nTOM\nOne.\n~Two.\n\nGo.\n\n${car}`],
    ['INT. CAR', '', 'TOM', `${hall}\n\nINT. CAR #4#\n\nTOM\nOne.\n~Two.\n\nMore.`],
    [
      'INT. HALL',
      '',
      'More.',
      `Go.\n\nTOM\nOne.\n~Two.\n\nINT. CAR #4#\n\n${hall.slice(0, 13)}\n\nMore.`,
    ],
    ['One.', '', 'Go.', `INT. HALL #3#\n\nOne.\nGo.\n\nTOM\n~Two.\n\n${car}`],
    ['One.', '', 'Two.', script],
    ['One.', spoken, 'More.', `${hall}\n\nTOM\n  \n\nINT. CAR #4#\n\nOne.\nTwo.\nMore.`],
    ['One.', spoken, 'INT. CAR', `${hall}\n\nTOM\n  \n\nOne.\nTwo.\n\n${car}`],
    ['Two.', untilNext, 'One.', `${hall}\n\nTOM\n~Two.\nOne.\n\n${car}`],
    ['Two.', untilNext, 'TOM', `${hall}\nTwo.\n\nTOM\nOne.\n\n${car}`],
    ['INT. HALL', scene, 'INT. CAR', `TOM\nOne.\n~Two.\n\n${hall}\n\n${car}`],
  ]
  for (const [line, keys, place, then] of cases) {
    await editor.load(script)
    await page.getByText(line, { exact: true }).click({ clickCount: keys ? 1 : 3 })
    await editor.type(`${keys}{ControlOrMeta+x}`)
    await page.getByText(place, { exact: true }).click()
    await editor.type('{Home}{ControlOrMeta+v}')
    expect.soft((await editor.saved()).trim(), `${line} above ${place}`).toBe(then)
    // One undo for the paste and one for the cut.
    await editor.type('{ControlOrMeta+z}{ControlOrMeta+z}')
    expect.soft(await editor.saved()).toBe(script)
  }
})

test('what is cut from a speech on into the next scene is pasted back as it was', async ({
  editor,
  page,
}) => {
  const script = 'TOM\nOne.\n\nINT. CAR #4#\n\nMore.\n\n===\n\nMARY ^\nTwo.\n\nEnd.'
  await editor.load(script)
  // The script is loaded once, so each round works on what the round before pasted back, and a
  // fault would carry over.
  for (const [from, to] of ['One. More.', 'One. Two.', 'TOM MARY', 'More. End.'].map((lines) =>
    lines.split(' '),
  )) {
    await page.getByText(from!, { exact: true }).click()
    await page.getByText(to!, { exact: true }).click({ modifiers: ['Shift'] })
    await editor.type('{ControlOrMeta+x}{ControlOrMeta+v}')
    expect.soft(await editor.saved(), `${from} to ${to}`).toBe(script)
  }
})

test('scenes and speeches that are pasted behind the words of an element go below it', async ({
  editor,
  page,
}) => {
  const [tom, car, mary, ann] = ['TOM\nOne.', 'INT. CAR #4#', 'MARY ^\nTwo.', 'ANN\nThree.']
  const script = [tom, car, 'More.', mary, ann].join('\n\n')
  const more = [car, 'More.', `${mary}!`]
  // The empty position clicks the middle of the line's box, and as the rows from One. expect none
  // of its letters, the copy starts behind them. At x 1 it starts in front, and then One. comes
  // along and joins Three.
  const cases: [from: string, position: object, place: string, then: string[]][] = [
    ['One.', {}, 'Three.', [tom, car, 'More.', mary, ann, ...more]],
    ['One.', {}, 'ANN', [tom, car, 'More.', mary, ann, ...more]],
    ['More.', {}, 'INT. CAR', [tom, car, `${mary}!`, 'More.', mary, ann]],
    ['More.', {}, 'One.', [tom, `${mary}!`, car, 'More.', mary, ann]],
    ['MARY', { position: { x: 1, y: 8 } }, 'Three.', [tom, car, 'More.', mary, ann, `${mary}!`]],
    [
      'One.',
      { position: { x: 1, y: 8 } },
      'Three.',
      [tom, car, 'More.', mary, `${ann}One.`, ...more],
    ],
  ]
  for (const [from, position, place, then] of cases) {
    await editor.load(script)
    await page.getByText(from, { exact: true }).click(position)
    await page.getByText('Two.', { exact: true }).click({ modifiers: ['Shift'] })
    await editor.type('{ControlOrMeta+c}')
    await page.getByText(place, { exact: true }).click()
    // What is typed next belongs to what was pasted, and not to the next name.
    await editor.type('{ControlOrMeta+v}!')
    expect.soft(await editor.saved(), `${from} behind ${place}`).toBe(then.join('\n\n'))
  }
})

test('text from another program goes below a name or heading, and writing goes on behind it', async ({
  editor,
  page,
}) => {
  const script = 'INT. BAR #1#\n\nRain.\n\nANN\nYes.\n\nCUT TO:\n\nEnd'
  const cases: [place: string, text: string, below: string][] = [
    ['INT. BAR{End}', 'Go.\n\nZED\nHi.', 'INT. BAR #1#\n\n'],
    ['ANN{End}', 'ZED\nHi.', 'Yes.\n\n'],
    ['CUT TO:{End}', 'ZED\nHi.', 'CUT TO:\n\n'],
    ['Rain.{Home}', 'Go.\n\nStay.', 'INT. BAR #1#\n\n'],
  ]
  for (const [place, text, below] of cases) {
    // Cuts in front of the brace, which stays with the key: INT. BAR{End} gives INT. BAR and
    // {End}.
    const [line, key] = place.split(/(?=\{)/)
    await editor.load(script)
    await page.getByText(line!, { exact: true }).click()
    await editor.type(key!)
    await pasteInto(editor.surface, { 'text/plain': text })
    await editor.type('!')
    // At the end of a line the pasted text stands alone and needs an empty line behind it. In
    // front of Rain. its last line joins the old one, as Stay.!Rain., and no line end is added.
    const then = script.replace(below, `${below}${text}!${key === '{End}' ? '\n\n' : ''}`)
    expect.soft(await editor.saved(), place).toBe(then)
  }
})

test('a name or heading takes the place of another', async ({ editor, page }) => {
  const script = 'INT. HALL #1#\n\nBOB\nYes.\n\nEXT. ROAD #2#'
  const replace = async (place: string) => {
    await editor.load(script)
    await page.getByText(place, { exact: true }).click({ clickCount: 3 })
  }
  await replace('INT. HALL')
  await editor.type('{ControlOrMeta+c}')
  await replace('EXT. ROAD')
  await editor.type('{ControlOrMeta+v}')
  // The number #2# stays, although the copied heading had #1#: just the title is replaced.
  expect(await editor.saved()).toBe(script.replace('EXT. ROAD', 'INT. HALL'))

  for (const [place, line] of [
    ['BOB', 'ANNE'],
    ['EXT. ROAD', 'EXT. LAKE'],
  ] as const) {
    await replace(place)
    await pasteInto(editor.surface, { 'text/plain': `${line}\r\n` })
    expect.soft(await editor.saved(), line).toBe(script.replace(place, line))
  }
})

test('the rest of a speech that is pasted behind a name or heading is action', async ({
  editor,
  page,
}) => {
  const speech = 'ANNA\nFirst.\nSecond.\n\nSnow.'
  for (const [place, element] of [
    ['BOB', 'BOB\nYes.'],
    ['INT. HALL', 'INT. HALL #1#'],
  ] as const) {
    await editor.load(`${speech}\n\n${element}`)
    await page.getByText('First.', { exact: true }).click()
    await editor.type('{Home}{ArrowRight}')
    await page.getByText('Snow.', { exact: true }).click({ modifiers: ['Shift'] })
    await editor.type('{ControlOrMeta+c}')
    await page.getByText(place, { exact: true }).click()
    await editor.type('{End}{ControlOrMeta+v}{Enter}End.')
    // The lines go below the whole speech of BOB, not between the name and Yes., and the typed
    // End. continues them as action.
    const pasted = 'irst.\nSecond.\nSnow.\nEnd.'
    expect.soft(await editor.saved(), place).toBe(`${speech}\n\n${element}\n\n${pasted}`)
  }
})

test('spoken lines stay lines behind a heading', async ({ editor, page }) => {
  const speech = 'ANNA\nOne.\nTwo.\nThree.'
  await editor.load(`${speech}\n\nINT. BAR: #1#`)
  await page.getByText('One.', { exact: true }).click()
  await editor.type('{Home}{Shift+ArrowDown}{Shift+ArrowDown}{Shift+End}{ControlOrMeta+c}')
  await page.getByText('INT. BAR').click()
  await editor.type('{End}{ControlOrMeta+v}')
  // The first line joins the title, in front of the number; the others, which a title cannot hold,
  // become action below.
  expect(await editor.saved()).toBe(`${speech}\n\nINT. BAR:One. #1#\n\nTwo.\nThree.`)
})

test('a part of a speech is pasted as words, as speech and as action', async ({ editor, page }) => {
  const speech = 'ANNA\n~One.\nTwo.\n\nSnow.'
  const element = 'INT. BAR #1#\n\nBOB\nYes.'
  // One letter is taken as a word and joins the name or the title: BOB becomes BOBO. Whole lines
  // stay speech, with the ~ of the sung one, and stand above Yes. A second step down reaches
  // Snow., which goes below the speech as action.
  const cases: [select: string, to: string, key: string, then: string][] = [
    ['{Shift+ArrowRight}', 'BOB', '{End}', 'INT. BAR #1#\n\nBOBO\nYes.'],
    ['{Shift+ArrowRight}', 'INT. BAR', '{End}', 'INT. BARO #1#\n\nBOB\nYes.'],
    ['{Shift+ArrowDown}{Shift+End}', 'BOB', '{End}', 'INT. BAR #1#\n\nBOB\n~One.\nTwo.\nYes.'],
    [
      '{Shift+ArrowDown}{Shift+ArrowDown}{Shift+End}',
      'Yes.',
      '{Home}',
      'INT. BAR #1#\n\nBOB\n~One.\nTwo.\nYes.\n\nSnow.',
    ],
  ]
  for (const [select, to, key, then] of cases) {
    await editor.load(`${speech}\n\n${element}`)
    await page.getByText('One.', { exact: true }).click()
    await editor.type(`{Home}${select}{ControlOrMeta+c}`)
    await page.getByText(to, { exact: true }).click()
    await editor.type(`${key}{ControlOrMeta+v}`)
    expect.soft(await editor.saved(), `${select} to ${to}`).toBe(`${speech}\n\n${then}`)
  }
})

test('a speech or a scene that is pasted among spoken words goes below them', async ({
  editor,
  page,
}) => {
  const pieces = ['TOM\nOne.', 'INT. HALL #1#\n\nShe goes.\n\nTOM\nOne.', 'She goes.\n\nTOM\nOne.']
  const mary = 'MARY\nBeer is ready!\nNow.'
  for (const piece of pieces) {
    // The start, the inside and the end of the first spoken line lead to the same result, so the
    // speech is not cut in two even with the caret within Beer.
    for (const place of ['{Home}', '{Home}{ArrowRight}', '{End}']) {
      const script = `${piece}\n\n${mary}\n\nEnd`
      const then = `${piece}\n\n${mary}\n\n${piece}\n\nEnd`
      const goTo = async () => {
        await editor.load(script)
        await page.getByText('Beer').click()
        await editor.type(place)
      }
      await editor.load(script)
      await page.getByText('One.').click()
      await editor.type('{End}{Control+Shift+Home}{ControlOrMeta+c}')
      await goTo()
      await editor.type('{ControlOrMeta+v}')
      expect.soft(await editor.saved(), `${piece} at ${place}`).toBe(then)
      await editor.type('{ControlOrMeta+z}')
      expect.soft(await editor.saved()).toBe(script)

      if (piece === pieces[0]) continue
      await goTo()
      await pasteInto(editor.surface, { 'text/plain': piece })
      expect.soft(await editor.saved(), `the text of ${piece} at ${place}`).toBe(then)
    }
  }

  await editor.load('TOM\nOne.\n\nMARY\nBeer is ready!')
  await editor.type('{Control+Home}{Shift+ArrowDown}{Shift+End}')
  await page.getByText('One.').hover({ position: { x: 10, y: 8 } })
  await page.mouse.down()
  // Two moves, because a browser may need more than one before it sends the drag events that a
  // drop relies on.
  for (const x of [40, 41]) await page.getByText('Beer').hover({ position: { x, y: 8 } })
  await page.mouse.up()
  expect(await editor.saved()).toBe('MARY\nBeer is ready!\n\nTOM\nOne.')
})

test('a script is copied out and pasted in as Fountain', async ({ editor }) => {
  // Holds what could be misread on the way in: escaped asterisks, a backslash before an n, two
  // runs of two empty lines, and a line with Title: that is no title page because it does not come
  // first.
  const script =
    '# Act\n\nINT. KITCHEN - DAY #1#\n\nIt is **late**. \\*Very\\*, C:\\new.\n\n\nMARY ^\n(softly)\nHello.\n\nCUT TO:\n\nTitle: none\n\n\nMore.'
  const pasteText = (text: string) => pasteInto(editor.surface, { 'text/plain': text })
  const copied = () =>
    editor.surface.evaluate((surface) => {
      const clipboardData = new DataTransfer()
      surface.dispatchEvent(new ClipboardEvent('copy', { clipboardData, cancelable: true }))
      return clipboardData.getData('text/plain')
    })

  await editor.load('')
  await pasteText(script.replaceAll('\n', '\r\n'))
  expect(await editor.saved()).toBe(script)
  await editor.type('{Control+a}')
  expect((await copied()).trimEnd()).toBe(script)
  // What was copied is still selected, so this takes the place of the whole script.
  await pasteText('INT. HALL\n\nANNE\nYes.')
  expect(await editor.saved()).toBe('INT. HALL \n\nANNE\nYes.')

  await editor.load('a\tb\nc\td\ne\tf')
  await editor.surface.getByRole('cell', { name: 'a', exact: true }).click()
  await editor.type('{Shift+ArrowDown}{Shift+ArrowRight}')
  expect(await copied()).toBe('a\tb\nc\td')

  await editor.load('One two')
  await editor.focus(5)
  await pasteText('a\nb\n\nINT. HALL\n\nc')
  expect(await editor.saved()).toBe('One a\nb\n\nINT. HALL \n\nctwo')

  await editor.load('MARY\nHello you')
  // MARY runs from 2 to 6 and Hello starts at 8, so 12 is behind Hell.
  await editor.focus(12)
  await pasteText('a\nb')
  expect(await editor.saved()).toBe('MARY\nHella\nbo you')

  for (const first of ['INT. HALL ', 'She goes.', 'JOHN\nNo.']) {
    const more = `${first}\n\nANNE\nYes.\n\nEnd`
    await editor.load('')
    // The last line end leaves an empty line below Hello. The paste must neither leave it behind
    // nor let She goes. become part of the speech.
    await editor.type('MARY\nHello\n')
    await pasteText(more)
    expect(await editor.saved()).toBe(`MARY\nHello\n\n${more}`)
  }
})

test('a part of a speech that is moved or copied loses no line', async ({ editor, page }) => {
  const script = 'She waits.\n\nBEN\nIs it late?\n\nThey leave.\n\nANNA\nYes.\n\nMore.'
  const [down, right] = ['{Shift+ArrowDown}', '{Control+Shift+ArrowRight}']
  // Three steps down lead from Is it late? past the name ANNA to the start of Yes., which is left
  // without its speaker and joins BEN. The ! is typed behind the paste and in front of the old
  // line, which shows where the caret is.
  const cases: [from: string, select: string, to: string, then: string][] = [
    [
      'Is it late?',
      `${down.repeat(3)}{Control+x}`,
      'She waits.',
      'Is it late?\nThey leave.\n\nANNA\n  \n\n!She waits.\n\nBEN\nYes.\n\nMore.',
    ],
    [
      'She waits.',
      `${down}${right.repeat(3)}{Control+c}`,
      'More.',
      `${script.slice(0, -5)}She waits.\n\nBEN\nIs\n\n!More.`,
    ],
  ]
  for (const [from, select, to, then] of cases) {
    await editor.load(script)
    await page.getByText(from, { exact: true }).click()
    await editor.type(`{Home}${select}`)
    await page.getByText(to, { exact: true }).click()
    await editor.type('{Home}{Control+v}!')
    const saved = await editor.saved()
    expect.soft(saved).toBe(then)
    // The saved text has to read back as the same elements, the name with an empty speech and the
    // line with ! among them.
    await editor.load(saved)
    expect.soft(await editor.saved()).toBe(saved)
  }
})

test('a selection that ends in a name goes above the element before which it is pasted', async ({
  editor,
  page,
}) => {
  for (const element of ['INT. CAR #3#', 'CUT TO:', '# Act']) {
    const script = `He leaves.\n\nTOM\nWhat?\n\n${element}\n\nEnd`
    await editor.load(script)
    await page.getByText('He leaves.', { exact: true }).click()
    // Ten letters of He leaves., one step over the border and three for TOM make 14, so What? is
    // not copied and TOM comes with an empty speech.
    await editor.type(`{Home}${'{Shift+ArrowRight}'.repeat(14)}{ControlOrMeta+c}`)
    await page.getByText(element.replace(/# | #.*/, '')).click()
    await editor.type('{Home}{ControlOrMeta+v}')
    const copied = 'He leaves.\n\nTOM\n  \n\n'
    expect.soft(await editor.saved()).toBe(script.replace(element, copied + element))
  }
})

test('a selection that ends within a name is pasted before a heading', async ({ editor, page }) => {
  await editor.load('TOM\nWhat?\n\nANNA\nYes.\n\n# Act')
  await page.getByText('What?', { exact: true }).click()
  // ArrowLeft lets go of the selection at its left edge, in front of t?. The five steps that
  // follow take t, ?, the border, A and N.
  await editor.type(`{End}${'{Shift+ArrowLeft}'.repeat(2)}{ArrowLeft}`)
  await editor.type(`${'{Shift+ArrowRight}'.repeat(5)}{ControlOrMeta+c}`)
  await page.getByText('Act', { exact: true }).click()
  await editor.type('{Home}{ControlOrMeta+v}')
  expect(await editor.saved()).toMatch(/ANNA\nYes\.\n+t\?\n\nAN\n {2}\n\n# Act$/)
})

test('lines that end in bold words are pasted before a line that cannot be bold', async ({
  editor,
  page,
}) => {
  // With words in front of them, the scene heading and the transition no longer read as such, so
  // the save puts a point or > before them, and the bold is gone.
  for (const [element, joined] of [
    ['INT. CAR', '.Very lateINT. CAR'],
    ['CUT TO:', '> Very lateCUT TO:'],
    ['# Act', '# Very lateAct'],
  ] as const) {
    await editor.load(`He leaves.\n\nVery **late**.\n\n${element}\n\nEnd`)
    await page.getByText('He leaves.', { exact: true }).click()
    await editor.type(`{Home}${'{Shift+ArrowRight}'.repeat(21)}{ControlOrMeta+c}`)
    await page.getByText(element.replace('# ', '')).click()
    await editor.type('{Home}{ControlOrMeta+v}')
    const lines = (await editor.saved()).split(/ ?\n+/)
    expect.soft(lines).toEqual(['He leaves.', 'Very **late**.', 'He leaves.', joined, 'End'])
  }
})

test('notes and songs stay in what is moved into a boneyard', async ({ editor, page }) => {
  await editor.load('/*\nCut.\n*/\n\nTOM\n~La la. [[Slowly]]\n\nSnow. [[Wet]]')
  // Both rounds paste at the very top, so the speech, which is moved second, ends up above Snow.
  // In the boneyard the signs for song and note are written out as characters.
  for (const [line, select] of [
    ['Snow.', '{Shift+End}'],
    ['TOM', '{Shift+ArrowDown}{Shift+End}'],
  ] as const) {
    await page.getByText(line).click()
    await editor.type(`{Home}${select}{ControlOrMeta+x}`)
    await page.getByText('Cut.').click()
    await editor.type('{Control+Home}{ControlOrMeta+v}')
  }
  expect(await editor.saved()).toContain('/*\nTOM\n~La la. [[Slowly]]\nSnow. [[Wet]]Cut.\n*/')
})

test('lines of a boneyard are pasted into a speech and a name', async ({ editor, page }) => {
  // In the second row the copy starts behind the C: ut. is three characters, the line end one and
  // This four, eight in all. In a name the line end becomes a blank, and with small letters in it
  // the name needs the @.
  const cases: [above: string, line: string, then: string][] = [
    ['Bad.\n\n', 'Two.', 'TOM\nOne.\nad.\nTwo.\n\n\n/*\nCut\n*/'],
    ['', 'TOM', '@ut. ThisTOM\nOne.\nTwo.'],
  ]
  for (const [above, line, then] of cases) {
    const script = `${above}/*\nCut.\nThis.\n*/\n\n`
    await editor.load(`${script}TOM\nOne.\nTwo.`)
    const select = '{Shift+ArrowRight}'.repeat(8)
    await editor.type(`{Control+Home}{ArrowRight}${select}{Control+c}`)
    await page.getByText(line, { exact: true }).click()
    await editor.type('{Home}{Control+v}')
    expect.soft(await editor.saved()).toBe(script + then)
  }
})

test('what is deleted up to the next element leaves that as it is', async ({ editor, page }) => {
  // The number is how many steps the selection takes from the start of the line. From There., 7 is
  // six characters and the border, so the heading is touched but none of it selected; 9 takes IN
  // as well, and the rest needs a point to stay a heading: .T. CAR. From MARY, 16 is four, three
  // and six characters with a border after each. Typed over the title, EXT. SEA keeps the number
  // #3#.
  const cases: [from: string, selected: number, keys: string, kept: string][] = [
    ['There.', 7, '{Delete}', 'MARY\nHi.\n\nINT. CAR #3#'],
    ['There.', 7, '{ControlOrMeta+x}x', 'MARY\nHi.\n\n.xINT. CAR #3#'],
    ['There.', 7, 'x', 'MARY\nHi.\nx\n\nINT. CAR #3#'],
    ['There.', 9, '{Enter}', 'MARY\nHi.\n  \n\n.T. CAR #3#'],
    ['Hi.', 11, '{Backspace}x', 'MARY\nx\n\nINT. CAR #3#'],
    ['MARY', 16, '{Delete}', 'INT. CAR #3#'],
    ['There.', 15, 'x', 'MARY\nHi.\nx'],
    ['INT. CAR', 9, 'EXT. SEA', 'MARY\nHi.\nThere.\n\nEXT. SEA #3#'],
    ['There.', 7, '{ControlOrMeta+/}', 'MARY\nHi.\n\n/*\nThere.\n*/\n\nINT. CAR #3#'],
  ]
  for (const [from, selected, keys, kept] of cases) {
    const script = 'MARY\nHi.\nThere.\n\nINT. CAR #3#\n\nEnd'
    await editor.load(script)
    await page.getByText(from, { exact: true }).click()
    await editor.type(`{Home}${'{Shift+ArrowRight}'.repeat(selected)}${keys}`)
    expect.soft((await editor.saved()).trim(), `${from} ${keys}`).toBe(`${kept}\n\nEnd`)
    await editor.type('{ControlOrMeta+z}{ControlOrMeta+z}')
    expect.soft(await editor.saved()).toBe(script)
  }
})

test('lines that are dragged leave the other speeches whole, and no empty one', async ({
  editor,
  page,
}) => {
  // Let us go. is ten characters, so eleven steps reach the name TOM below, which must
  // nevertheless stay with Oh.
  const cases: [line: string, keys: string, then: string][] = [
    [
      'Let us go.',
      '{Shift+ArrowRight}'.repeat(11),
      'ANNE\nYes.\n\nTOM\nOh.\n\nLet us go.\nThey leave.',
    ],
    [
      'ANNE',
      '{Shift+ArrowDown}{Shift+ArrowDown}{Shift+End}',
      'TOM\nOh.\n\nANNE\nYes.\nLet us go.\n\nThey leave.',
    ],
  ]
  for (const [text, keys, then] of cases) {
    await editor.load('ANNE\nYes.\nLet us go.\n\nTOM\nOh.\n\nThey leave.')
    const line = page.getByText(text)
    await line.click()
    await editor.type(`{Home}${keys}`)
    await line.hover({ position: { x: 20, y: 10 } })
    await page.mouse.down()
    for (const x of [1, 2]) await page.getByText('They leave.').hover({ position: { x, y: 10 } })
    await page.mouse.up()
    expect.soft(await editor.saved()).toBe(then)
    await expect.soft(editor.surface.locator('[data-type=character]')).toHaveCount(2)
  }
})

test('a speech that is dragged away leaves a blank line between the paragraphs', async ({
  editor,
  page,
}) => {
  await editor.load('Snow.\n\nANNE\nYes.\n\nRain.\nThey leave.')
  const line = page.getByText('Yes.')
  await page.getByText('ANNE').click()
  await editor.type('{Home}{Shift+ArrowDown}{Shift+End}')
  await line.hover({ position: { x: 10, y: 10 } })
  await page.mouse.down()
  for (const x of [1, 2]) await page.getByText('They leave.').hover({ position: { x, y: 10 } })
  await page.mouse.up()
  // The speech stood between Snow. and Rain.; with it gone, an empty line has to stay, or the two
  // would read as neighbouring lines of one paragraph.
  expect(await editor.saved()).toBe('Snow.\n\nRain.\n\nANNE\nYes.\n\nThey leave.')
})

test('lines that are dragged without their speaker are action, and a scene keeps its number', async ({
  editor,
  page,
}) => {
  const lines = 'Snow.\n\nINT. BAR #1#\n\n'
  // From its start, Let us go. is dragged along and leaves an empty spoken line, saved as two
  // blanks. From its end, just the border comes along, and it becomes an empty line above Snow.
  for (const [start, saved] of [
    ['{Home}', `ANNE\nYes.\n  \n\nLet us go.\n${lines}They leave.`],
    ['{End}', `ANNE\nYes.\nLet us go.\n\n\n${lines}They leave.`],
  ] as const) {
    await editor.load(`ANNE\nYes.\nLet us go.\n\n${lines}They leave.`)
    await page.getByText('Let us go.').click()
    await editor.type(start)
    await page.getByText('INT. BAR').click({ modifiers: ['Shift'] })
    await editor.type('{Shift+End}')
    await page.getByText('Snow.').hover({ position: { x: 20, y: 10 } })
    await page.mouse.down()
    for (const x of [1, 2]) await page.getByText('They leave.').hover({ position: { x, y: 10 } })
    await page.mouse.up()
    expect.soft(await editor.saved(), start).toBe(saved)
  }
})

test('a line of its own kind stays one when it is moved', async ({ editor }) => {
  for (const line of ['INT. HALL - DAY ', 'CUT TO:', '= Later', '# Act']) {
    await editor.load(`${line}\n\nOne.`)
    const before = await editor.saved()
    await editor.type('{Control+Home}{Shift+End}{Control+x}')
    expect.soft(await editor.saved()).not.toContain(line)
    await editor.type('{Control+v}')
    expect.soft(await editor.saved(), 'in its place').toBe(before)

    await editor.load(`${line}\n\nOne.`)
    await editor.type('{Control+Home}{Shift+End}{Control+x}{Control+End}\n\n{Control+v}')
    // Pasted on a line of its own at the end, the whole line has to bring its kind along, with the
    // sign = or # where it has one.
    expect.soft((await editor.saved()).split('\n').at(-1), 'below').toBe(line)

    await editor.load(`${line}\n\nOne.`)
    await editor.type('{Control+Home}{Shift+ArrowRight}{Control+c}{Control+End}\n\n{Control+v} b')
    // A single letter is just text: it must not make the last line a heading or a synopsis, so no
    // sign stands in front of it.
    expect.soft((await editor.saved()).split('\n').at(-1), 'a letter').toMatch(/^\w b$/)
  }
})
