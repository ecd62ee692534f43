/*
 * Checks in a real browser that each part offered for a card has a style that hides it. A card is
 * drawn once in a box, and the box then gets one hiding class after another while the visible
 * elements are counted. The result depends on the imported style sheets, since the cards
 * themselves are not drawn again.
 */
import { expect, test } from 'vitest';
import '#foundation/theme.css';
import '#pages/engine/block-frame.css';
import { makeHabit, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { renderNoteCard } from '#notes/cards/note-card.ts';
import {
  type DisplayOption,
  habitCardParts,
  noteCardParts,
  taskCardParts,
} from '#plan/pages/display-options.ts';
import { visibleFieldOptions } from '#plan/settings/test-features.ts';
import { renderHabitCard } from '#tasks/habits/habit-card.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';

/**
 * Filled in richly on purpose: a part with nothing to show would leave the count unchanged and
 * fail the test.
 */
const task = makeTask('Call Ben', {
  note: 'About the boat',
  scheduledFor: '2026-03-05',
  scheduledStart: '09:00',
  deadline: '2026-03-06',
  repeat: { unit: 'day', n: 1, from: 'scheduled' },
  stageId: 'stage-inbox',
});
const habit = makeHabit('Drink', {
  recurrence: { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6], timesPerDay: 3 },
});
const note = makeNote('Trip', { body: 'By train', notebookId: 'np-1', imageUrl: 'data:image/gif;base64,' });
const store = makeStore({
  tasks: [task],
  habits: [habit],
  notes: [note],
  notepads: [{ id: 'np-1', name: 'Travel', sections: [], order: 0, createdAt: '' }],
  settings: { taskDeadlines: true },
});

test.each<[kind: string, parts: readonly DisplayOption[], draw: () => HTMLElement]>([
  [
    'task',
    visibleFieldOptions(store.data, taskCardParts),
    () => renderTaskRow(store, task, { showWhen: true }),
  ],
  ['habit', habitCardParts, () => renderHabitCard(store, habit, '2026-03-04')],
  ['note', noteCardParts, () => renderNoteCard(store, note)],
])('each part of the card of a %s can be hidden', (kind, parts, draw) => {
  const box = document.createElement('div');
  document.body.replaceChildren(box);
  box.append(draw());
  const shown = () => [...box.querySelectorAll('*')].filter((element) => element.checkVisibility()).length;
  const whole = shown();
  // Rows of tasks don't show how long they take.
  const kept = parts.filter(({ id }) => {
    // Assigning `className` replaces the class of the part before, so each part is measured alone
    // against `whole`.
    box.className = `hide-${kind}-${id}`;
    return id !== 'est' && shown() === whole;
  });
  // Comparing with an empty list makes a failure name the parts that stayed visible.
  expect(kept).toEqual([]);
});
