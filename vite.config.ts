import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { build, defineConfig, mergeConfig, type Plugin, type UserConfig } from 'vite'
import vuetify from 'vite-plugin-vuetify'

const at = (...segments: string[]) => join(import.meta.dirname, ...segments)

export const alias = {
  '@shared': at('shared'),
  '@i18n': at('i18n'),
  '@host': at('host'),
  '@window': at('window'),
  '@ziduruve': at('ziduruve3'),
}

/** On a slow computer, the timings would fill the terminal of the first start. */
const checks = { bundlerTimings: false }

const common: UserConfig = {
  envDir: false,
  cacheDir: at('.cache/vite'),
  resolve: { alias },
  worker: { format: 'es', rolldownOptions: { checks } },
  build: {
    reportCompressedSize: false,
    chunkSizeWarningLimit: 4000,
    license: { fileName: 'licences.md' },
    rolldownOptions: { checks },
  },
}

/** `ziduruve3/pages` and each of its folders that holds an `index.html` is a page. */
function framePages(): string[] {
  return ['.', ...readdirSync(at('ziduruve3/pages'))]
    .map((page) => at('ziduruve3/pages', page, 'index.html'))
    .filter((page) => existsSync(page))
}

/** Bundles a script that the host puts into the window's pages into one file beside the host's. */
function pageScript(entry: string, fileName: string, format: 'iife' | 'cjs'): Plugin {
  const lib = { entry: at(entry), name: 'rideva', formats: [format], fileName: () => fileName }
  const options = {
    lib,
    outDir: at('.output/host'),
    emptyOutDir: false,
    rolldownOptions: { external: ['electron'] },
  }
  return {
    name: `page-script:${fileName}`,
    async closeBundle() {
      await build({ ...common, configFile: false, logLevel: 'warn', build: options })
    },
  }
}

/** The list of bundled packages leaves out what only style sheets import. */
function fontNotices(): Plugin {
  const fonts = at('node_modules/@fontsource')
  return {
    name: 'font-notices',
    generateBundle() {
      for (const name of readdirSync(fonts)) {
        const source = readFileSync(join(fonts, name, 'LICENSE'))
        this.emitFile({ type: 'asset', fileName: `fonts/${name}.txt`, source })
      }
    },
  }
}

/**
 * The kit notes only a task later which menu or dialog is on top, so that one Escape does not close the one
 * beneath too. On a busy machine many keys come before that task, and an Escape among them would close another
 * one, or none. So what opens is on top at once, and only what is uncovered waits.
 *
 * Nor does it open a menu again in the tasks after it has closed, since the click that closed it from outside may
 * go on to its button. A key closes nothing from outside, so one that presses the button means it. A choice closes
 * the menu once more in a later task, with those around it, and would then close one that was opened again.
 */
function promptLayers(): Plugin {
  const late = 'setTimeout(() => globalTop.value = _isTop);'
  const prompt = `
    if (!_isTop) globalTop.value = !isActive.value;
    else if (!globalTop.value) {
      const uncovered = setTimeout(() => globalTop.value = true);
      onCleanup(() => clearTimeout(uncovered));
    }`
  const changes = {
    'composables/stack.js': [
      [late, prompt],
      ['watchEffect(() =>', 'watchEffect(onCleanup =>'],
    ],
    'components/VMenu/VMenu.js': [
      ['const clickedOutside =', 'const wasOpen = isActive.value; const clickedOutside ='],
      [
        'isActive.value = false;\n            parent?.closeParents(e)',
        'if (wasOpen) isActive.value = false; parent?.closeParents(e)',
      ],
    ],
    'components/VOverlay/useActivator.js': [['if (reopenLock &&', 'if (reopenLock && e.detail &&']],
  }
  return {
    name: 'prompt-layers',
    transform: {
      filter: {
        id: /vuetify\/lib\/(composables\/stack|components\/(VMenu\/VMenu|VOverlay\/useActivator))\.js$/,
      },
      handler(code, id) {
        const [, replaced = []] = Object.entries(changes).find(([file]) => id.endsWith(file)) ?? []
        for (const [old = '', ours = ''] of replaced) {
          if (!code.includes(old))
            this.error('The kit has changed how it opens and closes what lies on top')
          code = code.replace(old, ours)
        }
        return code
      },
    },
  }
}

const targets = {
  window: (): UserConfig => ({
    root: at('window'),
    plugins: [vue(), vuetify(), promptLayers(), fontNotices()],
    optimizeDeps: {
      // The plugin imports these behind the scanner's back, and each late find reloads the page.
      include: ['vuetify/components/*'],
      rolldownOptions: { plugins: [promptLayers()] },
    },
    // The frames are built into a sub-folder of the same output.
    build: { outDir: at('.output/public'), emptyOutDir: false },
  }),
  ziduruve3: (): UserConfig => ({
    root: at('ziduruve3/pages'),
    base: '/ziduruve3/',
    // Markdown is also read in workers, where the package's form for browsers finds no document.
    resolve: {
      alias: {
        'decode-named-character-reference': at(
          'node_modules/decode-named-character-reference/index.js',
        ),
      },
    },
    define: { 'import.meta.env.BUILD_TIME': Date.now() },
    plugins: [vue(), vuetify()],
    build: {
      outDir: at('.output/public/ziduruve3'),
      emptyOutDir: true,
      // For older browsers, `:dir()` would become a list of languages.
      cssTarget: 'chrome120',
      rolldownOptions: { input: framePages() },
    },
  }),
  host: (): UserConfig => ({
    root: at('host'),
    // Sharp's native library cannot share a process with the GLib that Electron loads on Linux.
    resolve: { alias: { './sharp.mjs': '@img/sharp-wasm32/sharp.node' } },
    ssr: { noExternal: ['sharp', '@img/colour', 'detect-libc', 'semver'] },
    plugins: [
      pageScript('host/platform/chromium/page/main.ts', 'chromiumPage.js', 'iife'),
      pageScript('host/platform/electron/preload.ts', 'electronPreload.cjs', 'cjs'),
    ],
    build: {
      ssr: true,
      target: 'node20',
      outDir: at('.output/host'),
      emptyOutDir: true,
      rolldownOptions: {
        input: [
          'main.ts',
          'electronMain.ts',
          'media/pictures/pictureProcess.js',
          'journal/copyProcess.js',
        ].map((script) => at('host', script)),
        external: ['electron'],
        // Scripts find their neighbours and the application folder by their own address.
        output: { chunkFileNames: '[name]-[hash].js' },
      },
    },
  }),
}

function isTarget(name: string): name is keyof typeof targets {
  return name in targets
}

/** One build per runtime, chosen by `BUILD_TARGET`. */
export default defineConfig(() => {
  const target = process.env.BUILD_TARGET ?? 'window'
  if (!isTarget(target)) throw new Error(`Unknown build target "${target}"`)
  return mergeConfig(common, targets[target]())
})
