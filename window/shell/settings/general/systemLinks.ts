/**
 * Addresses for macOS alone; what follows the question mark picks a section within the pane.
 */
const SYSTEM_SETTINGS = 'x-apple.systempreferences:com.apple.preference'

export const macOSLinks = {
  locationServices: `${SYSTEM_SETTINGS}.security?Privacy_LocationServices`,
  keyboard: `${SYSTEM_SETTINGS}.keyboard`,
  spellingHelp: 'https://support.apple.com/guide/mac-help/mchlp2299/mac',
}
