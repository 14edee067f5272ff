/** For a list that takes the focus: the kit would lead to its first row, whichever is chosen. */
export function goToChosen({ currentTarget }: FocusEvent): void {
  const chosen = '[aria-checked="true"], [aria-current="true"]'
  ;(currentTarget as Element).querySelector<HTMLElement>(chosen)?.focus()
}
