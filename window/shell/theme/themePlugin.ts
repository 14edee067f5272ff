import { kitLocaleAdapter } from '@window/services/i18n'
import type { App, Component } from 'vue'
import { createVuetify, type IconProps } from 'vuetify'
import { drawCustomIcon } from './customIcons'
import { kitDefaults } from './kitDefaults'
import { themes } from './themes'

const CustomIcon = ({ icon, tag }: IconProps) =>
  drawCustomIcon(String(icon), tag as string | Component)
CustomIcon.props = ['icon', 'tag']

/** Installs the component kit. Its components are imported by the build wherever they are used. */
export function themePlugin(app: App): void {
  app.use(
    createVuetify({
      // The kit writes a style sheet for every theme it knows, so others are added when chosen.
      theme: { defaultTheme: 'light0', themes: { light0: { ...themes.light0 } } },
      icons: { defaultSet: 'mdi', sets: { custom: { component: CustomIcon } } },
      locale: { adapter: kitLocaleAdapter },
      defaults: kitDefaults,
    }),
  )
}
