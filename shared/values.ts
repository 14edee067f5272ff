/** Copies through JSON: what JSON cannot hold is dropped, and dates become texts. */
export function deepClone<T>(value: T): T {
  return value === undefined ? value : (JSON.parse(JSON.stringify(value)) as T)
}

export function diffLists<T>(before: readonly T[], after: readonly T[]): { add: T[]; remove: T[] } {
  return {
    add: after.filter((item) => !before.includes(item)),
    remove: before.filter((item) => !after.includes(item)),
  }
}

/** Lays what was added and removed since `base`, one by one, over what somebody else has made of it. */
export function mergeLists<T>(
  base: readonly T[] = [],
  mine: readonly T[] = [],
  theirs: readonly T[],
): T[] {
  const { add, remove } = diffLists(base, mine)
  return [...new Set([...theirs.filter((item) => !remove.includes(item)), ...add])]
}

export function truncateText<T extends string | null | undefined>(
  text: T,
  length = 768,
): T | string {
  return text ? text.slice(0, length) : text
}
