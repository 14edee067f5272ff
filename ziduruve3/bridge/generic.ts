/*
 * Carries messages from a page to whatever embeds it, choosing the channel anew on each call. An
 * Android host comes first and gets flat arguments through a method named after the value types.
 * Otherwise the message becomes one object with `name` and `data`, which goes to the iOS handler
 * or, without one, to the top window. The methods for single values and pairs all pass through
 * `sendPairs`, while whole objects pass through JSON.
 */
import type { BridgeMessage } from '@shared/frames/bridge'

type Value = boolean | number | string

/**
 * Each kind completes the name of a host method: 'NumberNumber' stands for
 * `receivedFromEditorNumberNumber`. A new kind therefore needs a matching method in the Android
 * host.
 */
type ValueKinds =
  | 'Boolean'
  | 'BooleanBoolean'
  | 'Number'
  | 'NumberNumber'
  | 'String'
  | 'StringString'
  | 'StringStringString'

/** An Android host has one method for each shape of message. */
type AndroidHost = Record<`receivedFromEditor${ValueKinds}`, (...values: Value[]) => void> & {
  receivedFromEditorObject(name: string, json: string): void
  receivedFromEditorRequest(name: string): string | null
}

declare global {
  interface Window {
    /** The page's commands object, which its host calls directly. */
    commands?: GenericCommands
    Native?: AndroidHost
    webkit?: {
      messageHandlers?: { receivedFromEditor?: { postMessage(message: BridgeMessage): void } }
    }
  }
}

/** The root of every page's commands object: it sends to whichever kind of host is there. */
export class GenericCommands {
  isNative(): boolean {
    // `messageHandlers` is enough here, even if it lacks the handler that `sendToClientImpl` looks
    // for.
    return Boolean(window.Native ?? window.webkit?.messageHandlers)
  }

  isExternal(): boolean {
    // A page opened by itself is its own top window, so without a native host it is not external.
    return this.isNative() || (window.top !== null && window.top !== window)
  }

  sendEditorReady(): void {
    this.sendToClientBoolean('ready', 'isReady', true)
  }

  /** Only an Android host can answer at once; every other gives null. */
  sendToClientRequest(name: string): string | null {
    return window.Native?.receivedFromEditorRequest(name) ?? null
  }

  /** The value travels as JSON, so that no host reaches the page's live objects. */
  sendToClientObject(name: string, value: object | string): void {
    // Functions and undefined members drop out here. An Android host receives this string, the
    // others a copy parsed from it.
    const json = JSON.stringify(value)
    if (window.Native) window.Native.receivedFromEditorObject(name, json)
    else this.sendToClientImpl(name, JSON.parse(json))
  }

  sendToClientBoolean(name: string, key: string, value: boolean): void {
    this.sendPairs('Boolean', name, [key, value])
  }

  sendToClientBooleanBoolean(
    name: string,
    key1: string,
    value1: boolean,
    key2: string,
    value2: boolean,
  ): void {
    this.sendPairs('BooleanBoolean', name, [key1, value1], [key2, value2])
  }

  sendToClientNumber(name: string, key: string, value: number): void {
    this.sendPairs('Number', name, [key, value])
  }

  sendToClientNumberNumber(
    name: string,
    key1: string,
    value1: number,
    key2: string,
    value2: number,
  ): void {
    this.sendPairs('NumberNumber', name, [key1, value1], [key2, value2])
  }

  sendToClientString(name: string, key: string, value: string): void {
    this.sendPairs('String', name, [key, value])
  }

  sendToClientStringString(
    name: string,
    key1: string,
    value1: string,
    key2: string,
    value2: string,
  ): void {
    this.sendPairs('StringString', name, [key1, value1], [key2, value2])
  }

  sendToClientStringStringString(
    name: string,
    key1: string,
    value1: string,
    key2: string,
    value2: string,
    key3: string,
    value3: string,
  ): void {
    this.sendPairs('StringStringString', name, [key1, value1], [key2, value2], [key3, value3])
  }

  /**
   * Does not look for an Android host, so callers have to rule that out first, as `sendPairs` and
   * `sendToClientObject` do.
   */
  sendToClientImpl(name: string, data: unknown): void {
    const handler = window.webkit?.messageHandlers?.receivedFromEditor
    // The browser delivers this only if the top window has the page's own origin; a top window of
    // another origin gets nothing.
    if (handler) handler.postMessage({ name, data })
    else window.top?.postMessage({ name, data }, window.location.origin)
  }

  /**
   * For 'size' with width 1 and height 2, Android gets the call ('size', 'width', 1, 'height', 2),
   * and the others get `data` as { width: 1, height: 2 }. The compiler does not compare `kinds`
   * with the pairs, so each caller must keep them in agreement. Keys must differ within a message,
   * since in the object form a later pair would replace an earlier one.
   */
  private sendPairs(kinds: ValueKinds, name: string, ...pairs: [string, Value][]): void {
    if (window.Native) window.Native[`receivedFromEditor${kinds}`](name, ...pairs.flat())
    else this.sendToClientImpl(name, Object.fromEntries(pairs))
  }
}
