/*
 * Runs the tests with the path aliases of the Vite build, allowing each a minute and using at most
 * four workers.
 */
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { alias } from './vite.config.ts'

export default defineConfig({
  plugins: [vue()],
  resolve: { alias },
  cacheDir: '.cache/vitest',
  test: {
    include: ['{shared,i18n,host,window,ziduruve3,e2e}/**/*.test.ts'],
    testTimeout: 60_000,
    maxWorkers: 4,
    server: { deps: { inline: ['@material/material-color-utilities', 'vuetify'] } },
  },
})
