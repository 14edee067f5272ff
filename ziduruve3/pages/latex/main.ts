/*
 * Loads three stylesheets and mounts LatexPage as a Vue app on #app.
 */
import { createApp } from 'vue'
import LatexPage from './LatexPage.vue'
import '../../ui/texErrors.css'
import './document.css'
import './nodeViews.css'

createApp(LatexPage).mount('#app')
