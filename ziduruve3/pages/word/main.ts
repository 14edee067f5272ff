/*
 * Mounts the word page and loads its style sheets.
 */
import { createApp } from 'vue'
import WordPage from './WordPage.vue'
import './document.css'
import './nodeViews.css'

createApp(WordPage).mount('#app')
