/*
 * Starts the screenplay page in the element with id app.
 */
import { createApp } from 'vue'
import ScreenplayPage from './ScreenplayPage.vue'
import './screenplay.css'
import './characterColors.css'

createApp(ScreenplayPage).mount('#app')
