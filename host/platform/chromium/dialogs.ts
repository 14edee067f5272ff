/*
 * Asks for files to open and for a path to save to. Saving tries the system's dialog programs in
 * turn and moves on only when one is not found; if none is left, or the browser is headless, the
 * page asks instead. Both ways read the answer with `typedPath`, but differ over a file that
 * already exists: the page asks again, while after a system dialog the extension is left off.
 */
import { existsSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, extname, join, resolve } from 'node:path'
import type { Dialogs } from '../desktopPlatform'
import { runPowerShell, runProgram } from '../system/programs'
import { isHeadless } from './browser'
import type { TopDocument } from './pageLink'

const MAC_SAVE_SCRIPT = `on run argv
  POSIX path of (choose file name with prompt (item 1 of argv) default name (item 2 of argv))
end run`

/**
 * Title and name come from the environment, so a quote or a `$` in them is not read as PowerShell.
 */
const WINDOWS_SAVE_SCRIPT = `Add-Type -AssemblyName System.Windows.Forms
  $dialog = New-Object System.Windows.Forms.SaveFileDialog
  $dialog.Title = $env:DIALOG_TITLE
  $dialog.FileName = $env:DIALOG_NAME
  $dialog.DefaultExt = [IO.Path]::GetExtension($env:DIALOG_NAME)
  $owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
  if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileName }`

function savePrograms(title: string, path: string, signal: AbortSignal): (() => Promise<string>)[] {
  // The macOS and Windows dialogs get the name without its folder; the Linux ones get the whole
  // path.
  const name = basename(path)
  if (process.platform === 'darwin') {
    return [() => runProgram('osascript', ['-e', MAC_SAVE_SCRIPT, '--', title, name], { signal })]
  }
  if (process.platform === 'win32') {
    return [
      () => runPowerShell(WINDOWS_SAVE_SCRIPT, { DIALOG_TITLE: title, DIALOG_NAME: name }, signal),
    ]
  }
  const zenity = ['--file-selection', '--save', '--confirm-overwrite']
  // These are functions, so that the second program starts only after the first was not found.
  return [
    () => runProgram('zenity', [...zenity, `--title=${title}`, `--filename=${path}`], { signal }),
    () => runProgram('kdialog', [`--title=${title}`, '--getsavefilename', path], { signal }),
  ]
}

/** What was typed, read as a shell and a save dialog would; `proposed` gives what it leaves out. */
export function typedPath(typed: string, proposed: string): string {
  // An absolute path stands by itself, a relative one starts from the proposed folder. `~` means
  // the home folder only when alone or before a slash, so `~journal.zip` is a plain name.
  const path = resolve(dirname(proposed), typed.trim().replace(/^~(?=$|\/)/, homedir()))
  if (statSync(path, { throwIfNoEntry: false })?.isDirectory())
    return join(path, basename(proposed))
  // The year in "Journal 31.12.2026" is no extension.
  return /\.[a-z]\w*$/i.test(path) ? path : path + extname(proposed)
}

/** The systems' dialogs do not add the extension, nor ask whether to replace the file that has it. */
function chosenPath(chosen: string, proposed: string): string {
  const path = typedPath(chosen, proposed)
  // If "My year" would become an existing "My year.zip", the user has agreed to no replacement of
  // that file, and "My year" is used.
  return path !== chosen && existsSync(path) ? chosen : path
}

async function askInPage(page: TopDocument, title: string, path: string): Promise<string | null> {
  let answer = await page.call('askForPath', title, path)
  let warnedOf: string | null = null
  while (answer) {
    const chosen = typedPath(answer, path)
    // The same path twice in a row means yes, replace it. A different one that exists gets a
    // warning of its own.
    if (chosen === warnedOf || !existsSync(chosen)) return chosen
    warnedOf = chosen
    answer = await page.call(
      'askForPath',
      `${basename(chosen)} already exists. Replace it?`,
      chosen,
    )
  }
  return null
}

/**
 * Takes a function because the dialogs are created before there is a window, and the document
 * changes with each load.
 */
export function createDialogs(currentPage: () => TopDocument | null | undefined): Dialogs {
  return {
    async open({ filters = [], multiple = false }) {
      const extensions = filters.flatMap((filter) => filter.extensions)
      // Extensions `zip` and `json` give `.zip,.json`; a single `*` among them lifts the
      // restriction.
      const accept = extensions.includes('*') ? '' : extensions.map((each) => `.${each}`).join()
      return (await currentPage()?.call('chooseFiles', accept, multiple)) ?? []
    },

    // The browser's own save picker gives no path, and creates the file at once.
    async save({ title = 'Save As', defaultPath = 'Untitled' }, closing) {
      const path = resolve(homedir(), defaultPath)
      for (const program of isHeadless ? [] : savePrograms(title, path, closing)) {
        try {
          const chosen = await program()
          // A program that ends well but prints nothing counts as cancelled.
          return chosen ? chosenPath(chosen, path) : null
        } catch (error) {
          // Each program reports a cancelled dialog by its exit status.
          if ((error as NodeJS.ErrnoException).code !== 'ENOENT') return null
        }
      }
      // Looked up only now, as the page may have changed while the programs were tried.
      const page = currentPage()
      if (!page) return null
      // The programs were given the signal itself; the page has to be told by a call.
      closing.addEventListener('abort', () => void page.call('closeDialog'))
      return askInPage(page, title, path)
    },
  }
}
