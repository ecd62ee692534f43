import { loadConfigFromFile } from 'vite';
import { expect, test } from 'vitest';

test('the build settings can be read outside a page', async () => {
  const env = { command: 'build', mode: 'production' } as const;
  const found = await loadConfigFromFile(env, 'vite.config.ts', undefined, 'silent');
  expect(found?.config.plugins).toBeDefined();
});
