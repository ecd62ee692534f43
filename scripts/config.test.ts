import { loadConfigFromFile } from 'vite';
import { expect, test } from 'vitest';

test('the settings of the build can be read where no page runs yet', async () => {
  const env = { command: 'build', mode: 'production' } as const;
  const found = await loadConfigFromFile(env, 'vite.config.ts', undefined, 'silent');
  expect(found?.config.plugins).toBeDefined();
});
