export interface AppRequests {
  'renderer->main:getCursorContentPoint': {
    argument: void
    result: { x: number; y: number } | null
  }
}

export interface HostMessages {
  'main->renderer:active': boolean
}

/** One-way signals from the window. */
export interface Signals {
  appReady: boolean
  themeChanged: { titlebarColor: string; titlebarSymbolColor: string }
}
