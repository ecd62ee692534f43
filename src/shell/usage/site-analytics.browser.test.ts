import { afterEach, expect, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { pageNameOfHash, startSiteAnalytics } from './site-analytics.ts';

const before = { ...buildConfig };
afterEach(() => {
  Object.assign(buildConfig, before);
  history.replaceState(null, '', location.pathname + location.search);
  for (const script of document.querySelectorAll('script[src*="gtag"]')) script.remove();
});

test.each([
  ['', 'home'],
  ['#', 'home'],
  ['#list?q=l-secret-plan', 'list'],
  [`#${'week'.repeat(20)}`, 'week'.repeat(10)],
  ['#access_token=eyJhbGciOi.secret&refresh_token=x', 'home'],
])('the hash %j is counted as the page %s', (hash, page) => {
  expect(pageNameOfHash(hash)).toBe(page);
});

test('visits are counted only in the live application, with their pages and events', async () => {
  // The script of the analytics service isn't loaded.
  vi.spyOn(document.head, 'append').mockImplementation(() => {});
  Object.assign(buildConfig, { analyticsId: 'G-1', analyticsHosts: ['app.orvane.example'] });
  startSiteAnalytics();
  trackEvent('task_added');
  expect(globalThis.dataLayer).toBeUndefined();

  localStorage.removeItem('orvane.firstOpen.v1');
  Object.assign(buildConfig, { analyticsHosts: [location.hostname], appOrigin: 'https://orvane.example' });
  startSiteAnalytics();
  startSiteAnalytics();
  location.hash = '#list?q=l-1';
  await new Promise((resolve) => addEventListener('hashchange', resolve, { once: true }));
  trackEvent('task_added', { count: 1 });
  const events = (globalThis.dataLayer ?? []).map((words) => Array.from(words as ArrayLike<unknown>));
  const told = events.filter(([kind]) => kind === 'event').map(([, name, properties]) => [name, properties]);
  expect(told).toEqual([
    ['page_view', { page_location: 'https://orvane.example/home', page_title: 'home', platform: 'web' }],
    ['app_opened', { platform: 'web' }],
    ['app_first_open', { platform: 'web' }],
    ['page_view', { page_location: 'https://orvane.example/list', page_title: 'list', platform: 'web' }],
    ['task_added', { count: 1, platform: 'web' }],
  ]);
});
