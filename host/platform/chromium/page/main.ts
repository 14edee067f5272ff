// Runs in every frame before its first script. Only the top frame gets the bridge.
import { drawStill, SHARED_STILL } from '@shared/pictures/stillPicture'
import { AGENT_KEY, type PageAgent } from '../protocol'
import { createBridge } from './bridge'
import { askForPath, chooseFiles, closeDialog } from './dialogs'
import { refuseBrowserFunctions, watchFrame, type FrameObserver } from './frame'
import { createMenu } from './menu'
import { codec, post, postNextPart } from './post'
import { selectBlankAtHostKey } from './selection'
import { createWindowState, inputHandled, regainFocus } from './windowState'

/**
 * The global symbol registry is shared by same-origin realms, so the copy of this script in a
 * frame finds the top window's observer under the same key.
 */
const OBSERVER_KEY = Symbol.for('rideva.observer')

function startTopPage(): void {
  // `menu` is only declared two lines below. That works because the callback runs from a timer,
  // after this function has finished.
  const windowState = createWindowState(() => menu.close())
  const { bridge, ...answers } = createBridge(windowState.pointer)
  const menu = createMenu(windowState.pointer)

  const observer: FrameObserver = {
    ...windowState.observer,
    onInput(event) {
      // An open menu is asked first and takes every keydown, so no shortcut fires behind it.
      postNextPart()
      return menu.handle(event) || windowState.takeShortcut(event)
    },
  }
  const agent: PageAgent = {
    ...answers,
    update: windowState.update,
    pointer: windowState.pointer,
    inputHandled,
    stillPicture: drawStill,
    hasBrowserMenu: windowState.hasBrowserMenu,
    hasFocus: () => document.hasFocus(),
    regainFocus,
    selectBlankAtHostKey,
    showMenu: menu.show,
    closeMenu: menu.close,
    chooseFiles: async (accept, multiple) =>
      Promise.all((await chooseFiles(accept, multiple)).map(bridge.pathForFile)),
    askForPath,
    closeDialog,
  }
  let parts: string[] = []
  function callAgent(method: keyof PageAgent | null, text: string): unknown {
    // A null method only stores its text. Arguments of 20,000,000 characters come as two such
    // calls of 8,000,000, then one with the method and the last 4,000,000.
    parts.push(text)
    if (!method) return undefined
    const encodedArguments = parts.join('')
    // Emptied before decoding, so that a text which fails to decode does not spoil the next call.
    parts = []
    return Reflect.apply(agent[method], agent, codec.decode(encodedArguments) as unknown[])
  }

  Object.defineProperties(window, {
    ridevaBridge: { value: Object.freeze(bridge) },
    [Symbol.for(AGENT_KEY)]: { value: callAgent },
    [OBSERVER_KEY]: { value: observer },
    [SHARED_STILL]: { value: drawStill },
  })
  // Posted last, when the agent can already be called.
  void post({ type: 'loaded' })
}

function topObserver(): FrameObserver | undefined {
  try {
    return Reflect.get(window.top ?? window, OBSERVER_KEY)
  } catch {
    // A frame of another origin.
    return undefined
  }
}

// The top frame looks up its own observer as well, so it has to be defined before the next line.
if (window === window.top) startTopPage()
const observer = topObserver()
if (observer) watchFrame(observer)
else refuseBrowserFunctions()
