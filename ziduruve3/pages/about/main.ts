/*
 * Mounts AboutPage as a Vue app on the #app element.
 */
import { createApp } from 'vue'
import AboutPage from './AboutPage.vue'

createApp(AboutPage).mount('#app')
