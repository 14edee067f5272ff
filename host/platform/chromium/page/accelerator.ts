/** The keys as a shortcut is registered by them. */
export function acceleratorOf(event: KeyboardEvent): string {
  const command = navigator.platform.startsWith('Mac') ? event.metaKey : event.ctrlKey
  // On a layout without Latin letters, the key's place stands for its letter.
  const key = /^[ -~]+$/.test(event.key) ? event.key : event.code?.replace('Key', '')
  const parts = [command && 'CommandOrControl', event.altKey && 'Alt', event.shiftKey && 'Shift']
  return [...parts, key?.toUpperCase()].filter(Boolean).join('+')
}
