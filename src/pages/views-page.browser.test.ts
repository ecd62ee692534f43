import { expect, test } from 'vitest';
import { showInParts } from '#kit/drawn-screen.ts';
import { field, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderViewsPage } from './views-page.ts';

/** Draws the page at an address without a view. */
function openViews(query = '') {
  const store = makeStore();
  const went: string[] = [];
  const host = {
    page: { view: 'views', query },
    go: (route: string) => void went.push(route),
    embeddable: () => [],
    render: () => undefined,
  };
  const frame = document.createElement('main');
  document.body.replaceChildren(frame);
  showInParts(frame, () => renderViewsPage(store, host));
  return { store, went };
}

test('the address of a deleted view says so', () => {
  // No view has this id, so a query that is not empty is enough to get the other message.
  openViews('gone');
  expect(document.body.textContent).toContain('That view is gone');
  expect(document.body.textContent).not.toContain('No views yet.');
});

test('the first view is made from its name, and an empty name makes none', () => {
  const { store, went } = openViews();
  // Two ways to end up without a view: "Create" with only spaces, and "Cancel" after a real name.
  // Each round starts from the button again, which shows that the form closed.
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
  // The store makes the id, so the expected route is built from the saved view.
  const [view] = store.layouts('dashboard');
  expect(store.layouts('dashboard')).toMatchObject([{ name: 'Deep work' }]);
  expect(went).toEqual([`views?q=${view?.id}`]);
});
