import { beforeEach, expect, test } from 'vitest';
import { effect } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeList, makePillar } from '#kit/plans.ts';
import { button, buttonsNamed, choose, field, press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { areaAccessLevel, assistantAreas } from '#plan/assistant/assistant-access.ts';
import { usualInstructions } from '#plan/assistant/assistant-manner.ts';
import type { CoachPrefs } from '#plan/document/settings-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderAccessLevels, renderPrivateItems } from './access-editors.ts';
import { renderAssistantPersona, renderInstructionsEditor } from './instructions-and-tone.ts';

type Editor = (store: PlanStore) => HTMLElement[];

/** Shows an editor and keeps it up to date. */
function open(editor: Editor, coach?: CoachPrefs, records: Parameters<typeof makeStore>[0] = {}): PlanStore {
  const store = makeStore({ ...records, ...(coach && { settings: { coach } }) });
  const place = document.createElement('main');
  document.body.replaceChildren(place);
  effect(place, () => place.replaceChildren(...editor(store)));
  return store;
}

const group = (name: string) => document.querySelector<HTMLElement>(`[role="group"][aria-label="${name}"]`);
const pick = (name: string, choice: string) => press(choice, group(name) ?? document);

function leave(name: string, text: string): void {
  write(name, text).blur();
  drawNow();
}

beforeEach(() => document.body.replaceChildren());

test('an area gets its own level, without allowing more in any other area', () => {
  const store = open(renderAccessLevels, { general: 'read' });
  const levels = () =>
    assistantAreas.map(({ id }) => areaAccessLevel(store.data.settings.coach, id)).join(' ');
  pick('Tasks', 'None');
  expect(levels()).toBe('read none read read read read');
  pick('General Assistant capabilities', 'Read / Create / Delete');
  expect(levels()).toBe('delete delete delete delete delete delete');
  pick('General Assistant capabilities', 'Custom');
  expect(levels()).toBe('read none read read read read');
  expect(buttonsNamed('Switch to Custom')).toEqual([]);
});

test.each(['Switch to Custom', 'Custom'])(
  '“%s” alone gives the Assistant nothing that it was denied',
  (choice) => {
    const store = open(renderAccessLevels, { general: 'none' });
    press(choice);
    expect(store.data.settings.coach?.general).toBe('custom');
    expect(areaAccessLevel(store.data.settings.coach, 'events')).toBe('none');
  },
);

test('the name of the Assistant has a single line, or is the default one', () => {
  const store = open(renderAssistantPersona);
  leave("Assistant's name", ` <b>Ada Lovelace of the Analytical Engine `);
  expect(store.data.settings.coach?.name).toBe('b Ada Lovelace of the Analytic');
  leave("Assistant's name", '  ');
  expect(store.data.settings.coach).not.toHaveProperty('name');
});

test('the instructions can be empty, and resetting them to the default can be undone', () => {
  const store = open(renderInstructionsEditor);
  const name = 'My instructions for Assistant';
  const text = () => field<HTMLTextAreaElement>(name).value;
  expect(text()).toBe(usualInstructions);
  expect(button('Reset to default')).toHaveProperty('disabled', true);
  leave(name, 'x'.repeat(600));
  expect(store.data.settings.coach?.instructions).toHaveLength(500);
  leave(name, '');
  expect(text()).toBe('');
  expect(document.body.textContent).toContain('0 of 500 characters');
  press('Reset to default');
  expect(text()).toBe(usualInstructions);
  press('Undo');
  expect(text()).toBe('');
});

test('each item that can be private is offered once, until there is nothing left', () => {
  const store = open(renderPrivateItems, undefined, {
    lists: [makeList('Diary')],
    pillars: [makePillar('Health')],
    notepads: [],
  });
  const offered = () => [...field<HTMLSelectElement>('Link').options].map(({ text }) => text);
  expect(offered()).toEqual(['+ Link', 'Diary', 'Health', 'Orvane only']);
  for (const name of offered().slice(1)) choose('Link', name);
  expect(field('Link').disabled).toBe(true);
  press('Remove Health');
  expect(store.data.settings.coach?.privateRefs?.map(({ kind }) => kind)).toEqual(['list', 'calendar']);
  expect(offered()).toEqual(['+ Link', 'Health']);
});
