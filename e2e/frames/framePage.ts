import { expect, type Locator, type Page } from '@playwright/test'
import type { BridgeMessage } from '@shared/frames/bridge'

type ArgumentsOf<T> = T extends (...values: infer Arguments) => unknown ? Arguments : never
type ResultOf<T> = T extends (...values: never[]) => infer Result ? Awaited<Result> : never

interface RecordingWindow {
  commands: Record<string, (...values: unknown[]) => unknown>
  sent: BridgeMessage[]
}

export type AnyCommands = Record<string, (...values: unknown[]) => unknown>

/** A ZidurUve page loaded on its own. It is then its own host and posts to itself. */
export class FramePage<Commands = AnyCommands> {
  private constructor(readonly page: Page) {}

  /** Resolves once the page has sent "ready". */
  static async open<Commands = AnyCommands>(page: Page, address: string) {
    await page.addInitScript(() => {
      const sent: BridgeMessage[] = []
      Object.assign(window, { sent })
      window.addEventListener('message', ({ data }) => data?.name && sent.push(data))
    })
    await page.goto(address)
    const frame = new FramePage<Commands>(page)
    await expect.poll(() => frame.sent('ready')).toHaveLength(1)
    return frame
  }

  /** Calls an operation of the page's `commands` object, as a host does. */
  call<Name extends keyof Commands & string>(
    name: Name,
    ...values: ArgumentsOf<Commands[Name]>
  ): Promise<ResultOf<Commands[Name]>> {
    return this.page.evaluate(
      ({ name, values }) => {
        // The browser tells of a moved caret with a delay, which a host's message would have given it.
        document.dispatchEvent(new Event('selectionchange'))
        return (window as unknown as RecordingWindow).commands[name]!(...values)
      },
      { name: name as string, values: values as unknown[] },
    ) as Promise<ResultOf<Commands[Name]>>
  }

  /** The data of every message of that name that the page has sent until now. */
  sent<Data = unknown>(name: string): Promise<Data[]> {
    return this.page.evaluate(async (name) => {
      // Messages arrive in order: once this one is back, none is still on its way.
      await new Promise<void>((resolve) => {
        window.addEventListener('message', ({ data }) => data === 'flush' && resolve())
        window.postMessage('flush')
      })
      const { sent } = window as unknown as RecordingWindow
      return sent.filter((message) => message.name === name).map(({ data }) => data)
    }, name) as Promise<Data[]>
  }

  async last<Data = unknown>(name: string): Promise<Data | undefined> {
    return (await this.sent<Data>(name)).at(-1)
  }
}

/** What an editor gets when the user pastes what another application copied, by type. */
export function pasteInto(surface: Locator, copied: Record<string, string>): Promise<void> {
  return surface.evaluate((surface, copied) => {
    // The browser tells of a moved caret with a delay, which the key for pasting would have given it.
    document.dispatchEvent(new Event('selectionchange'))
    const clipboardData = new DataTransfer()
    for (const [type, data] of Object.entries(copied)) clipboardData.setData(type, data)
    surface.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
  }, copied)
}
