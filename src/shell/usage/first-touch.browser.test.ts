import { afterEach, beforeEach, expect, test } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { buildFirstTouch, ensureFirstTouch, parseFirstTouchCookie } from './first-touch.ts';

const forget = () => {
  // biome-ignore lint/suspicious/noDocumentCookie: as the application writes it.
  document.cookie = 'ad_ft=; max-age=0; path=/';
};
beforeEach(() => {
  buildConfig.ownDomain = 'orvane.example';
  forget();
});
afterEach(() => {
  buildConfig.ownDomain = '';
  forget();
});

const at = '2026-03-02T10:00:00.000Z';

test.each([
  ['a search', 'https://www.search.example/', { ref: 'search.example' }],
  ['a page elsewhere', 'https://blog.example/planners?id=3', { ref: 'blog.example/planners' }],
  ['the product’s own site', 'https://www.orvane.example/pricing', { ref: '' }],
  ['a name that only ends alike', 'https://notorvane.example/', { ref: 'notorvane.example' }],
  ['this machine', 'http://localhost:4173/', { ref: '' }],
  ['nowhere', '', { ref: '' }],
])('a visit from %s', (_, referrer, expected) => {
  const touch = buildFirstTouch('https://app.orvane.example/start', referrer, at);
  expect(touch).toEqual({ land: '/start', at, ...expected });
});

test("campaign tags are stored if they aren't empty, and shortened", () => {
  const address = `https://orvane.example/?utm_source=%20&utm_medium=mail&utm_campaign=${'x'.repeat(200)}`;
  expect(buildFirstTouch(address, '', at)).toEqual({
    ref: '',
    land: '/',
    at,
    utm_medium: 'mail',
    utm_campaign: 'x'.repeat(80),
  });
});

test("a later visit doesn't replace the first one, but an invalid cookie is replaced", () => {
  // biome-ignore lint/suspicious/noDocumentCookie: as a page elsewhere may have written it.
  document.cookie = 'ad_ft=%7B%22ref%22%3A%22x%22%7D; path=/';
  const first = ensureFirstTouch();
  expect(first.at).toBeTruthy();
  expect(parseFirstTouchCookie(`other=1; ${document.cookie}`)).toEqual(first);
  history.replaceState(null, '', '#elsewhere');
  expect(ensureFirstTouch()).toEqual(first);
});
