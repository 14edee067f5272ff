import { Hct, hexFromArgb, TonalPalette } from '@material/material-color-utilities'
import { colorRoles, type ColorRole, type PaletteName } from './colorRoles'

export interface ThemeDefinition {
  dark: boolean
  colors: Record<string, string>
}

type Palette = Pick<TonalPalette, 'tone'>
type Palettes = Record<PaletteName, Palette>
type Roles = Record<ColorRole, string>

/** The HCT hues of the coloured accents, by accent index. The grey accent follows them. */
const ACCENT_HUES = [
  218.9, 11.65, 85.98, 39.01, 35.01, 153.54, 145.89, 242.79, 182.73, 297.1, 277.97, 2.37, 19.48,
  326.08,
]

const TINT_WEIGHTS = {
  surface1: 0.05,
  surface2: 0.08,
  surface3: 0.11,
  surface4: 0.12,
  surface5: 0.14,
}

/** A `TonalPalette` searches for its key colour as it is made, which would hold up the start. */
function palette(hue: number, chroma: number): Palette {
  return { tone: (tone) => Hct.from(hue, chroma, tone).toInt() }
}

const errorPalette = palette(25, 84)

function tonalSpot(hue: number): Palettes {
  return {
    primary: palette(hue, 36),
    secondary: palette(hue, 16),
    tertiary: palette((hue + 60) % 360, 24),
    error: errorPalette,
    neutral: palette(hue, 6),
    neutralVariant: palette(hue, 8),
  }
}

const greyPalettes: Palettes = {
  primary: TonalPalette.fromInt(0xffffffff),
  secondary: palette(0, 0),
  tertiary: TonalPalette.fromInt(0xffffffff),
  error: errorPalette,
  neutral: palette(209.5, 0.36),
  neutralVariant: palette(209.5, 4.4),
}

// Without hue to tell them apart, grey containers need tones of their own.
const GREY_LIGHT: Partial<Roles> = {
  primaryContainer: '#FFFFFF',
  onPrimaryContainer: '#575859',
  secondaryContainer: '#E8E6E6',
  onSecondaryContainer: '#4A4A4A',
  tertiaryContainer: '#FFFFFF',
  onTertiaryContainer: '#575859',
}

const GREY_DARK: Partial<Roles> = {
  primary: '#FFFFFF',
  surfaceTint: '#C6C6C7',
  primaryContainer: '#D4D4D4',
  onPrimaryContainer: '#3E4040',
  secondaryContainer: '#3F3F3F',
  onSecondaryContainer: '#D5D4D3',
  tertiary: '#FFFFFF',
  tertiaryContainer: '#D4D4D4',
  onTertiaryContainer: '#3E4040',
}

function rolesOf(palettes: Palettes, dark: boolean): Roles {
  const entries = Object.entries(colorRoles).map(([role, [name, lightTone, darkTone]]) => [
    role,
    hexFromArgb(palettes[name].tone(dark ? darkTone : lightTone)).toUpperCase(),
  ])
  return Object.fromEntries(entries) as Roles
}

function blend(base: string, overlay: string, weight: number): string {
  const channels = [1, 3, 5].map((offset) => {
    const from = parseInt(base.slice(offset, offset + 2), 16)
    const to = parseInt(overlay.slice(offset, offset + 2), 16)
    return Math.round(from + weight * (to - from))
      .toString(16)
      .padStart(2, '0')
  })
  return `#${channels.join('')}`.toUpperCase()
}

function colorsOf(palettes: Palettes, dark: boolean, departures?: Partial<Roles>) {
  const roles = { ...rolesOf(palettes, dark), ...departures }
  const colors: Record<string, string> = { ...roles }
  // The kit looks roles up in kebab case, and would otherwise fall back on its own colours.
  for (const [role, color] of Object.entries(roles)) {
    colors[role.replace(/[A-Z]/g, (capital) => `-${capital.toLowerCase()}`)] = color
  }
  for (const [tint, weight] of Object.entries(TINT_WEIGHTS)) {
    colors[tint] = blend(roles.surface, roles.primary, weight)
  }
  return colors
}

/** Its colours are worked out when first asked for. */
function buildTheme(
  palettes: Palettes,
  dark: boolean,
  departures?: Partial<Roles>,
): ThemeDefinition {
  let colors: ThemeDefinition['colors'] | undefined
  return {
    dark,
    get colors() {
      return (colors ??= colorsOf(palettes, dark, departures))
    },
  }
}

/** The light and the dark theme of every accent, by accent index. */
export const themePalettes = [
  ...ACCENT_HUES.map(tonalSpot).map((palettes) => ({
    light: buildTheme(palettes, false),
    dark: buildTheme(palettes, true),
  })),
  {
    light: buildTheme(greyPalettes, false, GREY_LIGHT),
    dark: buildTheme(greyPalettes, true, GREY_DARK),
  },
]

/** `light0` to `dark14`. An accent that does not exist gives the first one. */
export function themeName(dark: boolean, accent: number): string {
  return `${dark ? 'dark' : 'light'}${accent in themePalettes ? accent : 0}`
}

export const themes: Record<string, ThemeDefinition> = Object.fromEntries(
  themePalettes.flatMap(({ light, dark }, accent) => [
    [themeName(false, accent), light],
    [themeName(true, accent), dark],
  ]),
)
