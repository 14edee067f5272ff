import { once } from 'node:events'

/** Whether the window hides the journal. The host's own dialogs then have to go as well. */
export class WindowLock {
  private closing = new AbortController()
  private unlocked = Promise.resolve()
  private unlock = () => {}
  private nextLock = once(this.closing.signal, 'abort')

  get isLocked(): boolean {
    return this.closing.signal.aborted
  }

  set(locked: boolean): void {
    if (locked === this.isLocked) return
    if (locked) {
      this.unlocked = new Promise((resolve) => (this.unlock = resolve))
      this.closing.abort()
    } else {
      this.closing = new AbortController()
      this.nextLock = once(this.closing.signal, 'abort')
      this.unlock()
    }
  }

  async untilLocked(): Promise<void> {
    await this.nextLock
  }

  /** Shows a dialog that something waits for. One that the lock has closed is shown again after it. */
  async ask<T>(show: (closing: AbortSignal) => Promise<T>): Promise<T> {
    await this.unlocked
    // A signal of its own: what each dialog hangs on it would otherwise stay until the next lock.
    const signal = AbortSignal.any([this.closing.signal])
    const answer = await Promise.race([show(signal), once(signal, 'abort').then(() => null)])
    return signal.aborted ? this.ask(show) : (answer as T)
  }
}
