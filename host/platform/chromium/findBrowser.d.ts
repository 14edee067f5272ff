export function findBrowser(preferred?: string): string | undefined
