import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './scripts/chromium.mjs';

// Everything runs at once, on machines that may be slow: time runs out only for what hangs.
const patience = {
  testTimeout: 180_000,
  hookTimeout: 180_000,
  expect: { poll: { timeout: 60_000 } },
  setupFiles: ['tests/kit/patience.ts'],
};

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          ...patience,
          name: 'rules',
          environment: 'node',
          isolate: false,
          setupFiles: [...patience.setupFiles, 'tests/kit/fresh-modules.ts'],
          include: ['src/**/*.test.ts', 'backend/**/*.test.ts', 'scripts/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts', '**/node_modules/**'],
        },
      },
      {
        test: {
          ...patience,
          name: 'journeys',
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          globalSetup: ['tests/kit/site.ts'],
        },
      },
      {
        test: {
          ...patience,
          name: 'screens',
          include: ['src/**/*.browser.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() ?? 'chromium' } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
