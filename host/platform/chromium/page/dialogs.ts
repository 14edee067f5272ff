/*
 * Asks the user for files or for a path, and answers once the choice is made. Giving up is no
 * error: it yields an empty list or null.
 */
import { element, openOverlay } from './overlay'

/** The browser's file chooser is the system's own. */
export function chooseFiles(accept: string, multiple: boolean): Promise<File[]> {
  return new Promise((resolve) => {
    const input = element('input', { type: 'file', accept, multiple })
    input.onchange = input.oncancel = () => resolve([...(input.files ?? [])])
    input.click()
  })
}

let openDialog: HTMLDialogElement | undefined

export const closeDialog = (): void => openDialog?.close()

/** Stands in for a save dialog on a system that has no dialog program. */
export function askForPath(title: string, suggestion: string): Promise<string | null> {
  const input = element('input', {
    value: suggestion,
    required: true,
    spellcheck: false,
    dir: 'ltr',
  })
  // Being no submit button, it closes the dialog even while the required field is empty, and Enter
  // in the field saves.
  const cancel = element('button', { type: 'button' }, 'Cancel')
  const save = element('button', { value: 'save' }, 'Save')
  const form = element(
    'form',
    { method: 'dialog' },
    element('label', {}, title, input),
    cancel,
    save,
  )
  const dialog = element('dialog', {}, form)
  const overlay = openOverlay()
  overlay.append(dialog)
  cancel.onclick = () => dialog.close()
  dialog.onkeydown = dialog.onclick = (event: Event) => event.stopPropagation()
  dialog.showModal()
  openDialog = dialog

  return new Promise((resolve) => {
    // Save, Cancel, Escape and `closeDialog` all end here. Only submitting by the Save button sets
    // the value 'save', so the others give null.
    dialog.onclose = () => {
      overlay.host.remove()
      resolve(dialog.returnValue === 'save' ? input.value : null)
    }
  })
}
