import './linked-columns.css';
import { relativeDay, shortDayOrYear, todayKey } from '#foundation/dates.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { memo } from '#foundation/ui/parts.ts';
import type { ItemGroup } from '#plan/boards/item-groups.ts';
import { calendarName, sourceById } from '#plan/calendar/calendar-sources.ts';
import { startText } from '#plan/calendar/event-hours.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalCategory, goalCategoryLabels, goalCategoryOrder } from '#plan/goals/goal-categories.ts';
import { habitDayResult } from '#plan/habits/habit-rules.ts';
import { habitStatusText } from '#plan/habits/habit-status.ts';
import type { LinkedItems } from '#plan/links/linked-items.ts';
import { listLabel, listLabelById } from '#plan/lists/owned-lists.ts';
import { isLateTask } from '#plan/tasks/task-queries.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { type CreateKind, openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { habitStep, otherPressWords } from '#tasks/habits/mark-habit.ts';
import { noteLabel } from '#tasks/note-label.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import { pinIcon } from '#tasks/row/priority-pin.ts';
import { setTaskDone, tickPress } from '#tasks/row/tick-press.ts';

type Column = keyof LinkedItems;

/** What the person can do in the columns. A column without an entry doesn't have the button. */
export interface LinkedColumnsOptions {
  go: ShellHooks['go'];
  hide?: readonly Column[];
  /** Creates a new item in a column. */
  add?: Partial<Record<Column, () => void>> | undefined;
  addLabel?: Partial<Record<Column, string>>;
  /** Links an existing item. */
  link?: Partial<Record<Column, () => void>> | undefined;
  /** The tasks under headings, if they are to be grouped. */
  taskGroups?: readonly ItemGroup<Task>[] | undefined;
}

interface Context extends LinkedColumnsOptions {
  store: PlanStore;
}

const plainHue = 210;

const text = (title: string, more?: Child) => [
  makeSpan('linked-text', title),
  more && makeSpan('linked-more', more),
];

/** What a tick does, and how it looks. */
const ticks = {
  done: ['Mark not done', '✓'],
  missed: ['Missed. Mark done', '×'],
  open: ['Mark done', null],
} as const;

function tick(name: string, press: () => void, state: keyof typeof ticks = 'open'): HTMLButtonElement {
  const button = makeButton('', press);
  showTick(button, name, state);
  return button;
}

function showTick(button: HTMLElement, name: string, state: keyof typeof ticks): void {
  const [does, look] = ticks[state];
  button.className = `linked-tick is-${state}`;
  setChildren(button, look);
  button.title = does;
  button.ariaLabel = `${does}: ${name}`;
}

function listLine(store: PlanStore, list: PlanList, go: ShellHooks['go']): HTMLElement {
  return makeButton(
    'linked-line',
    () => go('list', list.id),
    renderGlyph(list.glyph ?? '☰'),
    listLabel(store.data, list),
  );
}

function taskLine(store: PlanStore, task: Task): HTMLElement {
  const { id, title, listId, scheduledFor, starred } = task;
  const more = [listLabelById(store.data, listId), scheduledFor && relativeDay(scheduledFor)];
  const show = (isDone: boolean) => {
    line.classList.toggle('is-ticked', isDone);
    showTick(button, title, isDone ? 'done' : 'open');
  };
  const change = (isDone: boolean) => setTaskDone(store, id, isDone);
  const button = tick(title, tickPress({ row: () => line, show, change }));
  const line = makeDiv(
    'linked-line',
    button,
    makeButton(
      'linked-open',
      () => openScreen('openTaskWindow', store, id),
      makeSpan('linked-text', title),
      makeSpan(isLateTask(task) ? 'linked-more is-late' : 'linked-more', more.filter(Boolean).join(' · ')),
    ),
    starred && pinIcon(),
  );
  line.dataset.record = `task:${id}`;
  return line;
}

function habitLine(store: PlanStore, habit: Habit): HTMLElement {
  const { id, label } = habit;
  const day = todayKey();
  const button = tick(label, habitStep(store, id, day), habitDayResult(store.data, habit, day));
  const says = otherPressWords(store.data, id, day);
  if (says) Object.assign(button, { title: says, ariaLabel: says });
  return buildElement(
    'div',
    { class: 'linked-line', dataset: { record: `habit:${id}` } },
    button,
    makeButton(
      'linked-open',
      () => openScreen('openHabitWindow', store, id),
      text(label, habitStatusText(store.data, habit, day)),
    ),
  );
}

function noteLine(store: PlanStore, note: Note): HTMLElement {
  const firstLine = note.body.split('\n').find((line) => line.trim());
  const line = makeButton(
    'linked-line',
    () => openScreen('openNote', store, note.id),
    makeDiv('', text(noteLabel(note), note.title.trim() && firstLine)),
  );
  if (note.colour) line.classList.add(`nc-${note.colour}`);
  return line;
}

function eventLine(store: PlanStore, event: CalendarEvent): HTMLElement {
  const { title, date, sourceId } = event;
  const source = sourceById(store.data, sourceId);
  const time = startText(event) || 'All day';
  const line = makeButton(
    'linked-line',
    () => openScreen('openEventEditor', store, { event }),
    buildElement('span', { class: 'linked-bar', style: { '--dot': hueColor(source?.hue ?? plainHue) } }),
    makeDiv('', text(title.trim() || '(no title)', `${shortDayOrYear(date)} · ${time}`)),
  );
  if (source) line.title = calendarName(source);
  return line;
}

function goalLine(store: PlanStore, goal: Goal): HTMLElement {
  const { id, title } = goal;
  const category = goalCategory(goal);
  return makeButton(
    'linked-line',
    () => openScreen('openGoalPopover', store, id),
    makeDiv('', text(title, category && goalCategoryLabels[category])),
  );
}

/** Draws lines of which only those are drawn again that have changed. */
function linesOf<Item extends { id: string }>(
  draw: (store: PlanStore, item: Item, go: ShellHooks['go']) => HTMLElement,
) {
  const line = memo((_store, { id }) => id, draw);
  return ({ store, go }: Context) =>
    (items: readonly Item[]): HTMLElement[] =>
      items.map((item) => line(store, item, go));
}

const listLines = linesOf(listLine);
const taskLines = linesOf(taskLine);
const habitLines = linesOf(habitLine);
const noteLines = linesOf(noteLine);
const eventLines = linesOf(eventLine);
const goalLines = linesOf(goalLine);

const columns: readonly {
  key: Column;
  title: string;
  /** The kind of a single item. */
  one: CreateKind;
  lines: (context: Context, items: LinkedItems) => HTMLElement[];
}[] = [
  {
    key: 'lists',
    title: 'Lists',
    one: 'list',
    lines: (context, { lists }) => drawStretches('lists', lists, listLines(context)),
  },
  {
    key: 'tasks',
    title: 'Tasks',
    one: 'task',
    lines: (context, { tasks }) =>
      (context.taskGroups ?? [{ id: '', label: '', items: tasks }]).flatMap(({ id, label, items }) => [
        ...(label ? [buildElement('h3', { class: 'linked-group' }, label)] : []),
        ...drawStretches(`tasks${id}`, items, taskLines(context)),
      ]),
  },
  {
    key: 'habits',
    title: 'Habits',
    one: 'habit',
    lines: (context, { habits }) => drawStretches('habits', habits, habitLines(context)),
  },
  {
    key: 'notes',
    title: 'Notes',
    one: 'note',
    lines: (context, { notes }) => drawStretches('notes', notes, noteLines(context)),
  },
  {
    key: 'events',
    title: 'Events',
    one: 'event',
    lines: (context, { events }) => drawStretches('events', events, eventLines(context)),
  },
  {
    key: 'goals',
    title: 'Goals',
    one: 'goal',
    lines: (context, { goals }) =>
      goalCategoryOrder.flatMap((category) =>
        goalLines(context)(goals.filter((goal) => goalCategory(goal) === category)),
      ),
  },
];

/** Items that belong to something, in columns by kind, with buttons that add more. */
export function renderLinkedColumns(
  store: PlanStore,
  items: LinkedItems,
  options: LinkedColumnsOptions,
): HTMLElement {
  const { hide = [], add, addLabel, link } = options;
  const addButton = (key: Column, one: CreateKind) => {
    const run = add?.[key];
    if (!run) return null;
    const label = addLabel?.[key];
    const button = makeButton(label ? 'linked-add' : 'add-slim', run, label ? `+ ${label}` : '+');
    button.title = label ?? `New ${one}`;
    button.ariaLabel = button.title;
    return button;
  };
  const linkButton = (key: Column, one: string) => {
    const run = link?.[key];
    if (!run) return null;
    const button = makeButton('linked-add', run, '+ Link');
    button.title = `Link a ${one} you already have`;
    return button;
  };
  return makeDiv(
    'linked-cols',
    columns
      .filter(({ key }) => !hide.includes(key))
      .map(({ key, title, one, lines }) =>
        buildElement(
          'section',
          { class: 'linked-col', role: 'group', 'aria-label': title },
          buildElement(
            'header',
            null,
            buildElement('h2', null, title),
            addButton(key, one),
            linkButton(key, one),
          ),
          lines({ ...options, store }, items),
        ),
      ),
  );
}
