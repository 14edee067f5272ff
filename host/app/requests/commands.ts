/*
 * Carries out the commands that the window sends to the host over one shared channel. The schema
 * picks a command's shape by its `key` and refuses unknown keys, so the switch meets only checked
 * commands. What a case returns, be it a value or a promise, becomes the answer to the window.
 * Commands that act on the window do nothing while there is none.
 */
import type { HostCommand } from '@shared/channels/app'
import { z } from 'zod'
import type { Spelling } from '../../platform/desktopPlatform'
import type { HostContext } from '../context'
import { setDockMenu, setJumpList } from '../menus/launcherMenus'
import { signalAttention } from '../window/attention'
import type { MainWindow } from '../window/mainWindow'
import { askForMediaAccess, getMediaAccessStatus, promptTouchId } from './permissions'

const dockMenuItem = z.object({
  label: z.string(),
  postOpenWinMessage: z.string().optional(),
  // The id becomes part of a command line.
  id: z
    .string()
    .regex(/^[\w-]+$/)
    .optional(),
})

/**
 * `enable` is converted by truthiness, so 0 and null count as false.
 */
const hostCommand: z.ZodType<HostCommand> = z.discriminatedUnion('key', [
  z.object({ key: z.enum(['reset', 'close', 'safeToClose', 'dock']) }),
  z.object({ key: z.literal('promptTouchId'), message: z.string().optional() }),
  z.object({ key: z.enum(['askForMediaAccess', 'getMediaAccessStatus']), mediaType: z.string() }),
  z.object({ key: z.literal('setDocumentEdited'), edited: z.boolean().optional() }),
  z.object({ key: z.literal('setClosable'), closable: z.boolean().optional() }),
  z.object({ key: z.literal('setSpellCheckerEnabled'), enable: z.coerce.boolean() }),
  z.object({ key: z.literal('setSpellCheckerLanguages'), lang: z.string() }),
  z.object({ key: z.enum(['setMenu', 'setJumpList']), menuItems: z.array(dockMenuItem) }),
])

/**
 * Removes the language if it is in use and adds it otherwise: with "en-US" and "de" active, "de"
 * leaves "en-US". If the last one is removed, the first available English code takes its place, so
 * the list ends up empty only where no English is available.
 */
function toggleLanguage(spelling: Spelling, lang: string): void {
  const current = spelling.languages()
  console.log('Current spellcheck lang: ', current, '| To modify: ', lang)
  const next = current.includes(lang) ? current.filter((code) => code !== lang) : [...current, lang]
  const english = spelling.availableLanguages().find((code) => code.startsWith('en'))
  if (next.length === 0 && english) next.push(english)
  console.log('New spellcheck lang: ', next)
  spelling.setLanguages(next)
}

/** `reset` answers whether everything could be deleted. */
export function registerCommandChannel(
  context: HostContext,
  mainWindow: MainWindow,
  reset: () => Promise<boolean>,
): void {
  const { channels, platform } = context
  const { app, spelling } = platform
  const isMac = app.os === 'darwin'

  function execute(command: HostCommand) {
    // Read anew for each command, since the main window can change or be gone between two of them.
    const window = mainWindow.current
    switch (command.key) {
      case 'reset':
        return reset()
      case 'close':
        return window?.close()
      // Clears the edited mark and makes the window closable before closing it, so that neither
      // state set by an earlier command still holds when `close` runs.
      case 'safeToClose':
        if (isMac) window?.setDocumentEdited(false)
        window?.setClosable(true)
        return window?.close()
      case 'promptTouchId':
        return promptTouchId(platform, command.message ?? '')
      case 'askForMediaAccess':
        return askForMediaAccess(platform, command.mediaType)
      case 'getMediaAccessStatus':
        return getMediaAccessStatus(platform, command.mediaType)
      case 'setDocumentEdited':
        return isMac ? window?.setDocumentEdited(command.edited ?? false) : undefined
      case 'setClosable':
        // A command without a value means closable, just as `setDocumentEdited` without one means
        // not edited.
        return window?.setClosable(command.closable ?? true)
      case 'dock':
        return signalAttention(context)
      case 'setSpellCheckerEnabled':
        return window ? spelling.setEnabled(command.enable) : undefined
      case 'setSpellCheckerLanguages':
        return window ? toggleLanguage(spelling, command.lang) : undefined
      case 'setMenu':
        return isMac ? setDockMenu(platform, mainWindow, command.menuItems) : undefined
      case 'setJumpList':
        return app.os === 'win32' ? setJumpList(platform, command.menuItems) : undefined
    }
  }

  // The explicit `failure: undefined` matters, because the channel tests whether the key is
  // present and not its value. With it, a malformed or failing command is logged and answered with
  // undefined; without it, the window's request would reject.
  channels.handle('renderer->main:handle', { argument: hostCommand, failure: undefined }, execute)
}
