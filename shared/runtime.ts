// Node, pages and workers all have these two, but the language's own types know neither.
declare const console: { error(...values: unknown[]): void }
declare const crypto: { randomUUID(): string }

export function logError(...values: unknown[]): void {
  console.error(...values)
}

export function randomUuid(): string {
  return crypto.randomUUID()
}
