import type { HostShortcut } from '@shared/frames/editor'
import { Extension } from '@tiptap/core'
import { GenericCommands } from '../../bridge/generic'

class KeyCommands extends GenericCommands {
  sendKey(shortcut: HostShortcut): true {
    this.sendToClientString('key', 'val', shortcut)
    return true
  }
}

/** Saving, printing and finding are the host's business. */
export const keyboardShortcuts = Extension.create({
  name: 'keyboardShortcuts',
  // With Caps Lock, Mod-Shift-s would otherwise save before it strikes through.
  priority: 50,

  addKeyboardShortcuts() {
    const bridge = new KeyCommands()
    // Where the editor underlines nothing, the browser would do so itself, and take other formats away.
    const leaveAlone = () => true
    return {
      'Mod-s': () => bridge.sendKey('mod-s'),
      'Mod-p': () => bridge.sendKey('mod-p'),
      'Mod-f': () => bridge.sendKey('mod-f'),
      'Mod-u': leaveAlone,
      'Mod-U': leaveAlone,
    }
  },
})
