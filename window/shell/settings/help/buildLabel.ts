/**
 * Names the running build for display: 'mas' outside production gives '[Mac App Store] [DEBUG]',
 * and an unlisted key gives '[Unknown Build]'.
 */
const BUILD_NAMES: Record<string, string> = {
  win32: 'Windows',
  darwin: 'MacOS',
  linux: 'Linux',
  snap: 'Snap',
  appx: 'Windows Store',
  mas: 'Mac App Store',
}

export function buildLabel(facts: { build: string; isProduction: boolean }): string {
  const label = `[${BUILD_NAMES[facts.build] ?? 'Unknown Build'}]`
  return facts.isProduction ? label : `${label} [DEBUG]`
}
