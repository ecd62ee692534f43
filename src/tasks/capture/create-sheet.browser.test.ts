import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { changesSoFar } from '#foundation/signals.ts';
import { removeToasts, showPlainToast } from '#foundation/ui/toasts.ts';
import { setClock } from '#kit/clock.ts';
import { makeList, makeNote, makePillar } from '#kit/plans.ts';
import { button, buttonsNamed, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import { makeStore } from '#kit/stores.ts';
import { flushRichSave } from '#notes/editor/drafts.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import type { Task } from '#plan/document/task-types.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { type NewItemOptions, registerOpeners } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { closeTaskWindow, openTaskWindow } from '#tasks/window/task-window.ts';
import { captureParts, registerCaptureParts } from './capture-parts.ts';
import { closeCreateSheet } from './create-frame.ts';
import { openNew } from './create-sheet.ts';
import { readCaptureDraft } from './drafts.ts';

registerOpeners({ openTaskWindow });
registerCaptureParts({ createRichEditor, flushRichSave });

beforeEach(() => {
  localStorage.clear();
  setClock('2026-03-03T10:00:00Z');
});
afterEach(() => {
  closeCreateSheet();
  closeTaskWindow();
  document.body.replaceChildren();
  delete captureParts.createEvent;
});

function open(store: PlanStore, options: Partial<NewItemOptions> = {}): void {
  openNew(store, { kind: 'task', toast: shellToast(store), ...options });
}

const type = (text: string) => userEvent.keyboard(text);
const isOpen = () => document.querySelector('.newitem') !== null;
const kindName = () => document.querySelector('.newitem-kind')?.firstChild?.textContent;
const title = () => field<HTMLTextAreaElement>('Title').value;
const chips = () => [...document.querySelectorAll('.qa-chip')].map((chip) => chip.firstChild?.textContent);
const pressed = () =>
  [...document.querySelectorAll('.newitem [aria-pressed="true"]')].map((button) => button.textContent);

describe('a line for a task', () => {
  test('is interpreted while it is typed, and Enter adds a task from it', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann tomorrow at 3pm');
    expect(chips()).toEqual(['tomorrow', 'at 3 PM']);
    expect(pressed()).toEqual(['Tomorrow', '3pm']);
    await type('{Enter}');
    await vi.waitFor(() => expect(isOpen()).toBe(false));
    const added = { title: 'Call Ann', scheduledFor: '2026-03-04', scheduledStart: '15:00' };
    expect(store.data.tasks).toEqual([expect.objectContaining(added)]);
    expect(toastText()).toBe('Task added');
    store.undo();
    expect(store.data.tasks).toEqual([]);
  });

  test('says where a task or note is if the current space has no place for it', async () => {
    const store = makeStore();
    const space = store.addSpace('Work');
    setCurrentSpace(store.data, space?.id);
    onTestFinished(() => void setCurrentSpace(store.data, 'all'));
    open(store);
    await type('Call Ann{Enter}');
    await vi.waitFor(() => expect(toastText()).toBe('Task added to Inbox, outside this space'));
    open(store, { kind: 'note' });
    await type('Room B12{Enter}');
    await vi.waitFor(() => expect(toastText()).toBe('Note added outside this space'));

    const { id } = store.addNotepad('Lectures');
    open(store, { kind: 'note' });
    await type('Bring ID{Enter}');
    await vi.waitFor(() => expect(store.data.notes[0]).toMatchObject({ title: 'Bring ID', notebookId: id }));
  });

  test('redraws the sheet only when its meaning changes', async () => {
    open(makeStore());
    const before = changesSoFar();
    await type('Call Ann');
    expect(changesSoFar()).toBe(before);
    await type(' tomorrow');
    expect(changesSoFar()).toBeGreaterThan(before);
  });

  test('becomes a single line when several lines are pasted, however long they are', () => {
    open(makeStore());
    const line = field<HTMLTextAreaElement>('Title');
    line.value = `Milk\n\nBread${' '.repeat(100_000)}Jam`;
    const start = performance.now();
    line.dispatchEvent(new InputEvent('input'));
    expect(title()).toBe('Milk Bread Jam');
    expect(performance.now() - start).toBeLessThan(1000);
  });

  test('keeps words as text if the person wants that', async () => {
    const store = makeStore();
    open(store);
    await type('Watch Friday at 8pm');
    expect(chips()).toEqual(['friday', 'at 8 PM']);
    press('friday. Keep "Friday" as text');
    expect(chips()).toEqual(['at 8 PM', 'today']);
    press('Save');
    expect(store.data.tasks[0]).toMatchObject({ title: 'Watch Friday', scheduledFor: '2026-03-03' });
  });

  test('is overridden by values that are chosen in the fields', async () => {
    const store = makeStore({ settings: { dayTimes: { morning: '09:00' } } });
    open(store);
    await type('Water plants every mon');
    press('Tomorrow');
    expect(pressed()).toContain('Every Monday');
    press('+ Time');
    press('9am');
    await type(' twice');
    press('Save');
    expect(store.data.tasks[0]).toMatchObject({
      scheduledFor: '2026-03-04',
      scheduledStart: '09:00',
      repeat: { unit: 'week', days: [1] },
    });
  });

  test('still sets the time of a day that was chosen before, but no other day', async () => {
    const store = makeStore();
    for (const line of ['Ring Bea 7pm', 'Ring Bea monday 7pm']) {
      open(store);
      press('Tomorrow');
      await type(`${line}{Enter}`);
      await vi.waitFor(() => expect(isOpen()).toBe(false));
    }
    expect(store.data.tasks).toMatchObject([
      { title: 'Ring Bea monday 7pm', scheduledFor: '2026-03-04', scheduledStart: null },
      { title: 'Ring Bea', scheduledFor: '2026-03-04', scheduledStart: '19:00' },
    ]);
  });

  const at3pm = { slot: { date: '2026-03-05', start: '15:00' } };
  const back = (text: string) => '{Backspace}'.repeat(text.length);
  test.each<[string, Partial<NewItemOptions>, steps: (() => unknown)[], shown: string[], Partial<Task>]>([
    [
      'stays in the title beside the time on the calendar that was pressed',
      at3pm,
      [() => type('Call Bob at 4pm')],
      ['Thu Mar 5', '3pm'],
      { title: 'Call Bob at 4pm', scheduledFor: '2026-03-05', scheduledStart: '15:00' },
    ],
    [
      'stays in the title beside a chosen time, and the day still counts',
      {},
      [() => type('Call Bob tomorrow'), () => press('+ Time'), () => press('9am'), () => type(' at 4pm')],
      ['Tomorrow', '9am'],
      { title: 'Call Bob tomorrow at 4pm', scheduledFor: '2026-03-04', scheduledStart: '09:00' },
    ],
    [
      'gives way to a time that is chosen in its place',
      {},
      [() => type('Call Bob at 4pm'), () => press('9am'), () => type(' ')],
      ['Today', '9am'],
      { title: 'Call Bob', scheduledFor: '2026-03-03', scheduledStart: '09:00' },
    ],
    [
      'can be corrected after another day was chosen',
      {},
      [() => type('Call Bob at 4pm'), () => press('Tomorrow'), () => type(`${back('4pm')}5pm`)],
      ['Tomorrow', '5pm'],
      { title: 'Call Bob', scheduledFor: '2026-03-04', scheduledStart: '17:00' },
    ],
    [
      'is for today if it was chosen and the typed day is deleted',
      {},
      [() => type('Call friday'), () => press('+ Time'), () => press('9am'), () => type(back(' friday'))],
      ['Today', '9am'],
      { title: 'Call', scheduledFor: '2026-03-03', scheduledStart: '09:00' },
    ],
  ])('a time %s', async (_name, options, steps, shown, task) => {
    const store = makeStore({ settings: { dayTimes: { morning: '09:00' } } });
    open(store, options);
    for (const step of steps) await step();
    expect(pressed().slice(0, 2)).toEqual(shown);
    await type('{Enter}');
    await vi.waitFor(() => expect(store.data.tasks).toMatchObject([task]));
  });

  test('goes on where it was when somebody types after choosing something', async () => {
    open(makeStore());
    await type('Water plants{ArrowLeft}');
    await userEvent.click(button('Pick'));
    await type('{Escape}ing can');
    await userEvent.click(button('Pick'));
    // The space doesn't press the button again.
    await type('{Escape} or pot');
    expect(title()).toBe('Water planting can or pots');
  });

  test('has fields whose buttons also work when the press leaves another field', async () => {
    open(makeStore());
    press('+ Deadline');
    await userEvent.click(field('Deadline date'));
    await type('01');
    await userEvent.click(button('+ Reminder'));
    await expect.poll(() => buttonsNamed('+ Reminder')).toEqual([]);
  });

  test('without a title opens as a new task whose name can be edited', async () => {
    const store = makeStore();
    open(store);
    press('Save');
    expect(document.activeElement).toBe(field('Title'));
    press('More options');
    await type('Call Ann{Enter}');
    expect(store.data.tasks.map((task) => task.title)).toEqual(['Call Ann']);
    pressKey('Escape');
    expect(store.data.tasks).toEqual([]);
    expect(toastText()).toBe('Discarded');
  });
});

test('By key alone, one goes on in the row that was added', async () => {
  open(makeStore());
  for (const name of ['Time', 'Reminder', 'Deadline']) {
    button(`+ ${name}`).focus();
    await type('{Enter}');
    const row = document.querySelector(`[data-record="field:${name}"]`);
    expect(document.activeElement).toBe(row?.querySelector('button:enabled, input'));
  }
  button('+ Repeat').focus();
  await type('{Enter}');
  buttonsNamed('Save').at(-1)?.focus();
  await type('{Enter}{Tab}');
  expect(document.activeElement?.textContent).toBe('Every Tuesday');
});

test('A letter at the start of the line changes the kind of item', async () => {
  const store = makeStore();
  open(store);
  await type('e Lunch at 1pm');
  expect([kindName(), title()]).toEqual(['Event', 'Lunch at 1pm']);
  expect(field('Start').value).toBe('13:00');
  press('Save');
  await vi.waitFor(() => expect(toastText()).toBe('Event added'));
  expect(store.data.events).toEqual([
    expect.objectContaining({ title: 'Lunch', date: '2026-03-03', start: '13:00', end: '14:00' }),
  ]);
  store.undo();
  expect(store.data.events).toEqual([]);
});

test('A letter also changes the kind of what is added to a column, which then only makes the other kind', async () => {
  const store = makeStore();
  const make = vi.fn((name: string) => store.addTask(name));
  open(store, { make });
  await type('n Honey{Enter}');
  await vi.waitFor(() => expect(store.data.notes).toMatchObject([{ title: 'Honey' }]));
  expect([make.mock.calls, store.data.tasks]).toEqual([[], []]);
  open(store, { make });
  await type('Soap{Enter}');
  await vi.waitFor(() => expect(make).toHaveBeenCalledExactlyOnceWith('Soap'));
});

test('A task that becomes an event keeps what was chosen and written for it, and so the other way round', async () => {
  const store = makeStore({ settings: { dayTimes: { morning: '09:00' } } });
  const makeIt = (kind: string) => {
    press(`Type: ${kindName()}. Change the type`);
    press(kind);
  };
  open(store);
  await type('Dentist');
  press('Tomorrow');
  press('+ Time');
  press('9am');
  await userEvent.type(field('Task description or details'), 'Bring the card');
  makeIt('Event');
  press('Save');
  const dentist = { date: '2026-03-04', start: '09:00', description: 'Bring the card' };
  await vi.waitFor(() => expect(store.data.events).toMatchObject([dentist]));

  open(store, { kind: 'event' });
  await type('Fetch the parcel');
  press('Tomorrow');
  makeIt('Task');
  press('Save');
  expect(store.data.tasks).toMatchObject([{ scheduledFor: '2026-03-04', scheduledStart: null }]);
});

test('What is left of a first word while it is being deleted does not change the kind', async () => {
  open(makeStore(), { kind: 'event' });
  await type('event Night flight{Home}{Delete}{Delete}{Delete}{Delete}');
  expect([kindName(), title()]).toEqual(['Event', 't Night flight']);
});

describe('a draft', () => {
  test('is offered the next time, until the person starts over', async () => {
    const store = makeStore();
    open(store, { kind: 'note' });
    await type('Ideas');
    pressKey('Escape');
    open(store, { anyKind: true });
    expect([kindName(), title()]).toEqual(['Note', 'Ideas']);
    press('Start over');
    expect([kindName(), title()]).toEqual(['Task', '']);
    pressKey('Escape');
    expect(readCaptureDraft()).toBeUndefined();
  });

  test('can be brought back after the person has started over', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann');
    pressKey('Escape');
    open(store);
    press('Start over');
    press('Undo');
    expect(title()).toBe('Call Ann');
  });

  test('gives way to the first letter, and comes again until something else is left', async () => {
    const store = makeStore();
    open(store);
    await type('Weekly thing');
    await userEvent.type(field('Task description or details'), 'About the roof');
    pressKey('Escape');
    open(store);
    press('Tomorrow');
    await type('Buy milk{Enter}');
    await vi.waitFor(() => expect(store.data.tasks).toMatchObject([{ title: 'Buy milk' }]));
    expect([store.data.tasks[0]?.note ?? '', store.data.tasks[0]?.scheduledFor]).toEqual(['', '2026-03-04']);

    // It also comes again after a sheet in which nothing was left.
    open(store);
    await type('B{Backspace}');
    pressKey('Escape');
    open(store);
    expect([title(), field('Task description or details').value]).toEqual(['Weekly thing', 'About the roof']);
    await type('Bread');
    pressKey('Escape');
    open(store);
    expect([title(), field('Task description or details').value]).toEqual(['Bread', '']);
    await type('{Backspace}');
    pressKey('Escape');
    expect(readCaptureDraft()).toBeUndefined();
  });

  test('can be continued with the arrow keys or by a press, and keeps its text when its title is deleted', async () => {
    const store = makeStore();
    open(store);
    await type('Call');
    await userEvent.type(field('Task description or details'), 'About the roof');
    pressKey('Escape');
    open(store);
    await type('{End} Ann');
    pressKey('Escape');
    open(store);
    await userEvent.click(field('Title'));
    await type('{End}a');
    expect(title()).toBe('Call Anna');
    pressKey('Escape');
    open(store);
    await type('{Backspace}Ring Anna{Enter}');
    await vi.waitFor(() =>
      expect(store.data.tasks).toMatchObject([{ title: 'Ring Anna', note: 'About the roof' }]),
    );
  });

  test('is deleted with the chosen reminder when the person starts over', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann');
    pressKey('Escape');
    open(store);
    press('+ Reminder');
    expect(buttonsNamed('+ Reminder')).toEqual([]);
    press('Start over');
    expect(buttonsNamed('+ Reminder')).toHaveLength(1);
  });

  test('waits with its description until its kind is chosen again', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann');
    await userEvent.type(field('Task description or details'), 'About the roof');
    pressKey('Escape');
    open(store, { kind: 'habit' });
    expect([kindName(), title()]).toEqual(['Habit', '']);
    pressKey('Escape');
    open(store);
    press('Save');
    expect(store.data.tasks).toMatchObject([{ title: 'Call Ann', note: 'About the roof' }]);
  });

  test('of an event keeps the time that it was typed for', async () => {
    const store = makeStore();
    open(store, { kind: 'event', slot: { date: '2026-03-05', start: '15:00', lengthMin: 90 } });
    await type('Dentist');
    pressKey('Escape');
    open(store, { anyKind: true });
    press('Save');
    const dentist = { title: 'Dentist', date: '2026-03-05', start: '15:00', end: '16:30' };
    await vi.waitFor(() => expect(store.data.events).toMatchObject([dentist]));
  });

  test('of an event is on the day that its title names, also if that changes', async () => {
    const store = makeStore();
    const onPage = { kind: 'event', day: '2026-03-12' } as const;
    open(store, onPage);
    await type('Lunch friday');
    pressKey('Escape');
    open(store, onPage);
    await type(`{End}${'{Backspace}'.repeat('friday'.length)}monday{Enter}`);
    await vi.waitFor(() => expect(store.data.events).toMatchObject([{ title: 'Lunch', date: '2026-03-09' }]));
  });

  test('is kept when Back closes the sheet', async () => {
    open(makeStore());
    await type('Call Ann');
    history.back();
    await vi.waitFor(() => expect(isOpen()).toBe(false));
    expect(readCaptureDraft()?.title).toBe('Call Ann');
  });

  test('is kept by a sheet that did not offer it', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann');
    pressKey('Escape');
    const slot = { date: '2026-03-05', start: '10:00' };
    open(store, { slot });
    pressKey('Escape');
    expect(readCaptureDraft()?.title).toBe('Call Ann');
    open(store, { slot });
    await type('Walk');
    press('Save');
    expect(readCaptureDraft()?.title).toBe('Call Ann');
    open(store, { slot });
    await type('Swim');
    pressKey('Escape');
    expect(readCaptureDraft()?.title).toBe('Swim');
  });

  test('of a note is still there after something else was added', async () => {
    const store = makeStore();
    open(store, { kind: 'note' });
    const text = () => document.querySelector('.newitem [aria-label="Text"]') as HTMLElement;
    await userEvent.type(text(), 'Two pages of thoughts');
    await userEvent.type(field('Title'), 't Call Ann');
    press('Save');
    expect(store.data.tasks).toHaveLength(1);
    open(store, { anyKind: true });
    expect(text().textContent).toBe('Two pages of thoughts');
    press('Save');
    expect(store.data.notes).toEqual([expect.objectContaining({ body: 'Two pages of thoughts' })]);
    expect(readCaptureDraft()).toBeUndefined();
  });

  test('of a note includes its sketch, however the sheet is closed, until the note is added', async () => {
    const sketch = makeSketch({ strokes: [makeStroke([[1, 1]])] });
    const openSketchEditor = vi.fn((_store, _draft, keep) => keep(sketch));
    registerCaptureParts({ openSketchEditor, sketchPreview: () => document.createElement('canvas') });
    const store = makeStore();
    open(store, { kind: 'note' });
    press('Sketch');
    history.back();
    await vi.waitFor(() => expect(isOpen()).toBe(false));
    // Something else is added in between.
    open(store);
    await type('Call Ann');
    press('Save');
    open(store, { anyKind: true });
    expect(document.querySelector('.newitem')?.textContent).toContain('From last time');
    press('Edit the sketch');
    expect(openSketchEditor.mock.lastCall?.[1]).toEqual(sketch);
    press('Save');
    expect(store.data.notes).toMatchObject([{ sketches: [sketch] }]);
    expect(readCaptureDraft()).toBeUndefined();
  });

  test('of a note includes its files, or says that they are gone with the page', () => {
    const store = makeStore();
    open(store, { kind: 'note' });
    attach('receipt.pdf');
    pressKey('Escape');
    const offer = () => document.querySelector('.newitem-draft span')?.textContent;
    open(store, { kind: 'note' });
    expect([offer(), buttonsNamed('receipt.pdf ×').length]).toEqual(['From last time', 1]);
    write('Title', 'Receipt');
    pressKey('Escape');
    // As on the next page.
    const key = 'orvane.capture.draft';
    const stored = JSON.parse(localStorage.getItem(key) ?? '');
    const openNext = (title: string) => {
      localStorage.setItem(key, JSON.stringify({ ...stored, title, filesId: 'df-before' }));
      open(store, { kind: 'note' });
    };
    const isLacking = () =>
      expect([offer(), buttonsNamed('receipt.pdf ×')]).toEqual(['From last time, without its files', []]);
    openNext('Receipt');
    isLacking();
    pressKey('Escape');
    open(store, { kind: 'note' });
    isLacking();
    pressKey('Escape');
    openNext('');
    isLacking();
  });

  test('is stored while it is written, and an older draft returns after it was added', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann');
    pressKey('Escape');
    open(store, { slot: { date: '2026-03-05', start: '10:00' } });
    await type('Walk');
    await vi.waitFor(() => expect(readCaptureDraft()?.title).toBe('Walk'));
    press('Save');
    expect(readCaptureDraft()?.title).toBe('Call Ann');
  });

  test('is only offered by another tab when it is no longer being written', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann');
    await vi.waitFor(() => expect(readCaptureDraft()?.title).toBe('Call Ann'));
    // As the other tabs see it.
    const key = 'orvane.capture.draft';
    const offered = () => {
      dispatchEvent(new StorageEvent('storage', { key }));
      return readCaptureDraft()?.title;
    };
    expect(offered()).toBeUndefined();
    dispatchEvent(new Event('pagehide'));
    expect(offered()).toBe('Call Ann');
    dispatchEvent(new Event('pageshow'));
    await type(' and Bob');
    await vi.waitFor(() => expect(offered()).toBeUndefined());
    pressKey('Escape');
    expect(offered()).toBe('Call Ann and Bob');
  });

  test('still means the same day on the next morning', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann tomorrow');
    pressKey('Escape');
    setClock('2026-03-04T07:00:00Z');
    open(store);
    expect(pressed()).toContain('Today');
    press('Save');
    expect(store.data.tasks).toMatchObject([{ title: 'Call Ann', scheduledFor: '2026-03-04' }]);
  });

  test('is stored when the page is hidden, because the page may never come back', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann');
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    document.dispatchEvent(new Event('visibilitychange'));
    vi.restoreAllMocks();
    expect(readCaptureDraft()?.title).toBe('Call Ann');
    press('Save');
    expect(readCaptureDraft()).toBeUndefined();
  });

  test('of a line that was left together with the page is stored, and an older draft returns with the page', async () => {
    const store = makeStore();
    open(store);
    await type('Call Ann');
    pressKey('Escape');
    const look = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    open(store, { kind: 'note', title: 'Gift ideas' });
    expect(readCaptureDraft()).toMatchObject({ kind: 'note', title: 'Gift ideas' });
    look.mockRestore();
    document.dispatchEvent(new Event('visibilitychange'));
    press('Save');
    expect(readCaptureDraft()?.title).toBe('Call Ann');
  });
});

/** Chooses a file with the button for attachments. */
function attach(name: string): void {
  const file = new File(['x'], name, { type: 'application/pdf' });
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    Object.defineProperty(this, 'files', { value: [file] });
    this.dispatchEvent(new Event('change'));
  });
  press('📎 Attach');
}

test.each(['Note', 'Task'])(
  '%s added is only said after the reason why its file was refused',
  async (what) => {
    registerCaptureParts({ attachFiles: async () => showPlainToast('Too large') });
    open(makeStore(), { kind: what === 'Note' ? 'note' : 'task' });
    await type('Receipt');
    attach('receipt.pdf');
    press('Save');
    await vi.waitFor(() => expect(isOpen()).toBe(false));
    expect(toastText()).toBe('Too large');
    removeToasts();
    await vi.waitFor(() => expect(toastText()).toBe(`${what} added`));
  },
);

test('Nothing is added twice while attachments are being stored', async () => {
  let stored = () => {};
  registerCaptureParts({ attachFiles: () => new Promise<void>((resolve) => (stored = resolve)) });
  const store = makeStore();
  open(store, { kind: 'note' });
  await type('Receipt');
  attach('receipt.pdf');
  expect(buttonsNamed('receipt.pdf ×')).toHaveLength(1);
  press('Save');
  await type('{Enter}');
  press('More options');
  expect(isOpen()).toBe(true);
  stored();
  await vi.waitFor(() => expect(isOpen()).toBe(false));
  expect(store.data.notes).toHaveLength(1);
});

test.for([100, 500, 800])('The sheet opens beside a day at %i px, not over it', async (x) => {
  await page.viewport(1200, 800);
  open(makeStore(), { anchor: { x, y: 300, width: 100 } });
  const { left, right } = document.querySelector('.newitem')?.getBoundingClientRect() ?? new DOMRect();
  expect(right <= x || left >= x + 100).toBe(true);
});

test('A sheet beside a day stays in sight when the tablet is turned', async () => {
  await page.viewport(820, 1180);
  open(makeStore(), { kind: 'event', anchor: { x: 400, y: 900, width: 100 } });
  for (const [width, height] of [
    [1180, 820],
    [600, 900],
  ] as const) {
    await page.viewport(width, height);
    await vi.waitFor(() => {
      const { right, bottom } = button('Save')?.getBoundingClientRect() ?? expect.unreachable();
      expect(right).toBeLessThanOrEqual(width);
      expect(bottom).toBeLessThanOrEqual(height);
    });
  }
});

test('On a phone, a long pasted address doesn’t hide the buttons of the sheet', async () => {
  await page.viewport(360, 740);
  open(makeStore());
  write('Title', `https://example.com/${'address'.repeat(20)}`);
  const ends = ['Close', 'Save'].map((name) => button(name)?.getBoundingClientRect().right ?? 0);
  expect(Math.max(...ends)).toBeLessThanOrEqual(360);
});

test('On a phone, a linked note with a long name doesn’t make the fields wider than the sheet', async () => {
  await page.viewport(360, 740);
  const note = makeNote('A name with more words than a phone has room for');
  open(makeStore({ notes: [note] }), { fromNote: note.id });
  const ends = ['High', `Unlink ${note.title}`].map((name) => button(name).getBoundingClientRect().right);
  expect(Math.max(...ends)).toBeLessThanOrEqual(360);
});

test('An event whose end is before its start ends on the next day, and says so', async () => {
  const store = makeStore();
  open(store, { kind: 'event', slot: { date: '2026-03-05', start: '20:00' } });
  await type('Concert');
  const hint = () => document.querySelector('.newitem-hint')?.textContent;
  // The person may press Save directly from this field, so the hint must be there before.
  write('End', '22:30');
  expect(hint()).toBe('');
  write('End', '01:00');
  expect([hint(), field('End').value]).toEqual(['Ends the next day', '01:00']);
  await userEvent.click(buttonsNamed('Save')[0] ?? expect.unreachable());
  await vi.waitFor(() =>
    expect(store.data.events).toMatchObject([{ start: '20:00', end: '23:59', lateEnd: '25:00' }]),
  );
});

test('An event whose line names no time begins at the next half hour', async () => {
  const store = makeStore();
  for (const line of ['Coffee with Jo', 'Workshop 20 may 2 hours']) {
    open(store, { kind: 'event' });
    await type(`${line}{Enter}`);
    await vi.waitFor(() => expect(isOpen()).toBe(false));
  }
  expect(store.data.events).toMatchObject([
    { date: '2026-03-03', start: '10:30', end: '11:30' },
    { date: '2026-05-20', start: '10:30', end: '12:30' },
  ]);
});

test('A new event is on the shown day, unless its line names another', async () => {
  const store = makeStore();
  for (const line of ['Lunch 1pm', 'Dentist tomorrow']) {
    open(store, { kind: 'event', day: '2026-03-12' });
    await type(`${line}{Enter}`);
    await vi.waitFor(() => expect(isOpen()).toBe(false));
  }
  expect(store.data.events.map(({ date }) => date)).toEqual(['2026-03-12', '2026-03-04']);
});

test('An event that its calendar refuses stays in the sheet, and is created only once if the answer was lost', async () => {
  const createEvent = vi
    .fn()
    .mockRejectedValueOnce(new Error('Google is away.'))
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    .mockResolvedValue({ id: 'g1' });
  registerCaptureParts({ createEvent });
  const source = { id: 'me@home.net', name: 'Mine', hue: 1, enabled: true, hidden: true, writable: true };
  const calendar = { connectedAs: source.id, sources: [source], lastSyncedAt: '2026-03-01', lastError: null };
  const store = makeStore({ calendar });
  open(store, { kind: 'event' });
  await type('Lunch friday 10:30am');
  await userEvent.selectOptions(field('Calendar'), 'Mine');
  const message = () => document.querySelector('.newitem-message')?.textContent;
  press('Save');
  await vi.waitFor(() => expect(message()).toBe('Google is away.'));
  press('Save');
  await vi.waitFor(() => expect(message()).toBe('Google can’t be reached. Check your connection.'));
  press('Save');
  await vi.waitFor(() => expect(isOpen()).toBe(false));
  expect(createEvent).toHaveBeenLastCalledWith(
    store,
    source.id,
    expect.objectContaining({
      title: 'Lunch',
      date: '2026-03-06',
      start: '10:30',
      end: '11:30',
      reminders: [10],
    }),
  );
  expect(new Set(createEvent.mock.calls.map(([, , { newId }]) => newId)).size).toBe(1);
  expect(store.data.calendar.sources[0]?.hidden).toBeUndefined();
});

test('The menu of kinds offers what can be created now, and works by keyboard', async () => {
  const store = makeStore({ lists: [makeList('Home')] });
  const presetNewListName = vi.fn();
  registerOpeners({ presetNewListName });
  const go = vi.fn();
  open(store, { order: ['task', 'note'], go });
  press('Type: Task. Change the type');
  const kinds = [...document.querySelectorAll('[role=menuitemradio]')].map(({ textContent }) => textContent);
  expect(kinds).toEqual([
    ...['Task', 'Note', 'Habit', 'Event', 'Dedicated zone', 'Goal', 'Pillar'],
    ...['List', 'View', 'Folder', 'Notebook'],
  ]);
  await type('{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}{Enter}');
  expect(kindName()).toBe('List');
  await type('home');
  press('Next');
  expect(document.querySelector('.newitem-message')?.textContent).toMatch(/^You already have a list called/);
  await type(' office');
  press('Next');
  expect(presetNewListName).toHaveBeenCalledWith('home office');
  expect(go).toHaveBeenCalledWith('newboard', '');
});

test('A goal needs a pillar, which can be created first', async () => {
  const store = makeStore();
  open(store, { kind: 'goal' });
  await type('Run far{Enter}');
  expect(document.querySelector('.newitem-message')?.textContent).toBe('Pick a pillar first.');
  press('Add a pillar first');
  expect([kindName(), document.querySelector('.newitem-message')?.textContent]).toEqual(['Pillar', '']);
  await type('Body');
  press('Add pillar');
  expect(toastText()).toBe('Body added');
  expect(kindName()).toBe('Goal');
  await type(' and wide');
  press('Save');
  expect(store.data.goals[0]).toMatchObject({
    title: 'Run far and wide',
    pillarId: store.data.pillars[0]?.id,
  });
});

test('A task made from a note takes over its text and its pillars, and links to it', () => {
  const note = makeNote('Trip', { body: 'Passports, tickets', pillarId: 'p-home' });
  const store = makeStore({
    notes: [note],
    pillars: [makePillar('Home')],
    lists: [makeList('Inbox', { isInbox: true })],
  });
  open(store, { fromNote: note.id, title: 'Plan the trip' });
  press('Save');
  expect(store.data.tasks[0]).toMatchObject({ note: note.body, pillarId: 'p-home', noteId: note.id });
});

test.each([
  ['Weekly', 'BYDAY=WE', { unit: 'week', days: [3] }],
  ['Monthly', 'BYMONTHDAY=4', { unit: 'month', fixed: true, dayOfMonth: 4 }],
])('A chosen rule, %s, follows a new task or event to another day', async (preset, line, repeat) => {
  const openEventEditor = vi.fn();
  registerOpeners({ openEventEditor });
  const store = makeStore();
  const choose = async (kind: 'event' | 'task') => {
    open(store, { kind, slot: { date: '2026-03-05', start: '15:00' } });
    await type('Dentist');
    press('+ Repeat');
    press(preset);
    buttonsNamed('Save').at(-1)?.click();
    press('Tomorrow');
  };
  await choose('event');
  press('Next');
  await vi.waitFor(() => expect(openEventEditor).toHaveBeenCalled());
  expect(JSON.stringify(openEventEditor.mock.lastCall?.[1])).toContain(line);
  await choose('task');
  press('Save');
  expect(store.data.tasks[0]).toMatchObject({ scheduledFor: '2026-03-04', repeat });
});

test('A new event begins on a day of its chosen rule, which follows it from there', async () => {
  const openEventEditor = vi.fn();
  registerOpeners({ openEventEditor });
  open(makeStore(), { kind: 'event', slot: { date: '2026-03-05', start: '15:00' } });
  await type('Dentist');
  press('+ Repeat');
  await userEvent.fill(field('Type a repeat rule'), 'every friday');
  await type('{Enter}');
  buttonsNamed('Save').at(-1)?.click();
  expect(pressed()).toContain('Fri Mar 6');
  press('Tomorrow');
  press('Next');
  await vi.waitFor(() => expect(openEventEditor.mock.lastCall?.[1].seed.date).toBe('2026-03-04'));
  expect(JSON.stringify(openEventEditor.mock.lastCall?.[1])).toContain('BYDAY=WE');
});

test('A new event is on its own day again when its rule is taken away, and another rule begins where its picker says', async () => {
  open(makeStore(), { kind: 'event', slot: { date: '2026-03-05', start: '15:00' } });
  const choose = async (rule: string) => {
    press('+ Repeat');
    await userEvent.fill(field('Type a repeat rule'), rule);
    await type('{Enter}');
    buttonsNamed('Save').at(-1)?.click();
  };
  await choose('every last day');
  expect(pressed()).toContain('Tue Mar 31');
  press('Stop repeating');
  expect(pressed()).toEqual(['Thu Mar 5']);
  await choose('every friday');
  expect(pressed()).toEqual(['Fri Mar 6', 'Every Friday']);
  press('Every Friday');
  press('Daily');
  expect(document.body.textContent).toContain('Next: Sat Mar 7');
  buttonsNamed('Save').at(-1)?.click();
  expect(pressed()).toEqual(['Fri Mar 6', 'Every day']);
});

test.each([
  ['every tuesday', { days: [2] }],
  ['every 2nd tuesday', { weekday: 2, weekOfMonth: 2 }],
])(
  'The typed rule "%s" keeps its weekday when another day is chosen, again and again',
  async (typed, repeat) => {
    const store = makeStore();
    open(store);
    await type(`Gym ${typed}`);
    for (const day of ['Tomorrow', 'Today', 'Tomorrow']) press(day);
    press('Save');
    expect(store.data.tasks[0]).toMatchObject({ scheduledFor: '2026-03-04', repeat });
  },
);

test('A repeating event begins on the first of its days from the pressed one on', async () => {
  const openEventEditor = vi.fn();
  registerOpeners({ openEventEditor });
  open(makeStore(), { kind: 'event', slot: { date: '2026-03-12' } });
  await type('Standup every mon, wed and fri 3pm{Enter}');
  await vi.waitFor(() => expect(openEventEditor.mock.lastCall?.[1].seed.date).toBe('2026-03-13'));
});
