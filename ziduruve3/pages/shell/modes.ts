/*
 * Picks the setup and the commands of an editor by the format of its text. Both modules are
 * imported on demand, so a page loads the code of just the mode it asks for.
 */
import type { Editor } from '@tiptap/core'
import type { EditorCommands } from '../../commands/editor'
import type { EditorCallbacks } from '../../commands/editorCallbacks'
import type { EditorSetup } from '../../setup/base'

type Mode = 'word' | 'screenplay' | 'latex'

type ModeModules = [
  { Setup: new () => EditorSetup },
  { Commands: new (editor: Editor, callbacks: EditorCallbacks) => EditorCommands },
]

/**
 * Functions, not promises: an import begins when its entry is called, and the pair then loads side
 * by side.
 */
const MODULES: Record<Mode, () => Promise<ModeModules>> = {
  word: () => Promise.all([import('../../setup/word'), import('../../commands/word')]),
  screenplay: () =>
    Promise.all([import('../../setup/screenplay'), import('../../commands/screenplay')]),
  latex: () => Promise.all([import('../../setup/latex'), import('../../commands/latex')]),
}

/**
 * Any format besides fountain and latex falls back to word.
 */
function modeOf(formatType: string): Mode {
  if (formatType === 'fountain') return 'screenplay'
  return formatType === 'latex' ? 'latex' : 'word'
}

/** The format alone picks the mode, whichever of the editor pages asks. */
export async function loadMode(formatType: string) {
  const [{ Setup }, { Commands }] = await MODULES[modeOf(formatType)]()
  return { Setup, Commands }
}
