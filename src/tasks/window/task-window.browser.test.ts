import '#foundation/theme.css';
import '#foundation/ui/double-click.ts';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { buildElement } from '#foundation/ui/element.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeList, makeNote, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { planForAi } from '#plan/assistant/plan-for-ai.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { leaveFieldWithPage } from '#shell/typing.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { closeTaskWindow, openTaskWindow } from './task-window.ts';

beforeEach(() => document.body.replaceChildren());
afterEach(closeTaskWindow);

const pressOn = (element: Element | null) => {
  element?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  document.dispatchEvent(new PointerEvent('pointerup'));
};
const dialog = () => document.querySelector<HTMLElement>('.tw');
const rowNames = () => [...document.querySelectorAll('.tw-name')].map((name) => name.textContent);

function open(
  fields: Partial<Task> = {},
  options: { isNew?: boolean; settings?: object; pillars?: Pillar[]; events?: CalendarEvent[] } = {},
): PlanStore {
  const { isNew, ...records } = options;
  const store = makeStore({
    lists: [makeList('Home'), makeList('Work')],
    tasks: [makeTask('Milk', { listId: 'l-home', ...fields }), makeTask('Bread')],
    ...records,
  });
  openTaskWindow(store, 't-milk', { ...(isNew && { isNew }) });
  return store;
}

const milk = (store: PlanStore) => store.data.tasks.find(({ id }) => id === 't-milk');

test('only one window is open at a time, and opening it again changes nothing', () => {
  const store = open();
  const first = dialog();
  openTaskWindow(store, 't-milk');
  expect(dialog()).toBe(first);
  openTaskWindow(store, 't-bread');
  expect([document.querySelectorAll('.tw').length, dialog()?.ariaLabel]).toEqual([1, 'Bread']);
});

test('after a search, closing the window leads to the task on the page', async () => {
  const titleButton = () => buildElement('button', { class: 'title' }, 'Milk');
  const main = buildElement(
    'main',
    { tabIndex: -1 },
    ['2000px', '0'].map((top) =>
      buildElement(
        'div',
        { dataset: { task: 't-milk' }, style: `position: absolute; top: ${top}` },
        titleButton(),
      ),
    ),
  );
  document.body.append(main);
  main.focus();
  open();
  closeTaskWindow();
  await vi.waitFor(() => expect(document.activeElement).toBe(main.querySelectorAll('.title')[1]));
});

test('a new step gets the name that is typed next, and a press on another one keeps what was typed', async () => {
  const store = open();
  const texts = () => milk(store)?.steps?.map(({ text }) => text);
  await userEvent.click(button('+ Step'));
  await userEvent.keyboard('Bottle');
  await userEvent.click(button('+ Step'));
  expect(texts()).toEqual(['Bottle', 'A step']);
  await userEvent.keyboard('Shop');
  await userEvent.click(page.getByText('Bottle', { exact: true }));
  await userEvent.keyboard('{End} and a bag{Enter}');
  expect(texts()).toEqual(['Bottle and a bag', 'Shop']);
});

test('a new step keeps its name when somebody types on after Enter', async () => {
  const store = open();
  await userEvent.click(button('+ Step'));
  await userEvent.keyboard('Bottle{Enter>5/} Shop{Enter}');
  expect(milk(store)?.steps?.map(({ text }) => text)).toEqual(['Bottle', 'Shop']);
});

test('what is typed after the Enter of a step is the next step', async () => {
  const store = open();
  const shortcuts: string[] = [];
  const note = ({ key, target }: KeyboardEvent) => {
    if (target instanceof HTMLButtonElement) shortcuts.push(key);
  };
  document.addEventListener('keydown', note);
  await userEvent.click(button('+ Step'));
  await userEvent.keyboard('Bottle{Enter}shop{Enter}Bag{Enter}');
  document.removeEventListener('keydown', note);
  expect(milk(store)?.steps?.map(({ text }) => text)).toEqual(['Bottle', 'shop', 'Bag']);
  expect(shortcuts).toEqual([]);
});

test('on a phone, the next press in the place of "+ Step" adds another one', async () => {
  await page.viewport(390, 640);
  const store = open();
  const add = button('+ Step');
  add.scrollIntoView({ block: 'center' });
  const { left, top } = add.getBoundingClientRect();
  const pressThere = () =>
    document
      .elementFromPoint(left + 9, top + 9)
      ?.closest('button')
      ?.click();
  for (const _ of [1, 2, 3]) pressThere();
  expect(milk(store)?.steps?.map(({ done }) => done)).toEqual([false, false, false]);
});

describe('a task that was created for the window', () => {
  const beside = () => {
    const scrim = document.querySelector<HTMLElement>('.tw-scrim');
    pressOn(scrim);
    scrim?.click();
  };

  test.each([
    ['×', () => press('Close')],
    ['Escape', () => pressKey('Escape')],
    ['Back', () => history.back()],
    ['a press beside', beside],
  ])('is discarded by %s, with its typed text, and can be restored by Undo', async (_name, leave) => {
    const store = open({}, { isNew: true });
    write('Description', 'Two litres').blur();
    leave();
    await vi.waitFor(() => expect(dialog()).toBeNull());
    expect([milk(store), toastText(), store.trash]).toEqual([undefined, 'Discarded', []]);
    press('Undo');
    expect(milk(store)?.note).toBe('Two litres');
  });

  test('is kept by Save, and when another window replaces this one', () => {
    const saved = open({}, { isNew: true });
    press('Save');
    expect([dialog(), milk(saved)?.title]).toEqual([null, 'Milk']);
    const replaced = open({}, { isNew: true });
    openTaskWindow(replaced, 't-bread');
    expect(milk(replaced)?.title).toBe('Milk');
  });
});

describe('text that is being typed', () => {
  test('is saved however the window is closed', () => {
    const store = open();
    write('Description', 'Two litres');
    press('Milk', dialog() ?? document);
    write('Name', 'Oat milk');
    closeTaskWindow();
    expect(milk(store)).toMatchObject({ title: 'Oat milk', note: 'Two litres' });
  });

  test.each([
    ['Description', () => {}, 'note'],
    ['Name', () => press('Milk', dialog() ?? document), 'title'],
  ])('is not disturbed by changes from elsewhere, which show afterwards: %s', async (name, begin, field) => {
    const store = open();
    begin();
    write(name, 'Half a text').setSelectionRange(4, 4);
    const typedIn = document.activeElement as HTMLInputElement;
    setTimeout(() => store.moveTaskToList('t-milk', 'l-work'));
    await new Promise((done) => setTimeout(done, 50));
    expect([document.activeElement, typedIn.value, typedIn.selectionStart]).toEqual([
      typedIn,
      'Half a text',
      4,
    ]);
    typedIn.blur();
    await vi.waitFor(() => expect(dialog()?.querySelector('.tw-where')?.textContent).toContain('Work'));
    expect(milk(store)).toMatchObject({ [field]: 'Half a text' });
  });

  test('is saved without overwriting changes from elsewhere', () => {
    const store = open({ note: 'Two litres' });
    press('Milk', dialog() ?? document);
    store.updateTask('t-milk', { title: 'Oat milk', note: 'Three litres' });
    closeTaskWindow();
    expect(milk(store)).toMatchObject({ title: 'Oat milk', note: 'Three litres' });
  });

  test('is merged with what somebody else wrote in the meantime', () => {
    const store = open({ note: 'Two litres' });
    const typedIn = write('Description', 'Two litres\nIn a bottle');
    store.updateTask('t-milk', { note: 'Fresh\nTwo litres' });
    typedIn.blur();
    expect(milk(store)?.note).toBe('Fresh\nTwo litres\nIn a bottle');
  });

  test('shows what others write there, and undoing keeps that', async () => {
    const store = open({ note: 'Two litres' });
    const typedIn = field<HTMLTextAreaElement>('Description');
    typedIn.focus();
    typedIn.setSelectionRange(10, 10);
    await userEvent.keyboard(' each');
    store.updateTask('t-milk', { note: 'Fresh\nTwo litres' });
    await vi.waitFor(() => expect(typedIn.value).toBe('Fresh\nTwo litres each'));
    await userEvent.keyboard('!');
    expect(typedIn.value).toBe('Fresh\nTwo litres each!');
    for (let step = 0; step < 3; step++) await userEvent.keyboard('{Control>}z{/Control}');
    expect(typedIn.value).toBe('Fresh\nTwo litres');
    typedIn.blur();
    expect(milk(store)?.note).toBe('Fresh\nTwo litres');
  });

  test.each([
    ['when the field is left', () => (document.activeElement as HTMLElement).blur()],
    ['when the window is closed', closeTaskWindow],
  ])('is saved as it was typed, even if a new name has come from elsewhere, %s', (_, leave) => {
    const store = open();
    press('Milk', dialog() ?? document);
    write('Name', 'Milk at six');
    store.updateTask('t-milk', { title: 'Fresh Milk' });
    leave();
    expect(milk(store)?.title).toBe('Milk at six');
  });

  test('brings back a task that was deleted elsewhere in the meantime', async () => {
    const store = open({ note: 'Two litres' });
    const typedIn = write('Description', 'Two litres\nIn a bottle');
    store.deleteTask('t-milk');
    await new Promise((done) => setTimeout(done));
    typedIn.blur();
    expect(milk(store)?.note).toBe('Two litres\nIn a bottle');
    closeTaskWindow();
    // Without any new text, the task stays deleted. A text from elsewhere may have other line breaks than fields.
    store.updateTask('t-milk', { note: 'Two litres\r\nFresh' });
    openTaskWindow(store, 't-milk');
    store.deleteTask('t-milk');
    closeTaskWindow();
    expect(milk(store)).toBeUndefined();
  });

  test('is saved at each pause, and all of it is one step to undo', async () => {
    const store = open({ note: 'Fresh' });
    const typedIn = write('Description', 'Two');
    await vi.waitFor(() => expect(milk(store)?.note).toBe('Two'));
    expect(document.activeElement).toBe(typedIn);
    write('Description', 'Two litres');
    closeTaskWindow();
    expect([milk(store)?.note, store.undo(), milk(store)?.note]).toEqual([
      'Two litres',
      'Changed the description',
      'Fresh',
    ]);
  });

  test('is saved before the page is closed', () => {
    const store = open();
    write('Description', 'Two litres');
    window.dispatchEvent(new PageTransitionEvent('pagehide'));
    expect(milk(store)?.note).toBe('Two litres');
  });

  test('can redraw the window when the Tab key leaves the field', async () => {
    const store = open({ deadline: '2026-03-04' });
    write('Deadline time (optional)', '10:00');
    await userEvent.tab();
    // The last part of a time field is followed by its picker button.
    while (document.activeElement === field('Deadline time (optional)')) await userEvent.tab();
    expect([milk(store)?.deadlineTime, document.activeElement]).toEqual([
      '10:00',
      button('Remove the deadline'),
    ]);
  });

  test('keeps the focus on the chosen day', async () => {
    open();
    buttonsNamed('Pick')[0]?.focus();
    await userEvent.keyboard('{Enter}{ArrowRight}{ArrowRight}{Enter}');
    await expect.poll(() => document.activeElement?.closest('.tw-row')?.textContent).toMatch(/^Day/);
    expect(document.activeElement?.ariaPressed).toBe('true');
  });

  test('Escape first leaves the field, then closes the window', () => {
    const store = open();
    write('Description', 'Two litres');
    pressKey('Escape');
    expect([dialog() === document.activeElement, milk(store)?.note]).toEqual([true, 'Two litres']);
    pressKey('Escape');
    expect(dialog()).toBeNull();
  });

  test('selecting text with the pointer and releasing it outside doesn’t close the window', () => {
    open();
    pressOn(dialog());
    document.querySelector<HTMLElement>('.tw-scrim')?.click();
    expect(dialog()).not.toBeNull();
  });
});

test('the time, the reminder and the repeat rule of a task are offered once it has a day', () => {
  open({}, { settings: { impactOn: false } });
  const rest = ['Deadline', 'Duration', 'Dedicated zone', 'Linked to'];
  expect(rowNames()).toEqual(['List', 'Day', ...rest]);
  press('Tomorrow');
  expect(rowNames()).toEqual(['List', 'Day', 'Time', 'Reminder', 'Repeat', ...rest]);
  closeTaskWindow();
  open({ remindAt: '2030-01-01T09:00' });
  expect(rowNames().slice(0, 5)).toEqual(['List', 'Impact', 'Day', 'Reminder', 'Deadline']);
});

test('marking a task done closes the window, reopening it does not', () => {
  const store = open();
  press('Mark done');
  expect([dialog(), milk(store)?.status, toastText()]).toEqual([null, 'done', 'Marked done']);
  openTaskWindow(store, 't-milk');
  press('Mark not done');
  expect([milk(store)?.status, buttonsNamed('Mark done').length]).toEqual(['open', 1]);
});

test('a step, a comment and a repeat rule that were removed by mistake come back by Undo', () => {
  const store = open({
    scheduledFor: '2026-04-02',
    repeat: { unit: 'week', n: 3, from: 'scheduled', days: [4] },
    steps: [{ id: 'st-1', text: 'Bottle', done: false, order: 0 }],
    comments: [{ id: 'cm-1', at: '2026-04-01T10:00:00Z', by: { name: 'Ana' }, text: 'The one with 3 %' }],
  });
  const kept = () => [milk(store)?.steps?.length, milk(store)?.repeat?.n, milk(store)?.comments?.[0]?.text];
  const removals = [
    () => press('Remove step: Bottle'),
    () => press('Stop repeating'),
    () => {
      press('Comments 1');
      press('Delete', document.querySelector('.th-list') ?? document);
    },
  ];
  const before = kept();
  for (const remove of removals) {
    remove();
    expect(kept()).not.toEqual(before);
    press('Undo');
    expect(kept()).toEqual(before);
  }
  press('Details');
});

test.each([
  ['2026-04-02T10:15:00Z', 'Done · Apr 2, 10:15 AM'],
  ['2024-04-02T10:15:00Z', 'Done · Apr 2 2024, 10:15 AM'],
])('a task that was done at %s says "%s"', (doneAt, says) => {
  setClock('2026-04-20T12:00:00Z');
  open({ status: 'done', doneAt });
  expect(document.querySelector('.done-badge')?.textContent).toBe(says);
});

test('a released task, such as one that somebody deleted on a shared list, can be reopened', () => {
  const store = open({ status: 'released', releasedReason: 'Deleted on a shared list' });
  expect(buttonsNamed('Mark done')).toEqual([]);
  press('Bring back');
  expect([milk(store)?.status, milk(store)?.releasedReason]).toEqual(['open', null]);
  expect(buttonsNamed('Mark done')).toHaveLength(1);
  press('Undo');
  expect([milk(store)?.status, buttonsNamed('Bring back').length]).toEqual(['released', 1]);
});

test('whoever writes in a task that somebody deletes on the shared list is told so, and can bring it back', () => {
  const store = open();
  write('Description', 'Two litres');
  store.releaseSharedTask('t-milk');
  press('Save');
  expect(toastText()).toContain('Somebody deleted this task on the shared list.');
  press('Bring back');
  expect(milk(store)).toMatchObject({ status: 'open', note: 'Two litres' });
});

test('whoever closes a task with a comment that was only written or changed can send it', async () => {
  const store = open();
  press('Comments');
  write('Comment', 'The one with 3 %');
  press('Close');
  expect(toastText()).toContain('Your comment isn’t sent yet.');
  press('Send');
  expect(milk(store)?.comments?.map(({ text }) => text)).toEqual(['The one with 3 %']);
  openTaskWindow(store, 't-milk');
  press('Comments 1');
  await userEvent.click(buttonsNamed('Edit')[0] ?? document.body);
  write('Edit comment', 'The one with 2 %');
  press('Close');
  press('Send');
  expect(milk(store)?.comments?.map(({ text }) => text)).toEqual(['The one with 2 %']);
  openTaskWindow(store, 't-milk');
  // The chosen tab is remembered for the next window.
  press('Details');
  press('Save');
  expect(toastText()).toBeFalsy();
});

test('a comment that is sent after the task was opened again isn’t offered to be sent once more', () => {
  const store = open();
  press('Comments');
  write('Comment', 'The one with 3 %');
  press('Close');
  openTaskWindow(store, 't-milk');
  press('Comment');
  expect(milk(store)?.comments).toHaveLength(1);
  expect(toastText()).toBeFalsy();
  press('Details');
});

describe('the dedicated zone', () => {
  const hours = (from: string, to: string) => ({ days: [1 as const], from, to });
  const zone = () => field<HTMLSelectElement>('Dedicated zone');
  const choices = () => [...zone().options].map(({ text }) => text);

  test('offers a task’s own hours from before zones existed, until another choice is made', () => {
    const store = open({ schedPref: { windows: [hours('09:00', '12:00')] } });
    expect([choices(), zone().value]).toEqual([['Its list’s', '9 AM–12 PM'], 'own']);
    zone().value = '';
    zone().dispatchEvent(new Event('change'));
    expect([milk(store)?.schedPref, milk(store)?.zoneId, choices()]).toEqual([
      null,
      undefined,
      ['Its list’s'],
    ]);
  });

  test('counts several of them', () => {
    open({ schedPref: { windows: [hours('09:00', '12:00'), hours('14:00', '15:00')] } });
    expect(choices()).toEqual(['Its list’s', '2 windows']);
  });
});

describe('the menu', () => {
  const choose = (label: string) => {
    press('More options for this task');
    const item = [...document.querySelectorAll<HTMLElement>('.row-menu-item')].find((each) =>
      each.textContent?.startsWith(label),
    );
    item?.click();
  };

  test.each([
    ['Plan for today', 'Planned for today', { scheduledFor: '2026-03-04', scheduledStart: '09:00' }],
    ['Plan for tomorrow', 'Planned for tomorrow', { scheduledFor: '2026-03-05', scheduledStart: '09:00' }],
    ['Move to Someday', 'Moved to Someday', { scheduledFor: null, scheduledStart: null, reviewOff: true }],
  ])('“%s” is a separate step to undo', (label, says, expected) => {
    setClock('2026-03-04T10:00:00Z');
    const store = open({ scheduledFor: '2026-02-01', scheduledStart: '09:00' });
    store.deleteTask('t-bread');
    choose(label);
    expect([milk(store), toastText()]).toMatchObject([expected, says]);
    press('Undo');
    expect(milk(store)).toMatchObject({ scheduledFor: '2026-02-01', scheduledStart: '09:00' });
    expect(store.data.tasks).toHaveLength(1);
  });

  test('“Duplicate” copies the task with nothing done', () => {
    const step = { id: 's1', text: 'Shop', done: true, order: 0 };
    const store = open({ steps: [step], tags: ['food'], estimateMin: 25 });
    choose('Duplicate');
    const [copy] = store.data.tasks;
    expect(copy).toMatchObject({
      title: 'Milk',
      listId: 'l-home',
      tags: ['food'],
      estimateMin: 25,
      twinKept: true,
    });
    expect(copy?.steps).toMatchObject([{ text: 'Shop', done: false }]);
    expect(copy?.steps?.[0]?.id).not.toBe('s1');
    press('Undo');
    expect(store.data.tasks.map(({ id }) => id)).toEqual(['t-milk', 't-bread']);
  });

  test('“Duplicate” keeps the whole deadline, and a reminder that is still to come', () => {
    setClock('2026-03-04T10:00:00Z');
    const due = { deadline: '2026-03-06', deadlineTime: '10:00' };
    const store = open({ ...due, remindAt: '2026-03-06T08:30' });
    choose('Duplicate');
    expect(store.data.tasks[0]).toMatchObject({ ...due, remindAt: '2026-03-06T08:30' });

    store.updateTask('t-milk', { remindAt: '2026-03-04T08:30' });
    choose('Duplicate');
    expect(store.data.tasks[0]?.remindAt).toBeUndefined();
  });

  test.each<[kind: 'pillar' | 'calendar', id: string, fields: Partial<Task>]>([
    ['pillar', 'p-health', { pillarId: 'p-health', pillarIds: ['p-health'] }],
    ['calendar', 'home', { eventId: 'ev-checkup' }],
  ])('“Duplicate” keeps from AI what the task itself is kept from by its %s', (kind, id, fields) => {
    const store = open(fields, { events: [makeEvent('Checkup', '2026-03-04')] });
    store.updateCoach({ privateRefs: [{ kind, id }] });
    choose('Duplicate');
    expect(store.data.tasks).toHaveLength(3);
    expect(planForAi(store.data, () => true).tasks).toMatchObject([{ title: 'Bread' }]);
  });
});

test('typing goes on in the description after the page was hidden', async () => {
  open();
  field('Description').focus();
  await userEvent.keyboard('Two li');
  const look = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  leaveFieldWithPage();
  // The window is drawn again meanwhile.
  await new Promise((done) => setTimeout(done, 50));
  look.mockRestore();
  document.dispatchEvent(new Event('visibilitychange'));
  await userEvent.keyboard('tres');
  expect(field('Description').value).toBe('Two litres');
});

test('links can be added and removed, and empty notes are not offered', async () => {
  setClock('2026-03-04T10:00:00Z');
  const store = makeStore({
    tasks: [makeTask('Milk', { noteId: 'n-list', eventId: 'ev-gone' })],
    events: [makeEvent('Market', '2026-03-04', { sourceId: localCalendarId })],
    notes: [
      makeNote('List'),
      makeNote('', { id: 'n-empty' }),
      makeNote('', { id: 'n-line', body: 'First\nSecond' }),
    ],
  });
  openTaskWindow(store, 't-milk');
  press('Unlink List');
  press('Unlink An event not on this calendar');
  expect([milk(store)?.noteId ?? null, milk(store)?.eventId]).toEqual([null, null]);
  press('Link to this task');
  const offered = [...document.querySelectorAll('.key-sheet button')].map(({ textContent }) => textContent);
  expect(offered).toEqual(expect.arrayContaining(['9 AM MarketEvent · today', 'ListNote', 'FirstNote']));
  expect(offered.filter((text) => text?.endsWith('Note'))).toHaveLength(2);
  await userEvent.click(button('9 AM MarketEvent · today'));
  expect([milk(store)?.scheduledStart, store.undoLabel]).toEqual(['09:00', 'Linked to the event']);
});

test('every note can be found and linked, however long ago it was written', async () => {
  const notes = Array.from({ length: 50 }, (_, at) =>
    makeNote(`Day ${at}`, { updatedAt: `2026-01-01T10:${at + 10}:00.000Z` }),
  );
  const store = makeStore({ tasks: [makeTask('Milk')], notes });
  openTaskWindow(store, 't-milk');
  press('Link to this task');
  await userEvent.keyboard('day 0{Enter}');
  expect(milk(store)?.noteId).toBe('n-day-0');
});
