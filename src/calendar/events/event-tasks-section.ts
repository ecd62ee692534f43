import { itemTick } from '#calendar/grid/item-tick.ts';
import { addDays, clockText, relativeDay, todayKey } from '#foundation/dates.ts';
import { searchForm } from '#foundation/text-match.ts';
import { type Child, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { moveFocus } from '#foundation/ui/focus.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { isTaskOfEvent } from '#plan/calendar/event-tasks.ts';
import type { Task } from '#plan/document/task-types.ts';
import { listLabelById } from '#plan/lists/owned-lists.ts';
import { stillOpen } from '#plan/tasks/task-queries.ts';
import { startWhenMoved } from '#plan/tasks/task-series.ts';
import { openScreen } from '#shell/openers.ts';
import { isLinkable } from '#tasks/linkable-items.ts';
import { setTaskDone } from '#tasks/row/tick-press.ts';
import type { EventView } from './event-view.ts';

const mostFound = 6;

/** Changes the plan in one step, and closes the popover so that the page behind it shows the result. */
function step({ store, leave }: EventView, label: string, work: () => void): void {
  leave();
  store.batch(label, work);
}

/** Moves a task to another day, and shows a message with Undo. */
function plan(view: EventView, shown: Task, day: string | null, says: string): void {
  const [task] = stillOpen(view.store.data, [shown]);
  if (!task) return;
  step(view, says, () => view.store.scheduleTask(task.id, day, startWhenMoved(task, day)));
  undoToast(view.store, says);
}

function taskLine(view: EventView, task: Task): HTMLElement {
  const { store, leave } = view;
  const { id, title, status, scheduledFor, scheduledStart, eventOwnTime } = task;
  const isDone = status === 'done';
  const tomorrow = addDays(todayKey(), 1);
  const toggle = () =>
    step(view, isDone ? 'Marked not done' : 'Marked done', () => setTaskDone(store, id, !isDone));
  const says = isDone ? 'Done — press to undo' : 'Mark done';
  const tick = itemTick(isDone ? 'on' : 'off', `${says}: ${title}`, toggle);
  tick.title = says;
  const open = makeButton(
    'ep-task-title',
    () => {
      leave();
      openScreen('openTaskWindow', store, id);
    },
    title,
  );
  const unlink = removeButton(
    `Unlink ${title} from this event`,
    () => step(view, 'Unlinked from the event', () => store.unlinkTaskFromEvent(id)),
    { title: 'Unlink from this event' },
  );
  const ownTime = scheduledFor
    ? `${relativeDay(scheduledFor)} ${clockText(scheduledStart)}`.trim()
    : 'No date';
  return makeDiv(
    isDone ? 'ep-task is-done' : 'ep-task',
    tick,
    makeDiv(
      'ep-task-about',
      open,
      makeDiv(
        'ep-links wrap-row',
        makeSpan('', listLabelById(store.data, task.listId), eventOwnTime && ` · ${ownTime}`),
        !isDone &&
          scheduledFor !== tomorrow &&
          makeButton('ep-link', () => plan(view, task, tomorrow, 'Moved to tomorrow'), 'Tomorrow'),
        !isDone && scheduledFor && makeButton('ep-link', () => plan(view, task, null, 'No date'), 'No date'),
      ),
    ),
    unlink,
  );
}

/** The open tasks that match the typed text, with those of the event's day first. */
function findTasks({ store, event }: EventView, typed: string): Task[] {
  const isOfDay = (task: Task) => Number(task.scheduledFor === event.date);
  return store.data.tasks
    .filter(
      (task) =>
        isLinkable(store.data, task) &&
        !isTaskOfEvent(task, event) &&
        (typed ? searchForm(task.title).includes(searchForm(typed)) : isOfDay(task)),
    )
    .sort((a, b) => isOfDay(b) - isOfDay(a) || (a.createdAt < b.createdAt ? 1 : -1));
}

/** A field for finding a task to link, or for creating one from the typed text. */
function taskSearch(view: EventView): HTMLElement {
  const { store, event } = view;
  // Kept through redraws. It isn't a `Signal`, because the field already shows the text.
  const typed = ownSignal('typed', { text: '' }).value;
  const field = textInput('Find a task to link', typed.text);
  field.ariaLabel = 'Find a task to link';
  const found = makeDiv('ep-found');
  const link = ({ id }: Task) =>
    step(view, event.title ? `Linked to ${event.title}` : 'Linked to the event', () =>
      store.linkTaskToEvent(id, event.id),
    );
  const search = () => {
    typed.text = field.value;
    const tasks = findTasks(view, field.value.trim());
    const more = tasks.length - mostFound;
    setChildren(
      found,
      tasks.slice(0, mostFound).map((task) => {
        const list = makeSpan('ep-soft', listLabelById(store.data, task.listId));
        const button = makeButton('ep-option', () => link(task), makeSpan('', task.title), list);
        button.title = 'Link this task';
        return button;
      }),
      more > 0 && makeDiv('ep-soft', `and ${more} more`),
    );
  };
  search();
  field.addEventListener('input', search);
  field.addEventListener('keydown', (event_) => {
    const title = field.value.trim();
    if (event_.key !== 'Enter' || event_.isComposing || !title) return;
    event_.preventDefault();
    step(view, 'Added a task to the event', () => store.taskFromEvent(event.id, { title }));
  });
  // Keeps the focus in the field while a task is pressed.
  found.addEventListener('mousedown', (event_) => event_.preventDefault());
  const box = makeDiv('ep-search', field, found);
  box.addEventListener('keydown', (event_) => {
    const stops = [field, ...found.querySelectorAll<HTMLElement>('button')];
    if (event_.key.startsWith('Arrow')) moveFocus(stops, event_);
  });
  return box;
}

/** The tasks of an event, with buttons to add tasks and to mark them as done. */
export function eventTasksSection(view: EventView): Child {
  const { store, event } = view;
  const tasks = store.tasksOfEvent(event.id);
  const isMarkedDone = !tasks.length && store.isEventDone(event.id);
  const isSearching = ownSignal('search', false);
  const showSearch = () => {
    isSearching.value = true;
    drawNow();
    document.querySelector<HTMLElement>('.ep-search input')?.focus();
  };
  const make = () => step(view, 'Made a task from the event', () => store.taskFromEvent(event.id));
  const notDone = () => step(view, 'Marked the event not done', () => store.setEventDone(event.id, false));
  const done = () => step(view, 'Marked the event done', () => store.completeEvent(event.id));
  const canBeDone = !tasks.length || tasks.some(({ status }) => status === 'open');
  return [
    tasks.map((task) => taskLine(view, task)),
    makeDiv(
      'ep-acts wrap-row',
      !tasks.length && makeButton('mini-btn', make, 'Make it a task'),
      makeButton('mini-btn', showSearch, 'Link a task'),
      isMarkedDone
        ? makeButton('mini-btn on', notDone, 'Done — undo')
        : canBeDone && makeButton('mini-btn', done, 'Mark done'),
    ),
    isSearching.value && taskSearch(view),
  ];
}
