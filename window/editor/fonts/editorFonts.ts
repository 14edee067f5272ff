import { useMainStore } from '@window/services/mainStore'

export type EditorFont = { name: string } & ({ cssUrl: string } | { keyword: string })

const FALLBACK_FAMILY = 'sans-serif'

/** The ids are stored in the settings, so they outlast the faces that stand behind them. */
const EDITOR_FONTS: Record<string, EditorFont> = {
  'gotham-rounded': { name: 'Nunito', cssUrl: '/fonts/gothamRounded.css' },
  verlag: { name: 'Jost', cssUrl: '/fonts/verlag.css' },
  'open-dyslexic': { name: 'Open Dyslexic', cssUrl: '/fonts/openDyslexic.css' },
  monospace: { name: 'System Monospace', keyword: 'monospace' },
  'sans-serif': { name: 'System Sans Serif', keyword: 'sans-serif' },
  'ui-serif': { name: 'System Serif', keyword: 'serif' },
}

/** Fonts that ship with the system, by generic family. */
const SYSTEM_FONTS: Record<string, Record<string, string[]>> = {
  darwin: {
    serif: [
      'American Typewriter',
      'Baskerville',
      'Charter',
      'Didot',
      'Georgia',
      'Palatino',
      'Times New Roman',
    ],
    'sans-serif': ['Arial', 'Avenir Next', 'Futura', 'Gill Sans', 'Helvetica Neue', 'Optima'],
    monospace: ['Courier New', 'Menlo'],
  },
  win32: {
    serif: ['Cambria', 'Georgia', 'Times New Roman'],
    'sans-serif': ['Arial', 'Calibri', 'Segoe UI', 'Verdana'],
    monospace: ['Consolas', 'Courier New'],
  },
}

function systemFonts(): [id: string, font: EditorFont][] {
  const families = SYSTEM_FONTS[useMainStore().platform ?? ''] ?? {}
  return Object.entries(families).flatMap(([generic, names]) =>
    names.map((name): [string, EditorFont] => [
      name.toLowerCase().replaceAll(' ', '-'),
      { name, keyword: `${name}, ${generic}` },
    ]),
  )
}

export function listEditorFonts(): Record<string, EditorFont> {
  return { ...EDITOR_FONTS, ...Object.fromEntries(systemFonts()) }
}

/** What a frame needs to show a font: the rules to inject and the family to ask for. */
export async function resolveFontRule(id: string): Promise<[css: string, family: string]> {
  const font = listEditorFonts()[id]
  if (!font) return ['', FALLBACK_FAMILY]
  if ('keyword' in font) return ['', font.keyword]

  // A font that cannot be read must not keep an entry from opening.
  const response = await fetch(font.cssUrl).catch(() => undefined)
  return response?.ok ? [await response.text(), font.name] : ['', FALLBACK_FAMILY]
}
