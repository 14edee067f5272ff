import type { HostContext } from './app/context'

/** The host's features beyond the application itself, started in this order before any window. */
export const features: ((context: HostContext) => void | Promise<void>)[] = []
