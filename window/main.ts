import './shell/styles/index.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { createRouter, createWebHistory } from 'vue-router'
import { keepEventOrder } from './kit/eventOrder'
import { focused } from './kit/forms/focused'
import { i18n } from './services/i18n'
import { reportFatalError } from './services/fatalError'
import WindowView from './shell/root/WindowView.vue'
import { routeTable } from './shell/routeTable'
import { themePlugin } from './shell/theme/themePlugin'

const history = createWebHistory()
/** While a link is pointed at, the browser shows its address over the window, unless it is none. */
history.createHref = (path) => `http://#${path}`
const router = createRouter({ history, routes: routeTable })
router.onError(reportFatalError)

// Text that is laid out before its fonts are there is laid out twice, at first in fonts that the browser has to find.
const fonts = [400, 600, 700, 800].map((weight) => `${weight} 1em Nunito`)
for (const font of [...fonts, '1em "Material Design Icons"']) {
  document.fonts.load(font).catch(() => {})
}

keepEventOrder()
const app = createApp(WindowView)
app.config.errorHandler = reportFatalError
app.directive('focused', focused)
app.use(createPinia()).use(i18n).use(themePlugin).use(router).mount('#app')
