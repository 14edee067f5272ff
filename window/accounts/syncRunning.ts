import { ref } from 'vue'

/** A sync run is starting or active. */
export const syncRunning = ref(false)
