const onlyIn = (folder, name) => ({
  name: `${name}-stays-in-its-layer`,
  severity: 'error',
  from: { path: '^(shared|host|window|ziduruve3)/', pathNot: `^${folder}/` },
  to: { path: `node_modules/${name}/` },
})

module.exports = {
  forbidden: [
    {
      name: 'no-cycles',
      severity: 'error',
      from: {},
      to: { circular: true, viaOnly: { dependencyTypesNot: ['type-only', 'dynamic-import'] } },
    },
    {
      name: 'runtimes-meet-only-in-shared',
      severity: 'error',
      from: { path: '^(shared|i18n|host|window|ziduruve3)/' },
      to: { path: '^(host|window|ziduruve3|e2e|bench)/', pathNot: '^$1/' },
    },
    {
      name: 'formats-are-pure',
      severity: 'error',
      from: { path: '^ziduruve3/formats/' },
      to: { path: '^ziduruve3/', pathNot: '^ziduruve3/formats/' },
    },
    {
      name: 'pages-use-zod-without-eval',
      severity: 'error',
      from: { path: '^(shared|window|ziduruve3)/', pathNot: '^shared/zodWithoutEval.ts$' },
      to: { path: 'node_modules/zod/' },
    },
    onlyIn('host/platform/electron', 'electron'),
    onlyIn('host/platform/chromium', 'puppeteer-core'),
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    tsConfig: { fileName: 'tsconfig.json' },
    tsPreCompilationDeps: true,
  },
}
