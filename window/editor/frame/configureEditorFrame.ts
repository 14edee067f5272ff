/*
 * Hands the app's theme, text settings and resolved font to an editor frame through its commands.
 * Look and text go as plain arguments, while paper, ink and column width travel as CSS behind the
 * font's own rules.
 */
import { mdiTextBoxOutline } from '@mdi/js'
import type { FontSizeStep } from '@shared/frames/editor'
import type { WordFrameCommands } from '@shared/frames/word'
import { t } from '@window/services/i18n'
import type { MainStore } from '@window/services/mainStore'
import type { ThemeInstance } from 'vuetify'

/** The width of the text, which the heading and the media around the frame share. */
export const COLUMN_WIDTH = '736px'

const BASE_FONT_SIZE = 18
const LINE_WIDTH = 80
const TEMPLATE_ICON = `<svg viewBox="0 0 24 24"><path d="${mdiTextBoxOutline}"/></svg>`

export interface FrameAppearance {
  theme: ThemeInstance['current']['value']
  settings: Pick<MainStore, 'fontSize' | 'lineHeight'>
  font: [css: string, family: string]
}

/** Makes the frame's page one sheet with the dialog around it. */
function sheetRules({ colors, dark }: FrameAppearance['theme']): string {
  // The rule below also names body.night, so the same paper and ink apply with or without that
  // class.
  const paper = dark ? colors.surfaceContainerLow : colors.surfaceContainerLowest
  return `
    html body, html body.night { --paper: ${String(paper)}; --ink: ${String(colors.onSurface)} }
    .scroller .text2, #placeholder .placeholderWrapper2 { max-width: ${COLUMN_WIDTH} }`
}

export function configureEditorFrame(
  frame: WordFrameCommands,
  { theme, settings, font: [fontRules, family] }: FrameAppearance,
): void {
  const scheme = theme.dark ? 'dark' : 'light'
  const size = settings.fontSize as FontSizeStep
  // Base64 has no bar among its characters, so the icon cannot break the bar-separated string.
  const template = ['templates', t('editor.template'), btoa(TEMPLATE_ICON)].join('|')

  frame.configureEditorLook(String(theme.colors.primary), scheme, false, false, true)
  frame.configureEditorText(family, BASE_FONT_SIZE, size, settings.lineHeight, LINE_WIDTH, false)
  // The font rules are empty for a system font, which leaves the sheet rules alone.
  frame.injectCssRules(fontRules + sheetRules(theme))
  frame.configurePlaceholder('button', t('editor.placeholder', { template }))
}
