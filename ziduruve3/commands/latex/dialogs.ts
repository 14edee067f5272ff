/*
 * Asks the host for a dialog by sending an "open" message that names the dialog and the values it
 * starts with. The requests for formulas, images and links read those values from the selection,
 * while the others get them from the caller. Both kinds end in one of two senders, one for a
 * single value under the key "val" and one for two named values. Nothing here changes the
 * document.
 */
import type { LatexDialogs } from '@shared/frames/latex'
import { EditorCommands } from '../editor'

/** The requests by which the page's menus and views ask the host for a dialog. */
export abstract class LatexDialogCommands extends EditorCommands implements LatexDialogs {
  sendOpenTexDialog(): void {
    // Where no block formula is active the inline type is taken, even with no formula at the
    // selection; the dialog then starts empty.
    const type = this.editor.isActive('blockTex') ? 'blockTex' : 'inlineTex'
    this.openAttributeDialog(type.toLowerCase(), this.attribute(type, 'tex'))
  }

  sendOpenTexLabelDialog(): void {
    this.openAttributeDialog('mathlabel', this.attribute('blockTex', 'rawlabel'))
  }

  sendOpenImageDialog(): void {
    const options = this.attribute('image', 'attribute')
    this.open('image', ['src', this.attribute('image', 'src')], ['optionalArg', options])
  }

  sendOpenLinkDialog(): void {
    this.openAttributeDialog('a', this.attribute('link', 'href'))
  }

  openCommandDialog(command: string): void {
    this.openAttributeDialog('command', command)
  }

  openEnvironmentDialog(environment: string): void {
    this.openAttributeDialog('environment', environment)
  }

  openLabelDialog(raw: string, what?: string, name?: string): void {
    // A given `what` receives the raw text alone. Without it, the raw text "fig:a" and no name
    // open "label" with val "fig:a" and name "label".
    if (what) this.openAttributeDialog(what, raw)
    else this.open('label', ['val', raw], ['name', name || 'label'])
  }

  openVskipDialog(sizing: string, unit: string): void {
    this.open('vskip', ['sizing', sizing], ['unit', unit])
  }

  openSyntaxHighlightingDialog(what: string, content: string, language: string): void {
    this.open(what, ['content', content], ['language', language])
  }

  openGroupDialog(group: string): void {
    this.openAttributeDialog('group', group)
  }

  openDefDialog(token: string, raw: string): void {
    this.open('def', ['token', token], ['raw', raw])
  }

  openCitationDialog(name: string, id: string, prefix: string, suffix: string): void {
    // The message has room for two named values, so three of the four parts travel as one JSON
    // text. The citation entries in the key tables read the same members back.
    this.open('citation', ['name', name], ['opt', JSON.stringify({ id, prefix, suffix })])
  }

  openAttributeDialog(what: string, val: string): void {
    this.sendToClientStringString('open', 'what', what, 'val', val)
  }

  private open(what: string, first: [string, string], second: [string, string]): void {
    this.sendToClientStringStringString('open', 'what', what, ...first, ...second)
  }

  private attribute(type: string, name: string): string {
    // The editor gives an empty object when the selection holds nothing of this type, which makes
    // the value undefined.
    return this.editor.getAttributes(type)[name] ?? ''
  }
}
