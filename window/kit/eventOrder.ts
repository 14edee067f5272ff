/**
 * Vue passes an event over the listeners that were added after it, by the computer's clock. Once that has been
 * set back, it would pass over all that were there before, such as those of the viewer's buttons.
 */
export function keepEventOrder(): void {
  let start = Date.now() - performance.now()
  Object.defineProperty(Event.prototype, '_vts', {
    set(this: Event, now: number) {
      start = Math.max(start, now - performance.now())
      const value = Math.max(now, Math.floor(start + performance.now()))
      Object.defineProperty(this, '_vts', { value })
    },
  })
}
