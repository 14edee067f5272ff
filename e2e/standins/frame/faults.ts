import type { Received } from './exchange'

export type Fault =
  /** Answers with an error and does nothing. */
  | { kind: 'fail'; code: number; reason: string }
  /** Cuts the connection, before the request takes effect or after it. */
  | { kind: 'drop' | 'loseAnswer' }
  /** Carries the request out twice, as when a connection breaks, and gives the second answer. */
  | { kind: 'repeat' }
  /** Holds the request until `wait` settles, and then serves it. */
  | { kind: 'stall'; wait: () => Promise<void>; losesAnswer?: boolean }
  /** Answers with status 200 and another body. Only `served` has the request take effect. */
  | { kind: 'odd'; reply: OddReply }

export type OddReply = (served: () => Promise<unknown>) => unknown

/** The end of a path, a pattern for it, or any test of the request. */
export type Matcher = string | RegExp | ((request: Received) => boolean)

export function matches(matcher: Matcher, request: Received): boolean {
  if (typeof matcher === 'function') return matcher(request)
  return typeof matcher === 'string' ? request.path.endsWith(matcher) : matcher.test(request.path)
}

/** What goes wrong next. Each order holds for `times` matching requests. */
export class Faults {
  /** Asked about every request that no order matches. */
  atRandom: ((request: Received) => Fault | undefined) | undefined
  private orders: { matcher: Matcher; times: number; fault: Fault }[] = []

  fail(matcher: Matcher, { times = 1, code = 500 } = {}): void {
    this.orders.push({ matcher, times, fault: { kind: 'fail', code, reason: 'error' } })
  }

  refuse(matcher: Matcher, reason: string, { times = 1, code = 400 } = {}): void {
    this.orders.push({ matcher, times, fault: { kind: 'fail', code, reason } })
  }

  drop(matcher: Matcher, { times = 1 } = {}): void {
    this.orders.push({ matcher, times, fault: { kind: 'drop' } })
  }

  loseAnswer(matcher: Matcher, { times = 1 } = {}): void {
    this.orders.push({ matcher, times, fault: { kind: 'loseAnswer' } })
  }

  repeat(matcher: Matcher, { times = 1 } = {}): void {
    this.orders.push({ matcher, times, fault: { kind: 'repeat' } })
  }

  /** Holds the next matching request; `reached` settles when it has come. */
  stall(matcher: Matcher): { reached: Promise<void>; release: () => void } {
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    const reached = new Promise<void>((resolve) => {
      const wait = () => {
        resolve()
        return released
      }
      this.orders.push({ matcher, times: 1, fault: { kind: 'stall', wait } })
    })
    return { reached, release }
  }

  answerOddly(matcher: Matcher, reply: OddReply): void {
    this.orders.push({ matcher, times: Infinity, fault: { kind: 'odd', reply } })
  }

  clear(): void {
    this.orders = []
    this.atRandom = undefined
  }

  take(request: Received): Fault | undefined {
    const order = this.orders.find(({ matcher, times }) => times > 0 && matches(matcher, request))
    if (!order) return this.atRandom?.(request)
    order.times--
    return order.fault
  }
}
