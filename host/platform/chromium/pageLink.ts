import { readFile } from 'node:fs/promises'
import { createCodec } from '@shared/structuredText'
import type { CDPSession } from 'puppeteer-core'
import { ORIGIN } from './loopbackServer'
import { AGENT_KEY, BINDING, PART, type PageAgent, type PageMessage } from './protocol'

/** The page opens a file dialog, or asks about being closed, only for a user who has acted in it. */
const IN_THE_NAME_OF_THE_USER = new Set<keyof PageAgent>(['chooseFiles', 'update'])

/** In characters. The browser ends as soon as one message to it has 100 MB. */
const PART_LENGTH = 8_000_000

const CALL_AGENT = `(method, args) => window[Symbol.for('${AGENT_KEY}')](method, args)`

const codec = createCodec({
  encode: (bytes) => Buffer.from(bytes).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
})

type AgentResult<M extends keyof PageAgent> = Awaited<ReturnType<PageAgent[M]>>

/** One loaded document of the top frame. A reload makes a new one, so no answer goes astray. */
export class TopDocument {
  private parts: string[] = []

  constructor(
    private readonly session: CDPSession,
    readonly contextId: number,
  ) {}

  /** The whole message, once its last part is there. */
  join(payload: string): string | undefined {
    if (payload.startsWith('{')) return payload
    // The page may have given up the message before this one.
    if (payload.startsWith(PART.first)) this.parts = []
    this.parts.push(payload.slice(1))
    return payload.startsWith(PART.last) ? this.parts.splice(0).join('') : undefined
  }

  /** Undefined when the document has gone meanwhile. */
  async call<M extends keyof PageAgent>(
    method: M,
    ...args: Parameters<PageAgent[M]>
  ): Promise<AgentResult<M> | undefined> {
    return (await this.evaluate(method, args, true))?.result.value
  }

  /** An answer that cannot be told still ends the wait for it. */
  async settle(id: number, outcome: Parameters<PageAgent['settle']>[1]): Promise<void> {
    try {
      const answer = await this.evaluate('settle', [id, outcome], true)
      if (answer?.exceptionDetails) throw new Error('The page could not read the answer')
    } catch (error) {
      await this.evaluate('settle', [id, { error: String(error) }], true)
    }
  }

  /** Empty for a `File` that is not on the disk. */
  async pathOfFile(requestId: number): Promise<string> {
    const answer = await this.evaluate('fileOf', [requestId], false)
    const objectId = answer?.result.objectId ?? ''
    try {
      const { path } = await this.session.send('DOM.getFileInfo', { objectId })
      await this.session.send('Runtime.releaseObject', { objectId })
      return path
    } catch {
      return ''
    }
  }

  private async evaluate(method: keyof PageAgent, args: unknown[], returnByValue: boolean) {
    const text = codec.encode(args)
    const last = Math.floor(text.length / PART_LENGTH) * PART_LENGTH
    // Nothing is waited for, so no other call gets between the parts.
    for (let start = 0; start < last; start += PART_LENGTH) {
      void this.callAgent(null, text.slice(start, start + PART_LENGTH), true)
    }
    return this.callAgent(method, text.slice(last), returnByValue)
  }

  /** Without a method, the text is only the next part of a longer one. */
  private async callAgent(method: keyof PageAgent | null, text: string, returnByValue: boolean) {
    const call = this.session.send('Runtime.callFunctionOn', {
      functionDeclaration: CALL_AGENT,
      executionContextId: this.contextId,
      arguments: [{ value: method }, { value: text }],
      awaitPromise: true,
      userGesture: method !== null && IN_THE_NAME_OF_THE_USER.has(method),
      returnByValue,
    })
    return call.catch(() => undefined)
  }
}

const readPageScript = () => readFile(new URL('./chromiumPage.js', import.meta.url), 'utf8')

/** Frames of other sites get no script by the page's session. In a world of its own, they cannot see it. */
export async function guardForeignFrame(frame: CDPSession): Promise<void> {
  await frame.send('Page.addScriptToEvaluateOnNewDocument', {
    source: await readPageScript(),
    worldName: 'rideva',
    // The frame may have begun to load.
    runImmediately: true,
  })
}

/** Puts the layer's script into the pages, and passes on what the own top frame alone posts. */
export async function linkToPage(
  session: CDPSession,
  topFrameId: string,
  onMessage: (message: PageMessage, sender: TopDocument) => Promise<void>,
): Promise<void> {
  let top: TopDocument | null = null

  session.on('Runtime.executionContextCreated', ({ context: { id, origin, auxData } }) => {
    if (!auxData?.isDefault || auxData.frameId !== topFrameId) return
    top = origin === ORIGIN ? new TopDocument(session, id) : null
  })
  session.on('Runtime.bindingCalled', async ({ name, payload, executionContextId }) => {
    if (name !== BINDING) return
    if (executionContextId !== top?.contextId) return console.warn('Refused a call from a frame')
    try {
      const message = top.join(payload)
      if (message) await onMessage(codec.decode(message) as PageMessage, top)
    } catch (error) {
      console.error(error)
    }
  })

  const source = await readPageScript()
  await Promise.all([
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: BINDING }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
  ])
}
