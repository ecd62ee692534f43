import { playwright } from '@vitest/browser-playwright';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';
import { findChromium, findEngines } from './scripts/browsers.mjs';
import { testPostgres } from './tests/kit/postgres.ts';

// Much runs at once, on machines that may be slow: time runs out only for what hangs. The three kinds of tests follow
// one another: browsers that have to share a machine with all the others lose focus and frames. Whoever runs a few
// files alone learns of a failure sooner.
const isLongRun = Boolean(process.env.ORVANE_WHOLE_RUN || process.env.ORVANE_SLOWDOWN);
const patienceMs = isLongRun ? 60_000 : 15_000;
const patience = {
  testTimeout: 180_000,
  hookTimeout: 180_000,
  expect: { poll: { timeout: patienceMs } },
  provide: { patienceMs },
  setupFiles: ['tests/kit/patience.ts'],
};

// The device's time zone is the same wherever the tests run.
process.env.TZ = 'UTC';

const rules = {
  ...patience,
  sequence: { groupOrder: 0 },
  environment: 'node',
  isolate: false,
  setupFiles: [...patience.setupFiles, 'tests/kit/fresh-modules.ts'],
  exclude: ['**/*.browser.test.ts', '**/node_modules/**'],
} satisfies TestProjectInlineConfiguration['test'];

// The backend once more, on a Postgres server as hosts have it.
const server = testPostgres();
const onPostgres: TestProjectInlineConfiguration[] = server
  ? [
      {
        test: {
          ...rules,
          name: 'postgres',
          env: { ORVANE_TEST_POSTGRES: server },
          include: ['backend/**/*.test.ts'],
          globalSetup: ['tests/kit/postgres.ts'],
        },
      },
    ]
  : [];

// The main ways and the editor, in each engine that people use.
const inEngines = findEngines().map(
  (engine): TestProjectInlineConfiguration => ({
    test: {
      ...patience,
      name: engine,
      provide: { ...patience.provide, engine },
      sequence: { groupOrder: 3 },
      environment: 'node',
      include: ['tests/engines/**/*.test.ts'],
      globalSetup: ['tests/kit/site.ts'],
    },
  }),
);

export default defineConfig({
  test: {
    // Taken from here alone, whatever a project says.
    browser: { connectTimeout: 600_000 },
    projects: [
      {
        test: {
          ...rules,
          name: 'rules',
          include: ['src/**/*.test.ts', 'backend/**/*.test.ts', 'scripts/**/*.test.ts'],
        },
      },
      ...onPostgres,
      {
        test: {
          ...patience,
          name: 'journeys',
          sequence: { groupOrder: 1 },
          environment: 'node',
          // Each has a whole browser: more at once take as long, and get in each other's way.
          maxWorkers: '50%',
          include: ['tests/*.test.ts'],
          globalSetup: ['tests/kit/site.ts'],
        },
      },
      {
        test: {
          ...patience,
          name: 'screens',
          env: { ORVANE_SEED: process.env.ORVANE_SEED ?? '' },
          sequence: { groupOrder: 2 },
          setupFiles: [
            ...patience.setupFiles,
            'tests/kit/fresh-device.ts',
            'tests/kit/way-back.ts',
            'tests/kit/drawn-after-events.ts',
            'tests/kit/other-rooms.ts',
          ],
          include: ['src/**/*.browser.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            connectTimeout: patience.testTimeout,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() ?? 'chromium' } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      ...inEngines,
    ],
  },
});
