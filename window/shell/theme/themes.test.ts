/*
 * Checks the finished themes through their public names: how many there are, how many colours each
 * holds, some exact values, and the fallback for unknown accents.
 */
import { expect, test } from 'vitest'
import { themeName, themes } from './themes'

test('every accent has a light and a dark theme with all roles, aliases and tints', () => {
  expect(Object.keys(themes).slice(0, 3)).toEqual(['light0', 'dark0', 'light1'])
  // Fourteen hues and the grey accent, each light and dark: 15 × 2.
  expect(Object.keys(themes)).toHaveLength(30)
  for (const { colors } of Object.values(themes)) {
    // Counts the roles, a kebab-case alias for each role with a capital, and five surface tints,
    // so adding a role changes it.
    expect(Object.keys(colors)).toHaveLength(94)
    expect(colors['on-surface-variant']).toBe(colors.onSurfaceVariant)
  }
})

test.each([
  ['light0', { primary: '#00687B', tertiaryContainer: '#DEE0FF', surface1: '#E9F3F6' }],
  ['dark0', { primary: '#85D1E8', outline: '#899295', surface3: '#1C292D' }],
  ['light3', { primary: '#8F4C32', tertiary: '#695E2F' }],
  ['light4', { primary: '#8F4C37', secondary: '#77574D' }],
  ['dark13', { primary: '#EAB5EE', primaryContainer: '#603767', surface: '#171217' }],
  [
    'light14',
    { primary: '#5D5F5F', secondary: '#5E5E5E', surface: '#FCF8F8', primaryContainer: '#FFFFFF' },
  ],
  [
    'dark14',
    { primary: '#FFFFFF', surfaceTint: '#C6C6C7', surface: '#141313', surface5: '#353434' },
  ],
])('%s keeps its key colours', (name, colors) => {
  expect(themes[name]?.colors).toMatchObject(colors)
})

test('an accent that does not exist falls back to the first', () => {
  // Just past the last index, 14, then below the first, then no number.
  expect([15, -1, NaN].map((accent) => themeName(true, accent))).toEqual([
    'dark0',
    'dark0',
    'dark0',
  ])
})
