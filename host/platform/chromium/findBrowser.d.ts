/**
 * Finds the browsers that can be run, or an empty list.
 */
export function findBrowsers(): string[]
