/*
 * Opens the application's window at its stored size and relays what the host has to tell it. The
 * methods reach the window through `current`, which is set on opening and emptied on closing. An
 * action that must wait for the page lies in `pendingAction` until `postPendingAction` sends it.
 * News from the window comes back through the callbacks given at its creation: sizes go to the
 * store, spelling facts to a field.
 */
import type { MessageChannel, Messages } from '@shared/channels/table'
import { PAGES_URL } from '@shared/config/addresses'
import type { DesktopPlatform } from '../../platform/desktopPlatform'
import type { AppWindow, Size, SpellingFacts, TitleBarOptions } from '../../platform/window'
import type { SettingsStore } from '../storage/settingsStore'

export const TITLE_BAR_HEIGHT = 30

/** The one main window of the moment. While there is none, everything here does nothing. */
export class MainWindow {
  current: AppWindow | null = null
  /** The action to post at the next `appReady`. */
  pendingAction: string | null = null
  lastSpellingFacts: SpellingFacts = { suggestions: [], misspelledWord: '' }
  readonly pageLoadListeners: (() => void)[] = []

  constructor(
    private readonly platform: DesktopPlatform,
    private readonly store: SettingsStore,
    private readonly isDevelopment: boolean,
    private readonly onClosed: () => void,
  ) {}

  createWindow(): void {
    // Doubles as the default height: with nothing stored, a Mac opens at 1000 by 600 and other
    // systems at 1000 by 680.
    const minHeight = this.platform.app.os === 'darwin' ? 600 : 680
    this.current = this.platform.openWindow({
      url: PAGES_URL,
      width: this.storedNumber('mainWindowWidth') ?? 1000,
      height: this.storedNumber('mainWindowHeight') ?? minHeight,
      minWidth: 900,
      minHeight,
      titleBar: this.titleBar(),
      spellcheck: this.store.get('spellchecker') !== 'NO',
      devTools: this.isDevelopment,
      onResize: (size) => this.rememberSize(size),
      onContextMenu: (facts) => void (this.lastSpellingFacts = facts),
      // A close control that did nothing would look broken: save the entry that holds it back.
      onCloseRefused: () => this.post('main->renderer:closeRefused', undefined),
      // Emptied before the callback runs, or a window opened by the callback would be wiped from
      // `current` again.
      onClosed: () => {
        this.current = null
        this.onClosed()
      },
    })
  }

  post<C extends MessageChannel>(channel: C, payload: Messages[C]): void {
    this.current?.post(channel, payload)
  }

  postPendingAction(): void {
    // Without a window the action stays for the next one. Once posted it is cleared, so a further
    // `appReady` does not repeat it.
    if (!this.current || !this.pendingAction) return
    this.post('main->renderer:postOpenWinMessage', this.pendingAction)
    this.pendingAction = null
  }

  async raise(): Promise<void> {
    // Restoring is for a minimized window alone, since it would also undo a maximized one.
    // `current` is read afresh after the wait, as the window may have closed meanwhile.
    if ((await this.current?.state()) === 'minimized') this.current?.restore()
    this.current?.show()
    this.current?.focus()
  }

  applyStoredTheme(): void {
    const theme = this.store.get('theme')
    // Anything but 1 and 2, a missing setting included, follows the system.
    this.platform.app.setTheme(theme === 2 ? 'dark' : theme === 1 ? 'light' : 'system')
  }

  private titleBar(): TitleBarOptions {
    const { app } = this.platform
    if (app.os === 'darwin') return { titleBarStyle: 'hiddenInset', transparent: true }
    const symbolColor = app.usesDarkColors() ? '#FFFFFF' : '#000000'
    return {
      titleBarStyle: 'hidden',
      titleBarOverlay: { color: '#00000000', symbolColor, height: TITLE_BAR_HEIGHT },
    }
  }

  private storedNumber(key: string): number | undefined {
    const value = this.store.get(key)
    return typeof value === 'number' ? value : undefined
  }

  private rememberSize({ width, height }: Size): void {
    const { store } = this
    Promise.all([store.set('mainWindowWidth', width), store.set('mainWindowHeight', height)]).catch(
      console.error,
    )
  }
}
