import { preprocessCSS, resolveConfig } from 'vite';
import { expect, test, vi } from 'vitest';
import { pointerStyles } from './pointer-styles.ts';

test('hover styles only apply on devices with a pointer', async () => {
  const css = { postcss: { plugins: [pointerStyles] } };
  vi.stubEnv('NODE_ENV', 'test');
  const config = await resolveConfig({ configFile: false, logLevel: 'silent', css }, 'serve', 'test', 'test');
  vi.unstubAllEnvs();
  const built = async (style: string) =>
    (await preprocessCSS(style, 'style.css', config)).code.replaceAll(/\s+/g, ' ').trim();
  expect(await built('.a { &:hover, &.on { top: 0 } }')).toBe(
    '.a { &.on { top: 0 } @media (hover: hover) { &:hover { top: 0 } } }',
  );
  const others = '.a:not(:hover, :focus) { top: 0 } @media (hover: hover) { .a:hover { top: 0 } }';
  expect(await built(others)).toBe(others);
});
