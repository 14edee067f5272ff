import type { ListItem } from 'mdast'

export const writtenNumber = ({ position }: ListItem, source: string): number =>
  Number.parseInt(source.slice(position?.start.offset, position?.end.offset), 10)

/**
 * Markdown heeds only the first number of a list. After "12. May", "17. May" would become the 13th:
 * only numbers such as those of "1. 2. 3." or "1. 1. 1." belong to one list.
 */
export function goesOn(item: ListItem, next: ListItem, source: string): boolean {
  const number = writtenNumber(item, source)
  const step = writtenNumber(next, source) - number
  // Bullets have none.
  return Number.isNaN(step) || step === 1 || (step === 0 && number < 2)
}
