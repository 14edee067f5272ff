import { defineConfig } from '@playwright/test'

// Without a graphics card, blurring what lies behind a dialog is a third of a scenario's work.
process.env.RIDEVA_BROWSER_ARGS ??= '--blink-settings=prefersReducedTransparency=true'

export default defineConfig({
  testDir: 'e2e',
  testMatch: '**/*.e2e.ts',
  fullyParallel: true,
  workers: Number(process.env.RIDEVA_TEST_WORKERS ?? 4),
  retries: 0,
  timeout: 120_000,
  expect: { timeout: 20_000 },
  reporter: 'list',
})
