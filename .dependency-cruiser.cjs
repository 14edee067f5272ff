/**
 * Builds the rules by which dependency-cruiser rejects imports that break the layering of the
 * source folders. The order of names in FLOORS is itself the rule: each floor may import its own
 * folder and those listed before it. The generated floor rules join fixed ones on cycles, on
 * imports between runtimes and on who may import certain packages.
 */
const onlyIn = (folder, name) => ({
  name: `${name}-stays-in-its-layer`,
  severity: 'error',
  from: { path: '^(shared|host|window|ziduruve3)/', pathNot: `^${folder}/` },
  to: { path: `node_modules/${name}/` },
})

/** From the ground up: a folder imports only itself and those before it. */
const FLOORS = {
  host: ['disk', 'platform', 'app', 'journal', 'media', 'files', 'import'],
  window: [
    'services',
    'kit',
    'accounts',
    'journal',
    'coach',
    'editor',
    'manage',
    'views',
    'companion',
    'chat',
    'shell',
  ],
  ziduruve3: ['formats', 'bridge', 'ui', 'analysis', 'wordexport', 'setup', 'commands', 'pages'],
}

/**
 * For `host/app`, third in its list, `pathNot` becomes `^host/(disk|platform|app)/`, so an import
 * of `host/journal` is an error. A new folder needs a place in FLOORS: until then no floor rule
 * starts from it, yet every listed floor is forbidden to import it.
 */
const floorRules = Object.entries(FLOORS).flatMap(([runtime, floors]) =>
  floors.map((floor, at) => ({
    name: `${runtime}-${floor}-imports-no-higher-floor`,
    severity: 'error',
    from: { path: `^${runtime}/${floor}/` },
    to: { path: `^${runtime}/`, pathNot: `^${runtime}/(${floors.slice(0, at + 1).join('|')})/` },
  })),
)

module.exports = {
  forbidden: [
    {
      name: 'no-cycles',
      severity: 'error',
      from: {},
      to: { circular: true, viaOnly: { dependencyTypesNot: ['dynamic-import'] } },
    },
    {
      name: 'no-cycles-of-folders',
      severity: 'error',
      scope: 'folder',
      from: {},
      to: { circular: true },
    },
    {
      name: 'runtimes-meet-only-in-shared',
      severity: 'error',
      from: { path: '^(shared|i18n|host|window|ziduruve3)/' },
      to: { path: '^(host|window|ziduruve3|e2e|bench)/', pathNot: '^$1/' },
    },
    {
      name: 'pages-use-zod-without-eval',
      severity: 'error',
      from: { path: '^(shared|window|ziduruve3)/', pathNot: '^shared/zodWithoutEval.ts$' },
      to: { path: 'node_modules/zod/' },
    },
    ...floorRules,
    onlyIn('host/platform/electron', 'electron'),
    onlyIn('host/platform/chromium', 'puppeteer-core'),
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    tsConfig: { fileName: 'tsconfig.json' },
    tsPreCompilationDeps: true,
  },
}
