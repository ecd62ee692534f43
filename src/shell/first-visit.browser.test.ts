import { beforeEach, expect, test, vi } from 'vitest';
import { writeStoredJson } from '#foundation/device-storage.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { startShell } from '#kit/started-shell.ts';
import { makeStore } from '#kit/stores.ts';
import type { AppShell } from './app-shell.ts';
import { registerPagePieces, registerPages } from './page-builders.ts';

vi.mock(import('#cloud/backend-settings.ts'), () => ({
  backendSettings: () => ({ url: 'https://backend.example', anonKey: 'key' }),
}));

const screen = ({ page, query }: { page: string; query: string }) =>
  buildElement('h1', null, `${page} ${query}`);
registerPages({ shared: screen });
registerPagePieces({
  renderDashboard: (_store, _layout, { page }) => screen({ page: page.view, query: page.query }),
});

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

const signIn = () => writeStoredJson('orvane.session.v1', { userId: 'u1' });

function open(hash: string): AppShell {
  document.body.replaceChildren();
  return startShell(hash, makeStore(), { demo: false });
}

const heading = () => document.querySelector('h1')?.textContent;

test('only the first visit begins on Today', () => {
  signIn();
  expect([open('week').current, heading(), location.hash]).toEqual(['today', 'today ', '#today']);
  expect([open('week').current, heading()]).toEqual(['week', 'week ']);
});

test('a new person who was invited arrives at the shared item', async () => {
  const shell = open('shared?q=s1');
  expect(heading()).toBe('Sign in');
  // Signing in with Google returns to another address.
  history.replaceState(null, '', '#');
  shell.current = 'today';
  signIn();
  drawNow();
  await expect.poll(heading).toBe('shared s1');
  expect(localStorage.getItem('orvane.welcomed')).toBe('1');
  shell.go('week');
  expect(heading()).toBe('week ');
});

test('if the page itself has the sign-in form, it is simply drawn after that', () => {
  open('shared?q=s1');
  signIn();
  drawNow();
  expect(heading()).toBe('shared s1');
});
