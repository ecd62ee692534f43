import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildConfig, isDevBuild } from '#foundation/build-settings.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { PlanStore } from '#store/plan-store.ts';
import { answerCopyToDev, copyFromLive, setCopyEmailSource } from './developer-copy.ts';

vi.mock('#foundation/build-settings.ts', { spy: true });

const live = buildConfig.appOrigin;
const report = vi.fn();
let store: PlanStore;

const send = (data: unknown, origin = live) =>
  window.dispatchEvent(new MessageEvent('message', { data, origin }));
const copyOf = (email: string) => ({
  kind: 'orvane-copy-to-dev',
  email,
  data: makePlan({ tasks: [makeTask('Live')], settings: { experimental: true, googleLink: 'live' } }),
});

beforeEach(() => {
  vi.useFakeTimers();
  report.mockReset();
  store = new PlanStore(makePlan({ tasks: [makeTask('Dev')] }), { save: async () => {} });
  setCopyEmailSource(() => 'Ann@Example.com');
  vi.spyOn(window, 'open').mockReturnValue(window);
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('takes the person’s own plan from the live application, and accepts no other sender', () => {
  store.updateSettings({ googleLink: 'dev' });
  copyFromLive(store, report);
  expect(window.open).toHaveBeenCalledWith(
    `${live}/#copy-to-dev?for=ann%40example.com`,
    'orvane-copy',
    'width=520,height=640',
  );
  send(copyOf('ann@example.com'), 'https://elsewhere.example');
  send({ kind: 'something else', data: makePlan() });
  expect(report).not.toHaveBeenCalled();

  send(copyOf('ANN@example.com'));
  expect(report).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^Copied .* as orvane-backup-.*-dev-before-copy\.json\.$/),
  );
  expect(store.data.tasks.map(({ title }) => title)).toEqual(['Live']);
  expect(store.data.settings).not.toHaveProperty('experimental');
  expect(store.data.settings.googleLink).toBe('dev');
  vi.advanceTimersByTime(100_000);
  expect(report).toHaveBeenCalledOnce();
});

test.each([
  ['nobody is signed in', () => setCopyEmailSource(() => undefined), 'Sign in to dev first'],
  ['the popup is blocked', () => vi.mocked(window.open).mockReturnValue(null), 'The popup was blocked'],
  [
    'another account answers',
    () => setTimeout(() => send(copyOf('bob@example.com'))),
    'not yours (ann@example.com)',
  ],
  ['nobody answers', () => {}, 'Live did not answer'],
])('copies nothing if %s', (_, prepare, message) => {
  prepare();
  copyFromLive(store, report);
  vi.advanceTimersByTime(90_000);
  expect(report).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(message));
  expect(store.data.tasks.map(({ title }) => title)).toEqual(['Dev']);
});

test('the live application sends its plan once, only to the development copy, and only to testers who request their own', () => {
  vi.mocked(isDevBuild).mockReturnValue(false);
  Object.assign(buildConfig, { testerEmails: ['ann@example.com'], devOrigin: 'https://dev.example' });
  const opener = { postMessage: vi.fn() };
  window.opener = opener;
  vi.spyOn(window, 'close').mockImplementation(() => {});
  location.hash = '#copy-to-dev?for=Ann%40Example.com';

  const data = structuredClone(store.data);
  store.updateSettings({ googleLink: 'live' });
  answerCopyToDev(store, { email: 'bob@example.com', status: { state: 'synced' } });
  answerCopyToDev(store, { email: 'ann@example.com', status: { state: 'syncing' } });
  expect(opener.postMessage).not.toHaveBeenCalled();
  const account = { email: 'Ann@example.com', status: { state: 'synced' } };
  for (let times = 0; times < 2; times++) answerCopyToDev(store, account);
  const message = { kind: 'orvane-copy-to-dev', email: 'ann@example.com', data };
  expect(opener.postMessage).toHaveBeenCalledExactlyOnceWith(message, 'https://dev.example');
  window.opener = null;
  location.hash = '';
});
