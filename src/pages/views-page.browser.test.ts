import { expect, test } from 'vitest';
import { showInParts } from '#kit/drawn-screen.ts';
import { field, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderViewsPage } from './views-page.ts';

test('the first view is made from its name, and an empty name makes none', () => {
  const store = makeStore();
  const went: string[] = [];
  const host = {
    page: { view: 'views', query: '' },
    go: (route: string) => void went.push(route),
    embeddable: () => [],
    render: () => undefined,
  };
  const frame = document.createElement('main');
  document.body.append(frame);
  showInParts(frame, () => renderViewsPage(store, host));
  for (const leave of ['Create', 'Cancel']) {
    press('+ New view');
    expect(document.activeElement).toBe(field('Name of the view'));
    write('Name of the view', leave === 'Create' ? '  ' : 'Never mind');
    press(leave);
    expect(document.body.textContent).toContain('No views yet.');
  }
  press('+ New view');
  write('Name of the view', ' Deep work ');
  pressKey('Enter');
  const [view] = store.layouts('dashboard');
  expect(store.layouts('dashboard')).toMatchObject([{ name: 'Deep work' }]);
  expect(went).toEqual([`views?q=${view?.id}`]);
});
