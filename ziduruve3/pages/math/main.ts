/*
 * Loads two stylesheets and mounts MathPage as a Vue app on #app.
 */
import { createApp } from 'vue'
import MathPage from './MathPage.vue'
import '../../ui/texErrors.css'
import './math.css'

createApp(MathPage).mount('#app')
