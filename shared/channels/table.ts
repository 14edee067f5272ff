import type { AppRequests, HostMessages, Signals } from './app'
import type { FileRequests } from './files'
import type { ImportMessages, ImportRequests } from './import'
import type { JournalMessages, JournalRequests } from './journal'
import type { MediaRequests } from './media'

/** Every request the window can make of the host: `{ argument, result }` by channel name. */
export type Requests = AppRequests & MediaRequests & FileRequests & ImportRequests & JournalRequests
export type RequestChannel = keyof Requests
export type ArgumentOf<C extends RequestChannel> = Requests[C]['argument']
export type ResultOf<C extends RequestChannel> = Requests[C]['result']

/** Every message the host can post to the window: the payload by channel name. */
export type Messages = HostMessages & ImportMessages & JournalMessages
export type MessageChannel = keyof Messages

export type SignalName = keyof Signals

/** All that the window reaches of the operating system. */
export interface RidevaBridge {
  invoke<C extends RequestChannel>(channel: C, argument: ArgumentOf<C>): Promise<ResultOf<C>>
  /** Returns the function that stops listening. */
  on<C extends MessageChannel>(channel: C, listener: (payload: Messages[C]) => void): () => void
  send<S extends SignalName>(signal: S, payload: Signals[S]): void
  openLinkInBrowser(url: string): void
  /** The path of a `File` that the user picked or dropped. */
  pathForFile(file: object): Promise<string>
}
