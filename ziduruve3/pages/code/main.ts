/*
 * Mounts CodePage as a Vue app on the #app element.
 */
import { createApp } from 'vue'
import CodePage from './CodePage.vue'

createApp(CodePage).mount('#app')
