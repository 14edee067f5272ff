export const ThemeMode = { SYSTEM: 0, LIGHT: 1, DARK: 2 } as const
export type ThemeMode = (typeof ThemeMode)[keyof typeof ThemeMode]

export type TemperatureUnit = 'celsius' | 'fahrenheit'

/** Outcomes of the security settings, each of which has a notice of its own. */
export const SecurityResult = {
  PASSCODE_ADD_SUCCESS: 3,
  PASSCODE_CHANGE_SUCCESS: 4,
  PASSCODE_REMOVE_SUCCESS: 5,
  UNLOCK_FAIL: 6,
  WALLPAPER_ADD_SUCCESS: 10,
  WALLPAPER_REMOVE_SUCCESS: 11,
  WALLPAPER_ADD_FAIL: 12,
  WALLPAPER_REMOVE_FAIL: 13,
} as const
export type SecurityResult = (typeof SecurityResult)[keyof typeof SecurityResult]
