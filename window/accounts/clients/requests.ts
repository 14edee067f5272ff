import type { z } from '@shared/zodWithoutEval'
import { config } from '@window/services/config'
import { callService, HttpError, type HttpClient } from '@window/services/remote/http'

export const RETRY_DELAY_MS = 2000

/** A server that never answers must not keep a dialog or a sync waiting for ever. */
export const REQUEST_TIMEOUT_MS = 120_000
export const UPLOAD_TIMEOUT_MS = 3_600_000

/** How the requests of a sync run are cancelled and how they wait. */
export interface Pacing {
  signal?: AbortSignal
  wait?: (milliseconds: number) => Promise<void>
}

/** The reason that a service gave for refusing a call, such as "tag_exists". */
export function refusalOf(error: unknown): string | undefined {
  const body = error instanceof HttpError ? (error.body as { status?: unknown } | null) : null
  return typeof body?.status === 'string' && body.status !== 'ok' ? body.status : undefined
}

const callerOf =
  (base: 'syncBaseUrl' | 'functionsBaseUrl') =>
  <Reply>(
    client: HttpClient,
    path: string,
    schema: z.ZodType<Reply>,
    body?: object,
    signal?: AbortSignal,
  ): Promise<Reply> =>
    callService(config[base] + path, schema, { client, body, signal, timeout: REQUEST_TIMEOUT_MS })

export const callSync = callerOf('syncBaseUrl')
export const callFunctions = callerOf('functionsBaseUrl')

/** For the reads that give no result when they fail. */
export function logFailure(error: unknown): undefined {
  console.error('A service could not be read:', describeFailure(error))
}

/** Fit for a log: it holds neither an address nor a body. */
export function describeFailure(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  const refusal = refusalOf(error)
  return refusal ? `${message} (${refusal})` : message
}

export function sleep(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds))
}

export const noRoom = () => new HttpError('The drive has no room for a file', 'status', 507)

/** Something smaller may fit. */
export const isFull = (error: unknown) => error instanceof HttpError && error.status === 507

export const isBusy = (error: unknown) =>
  error instanceof HttpError && (error.status >= 500 || error.status === 429) && !isFull(error)

/** Whether the same request may succeed soon. */
export const isBroken = (error: unknown) =>
  isBusy(error) || (error instanceof HttpError && error.kind === 'unreachable')

/** `request` runs a second time when the server is busy or fails, so it must be safe to repeat. */
export async function withRetry<T>(request: () => Promise<T>, { wait = sleep }: Pacing = {}) {
  try {
    return await request()
  } catch (error) {
    if (!isBusy(error)) throw error
    await wait(RETRY_DELAY_MS)
    return request()
  }
}
