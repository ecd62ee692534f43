import { expect, test } from 'vitest';
import { press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { pagePieces } from '#shell/page-builders.ts';
import './views-page.ts';

test('the first view is made by its name, and an empty name makes none', () => {
  const store = makeStore();
  const went: string[] = [];
  const host = {
    page: { view: 'views', query: '' },
    go: (route: string) => void went.push(route),
    embeddable: () => [],
    render: () => undefined,
  };
  const draw = () => {
    const drawn = pagePieces.renderNoViewsPage?.(store, host);
    document.body.replaceChildren(...(drawn ? [drawn] : []));
  };
  draw();
  for (const leave of ['Create', 'Cancel']) {
    press('+ New view');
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
