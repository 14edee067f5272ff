/*
 * Starts the preview page in the element with id app.
 */
import { createApp } from 'vue'
import PreviewPage from './PreviewPage.vue'
import './styles/index.css'

createApp(PreviewPage).mount('#app')
