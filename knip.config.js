const STYLE_REFERENCE = /(?:@import |url\()'([^'/][^':]*)'/g

export default {
  entry: [
    'host/{main,electronMain}.ts',
    'window/main.ts',
    'ziduruve3/pages/*/main.ts',
    'i18n/*/index.ts',
    'scripts/*.js',
    'bench/run.ts',
    'bench/**/*.bench.ts',
    // Bundled by path, to run inside a page.
    'host/platform/chromium/page/main.ts',
    'host/platform/electron/preload.ts',
    'bench/typing/bareEditor.ts',
    'e2e/resilience/saveInPage.ts',
    'e2e/views/seed/seedInPage.ts',
    'e2e/electron/fakeElectron.ts',
  ],
  project: ['{shared,i18n,host,window,ziduruve3,e2e,bench,scripts}/**/*.{ts,js,vue,css}'],
  ignore: [
    '**/*.d.ts',
    'window/public/**',
    // Part of the kit, for pictures that are shown straight from a service.
    'window/kit/RemoteThumbnailView.vue',
  ],
  // Reached from scripts, by path or by command.
  ignoreDependencies: ['@bybas/weather-icons', '@img/sharp-wasm32', 'vue-tsc'],
  // The system's own, for installing a browser and for the scenarios with a full disk or real keys.
  ignoreBinaries: ['apt-get', 'unshare', 'Xvfb'],
  ignoreExportsUsedInFile: true,
  compilers: {
    css: (text) =>
      [...text.matchAll(STYLE_REFERENCE)].map(([, path]) => `import '${path}'`).join('\n'),
  },
}
