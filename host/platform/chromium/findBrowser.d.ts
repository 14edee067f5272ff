export function findBrowsers(preferred?: string): string[]
