import type { ArgumentOf, RequestChannel, ResultOf } from '@shared/channels/table'
import { z } from 'zod'

interface ChannelContract<C extends RequestChannel, S extends z.ZodType> {
  /** It must take whatever the table lets the window send. */
  argument: ArgumentOf<C> extends z.input<S> ? S : never
  /** Answered when the argument is malformed or the handler throws. Without it, both reject. */
  failure?: ResultOf<C>
}

/** The request channels. Each argument is checked once, here, where it enters the host. */
export class Channels {
  private readonly handlers = new Map<string, (argument: unknown) => Promise<unknown>>()

  handle<C extends RequestChannel, S extends z.ZodType>(
    channel: C,
    contract: ChannelContract<C, S>,
    handler: (argument: z.output<S>) => ResultOf<C> | Promise<ResultOf<C>>,
  ): void {
    if (this.handlers.has(channel)) throw new Error(`${channel} is registered twice`)
    this.handlers.set(channel, async (argument) => {
      try {
        const parsed = contract.argument.safeParse(argument)
        if (!parsed.success) throw new Error(parsed.error.issues[0]?.message)
        return await handler(parsed.data)
      } catch (error) {
        if (!('failure' in contract)) throw error
        console.error(`${channel} failed:`, error)
        return contract.failure
      }
    })
  }

  names(): string[] {
    return [...this.handlers.keys()]
  }

  async invoke(channel: string, argument: unknown): Promise<unknown> {
    const handler = this.handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return handler(argument)
  }
}

/** An argument that arrives as the JSON text of `schema`. */
export function jsonText<T>(schema: z.ZodType<T>): z.ZodType<T, string> {
  const parsed = z.string().transform((text, context): unknown => {
    try {
      return JSON.parse(text)
    } catch {
      context.addIssue('The argument is not JSON text')
      return z.NEVER
    }
  })
  return parsed.pipe(schema)
}
