import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { makePillar } from '#kit/plans.ts';
import { button, field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { closeCreateSheet } from './create-frame.ts';
import { openNewDesign } from './design-sheet.ts';

afterEach(() => {
  closeCreateSheet();
  document.body.replaceChildren();
});

test('Without a pillar, creating a goal starts with creating one', async () => {
  const store = makeStore({ pillars: [makePillar('Unassigned', { system: 'unassigned' })] });
  const hooks = { toast: vi.fn() };
  openNewDesign(store, 'vision', hooks);
  expect(button('Add goal').matches(':disabled')).toBe(true);
  press('Add pillar');
  await userEvent.keyboard('{Enter}');
  // Enter is handled asynchronously.
  await new Promise((done) => setTimeout(done));
  await userEvent.keyboard('Body{Enter}');
  await vi.waitFor(() => expect(hooks.toast).toHaveBeenCalledWith('Body added'));

  openNewDesign(store, 'vision', hooks);
  await userEvent.selectOptions(field('Stage'), 'dream');
  await userEvent.type(field('Title'), 'Sail{Enter}');
  await vi.waitFor(() => expect(hooks.toast).toHaveBeenCalledWith('Sail added'));
  expect(store.data.goals).toEqual([expect.objectContaining({ title: 'Sail', status: 'dormant' })]);
  expect(document.querySelector('.newitem')).toBeNull();
});
