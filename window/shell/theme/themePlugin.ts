import { kitLocaleAdapter } from '@window/services/i18n'
import type { App, Component, VNode } from 'vue'
import { createVuetify, type IconProps } from 'vuetify'
import { drawCustomIcon } from './customIcons'
import { drawFontIcon } from './fontIcons'
import { kitDefaults } from './kitDefaults'
import { themeName, themes } from './themes'

function iconSet(draw: (name: string, tag: string | Component) => VNode) {
  const component = ({ icon, tag }: IconProps) => draw(String(icon), tag as string | Component)
  component.props = ['icon', 'tag']
  return { component }
}

/** Installs the component kit. Its components are imported by the build wherever they are used. */
export function themePlugin(app: App): void {
  // The host makes the browser prefer what the settings say.
  const first = themeName(matchMedia('(prefers-color-scheme: dark)').matches, 0)
  app.use(
    createVuetify({
      // The kit writes a style sheet for every theme it knows, so others are added when chosen.
      theme: { defaultTheme: first, themes: { [first]: { ...themes[first] } } },
      icons: {
        defaultSet: 'mdi',
        sets: { mdi: iconSet(drawFontIcon), custom: iconSet(drawCustomIcon) },
      },
      locale: { adapter: kitLocaleAdapter },
      defaults: kitDefaults,
    }),
  )
}
