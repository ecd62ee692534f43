import './task-search.css';
import { addDays, dateKeyOf, todayKey } from '#foundation/dates.ts';
import { shortcutName } from '#foundation/key-names.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { reactive, Signal, Trigger, track } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { emptyText, sectionHead } from '#foundation/ui/page-text.ts';
import { part, storingShown } from '#foundation/ui/parts.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { isPhoneWidth, isTouchScreen } from '#foundation/ui/screen-mode.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { bindGroupOrderDrag } from '#pages/group-order-drag.ts';
import { derived } from '#plan/document/derived.ts';
import type { SavedFilter } from '#plan/document/layout-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isListSecluded } from '#plan/lists/lists-on-pages.ts';
import { describeSearchFilters, suggestSearchFilters } from '#plan/search/filter-suggestions.ts';
import { parseSearchFilters, type SearchFilters } from '#plan/search/filter-tokens.ts';
import { ghostingTasks, openTasks, staleTasks, stillOpen } from '#plan/tasks/task-queries.ts';
import { type TaskSection, taskSections, tasksMatching } from '#plan/tasks/task-search.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';

const mostDoneShown = 25;
const hintsOutlastFocusMs = 150;
const daysUntilAgeIsTold = 7;

/** What the page remembers until the application is reloaded. */
const memory = reactive<{ showsDone: boolean; pickedFilter: string | undefined }>({
  showsDone: false,
  pickedFilter: undefined,
});

/** What the parts of the page are drawn from. */
interface SearchPage {
  readonly store: PlanStore;
  /** The current query. */
  readonly query: () => string;
  /** Changes the query. */
  readonly search: (query: string) => void;
}

const newestDone = derived((plan) =>
  sortedBy(
    plan.tasks.filter(({ status, listId }) => status === 'done' && !isListSecluded(plan, listId)),
    ({ doneAt }) => doneAt ?? '',
    (a, b) => compareKeys(b, a),
  ),
);

/**
 * The number of open tasks that a saved query finds. It is cached, because otherwise all tasks would be counted again
 * at every keystroke.
 */
const countOf = derived(
  (plan, query: string) => tasksMatching(plan, openTasks(plan), parseSearchFilters(plan, query)).length,
);

function taskRow(store: PlanStore, task: Task): HTMLElement {
  const made = dateKeyOf(task.createdAt);
  const isOld = task.status === 'open' && made <= addDays(todayKey(), -daysUntilAgeIsTold);
  return renderTaskRow(store, task, { showWhen: true, madeOn: isOld ? made : undefined });
}

/**
 * A section of the page with its tasks. If they tend to pile up, it has a button that deletes them all, except
 * repeating ones: each would take its series along.
 */
export function renderAllTasksSection(
  store: PlanStore,
  { id, title, note, warns, tasks }: TaskSection,
): HTMLElement {
  const draw = (some: readonly Task[]) => some.map((task) => taskRow(store, task));
  // On touch screens there is no Ctrl+Z, so a toast offers to undo the deletion.
  const isTouched = isTouchScreen();
  const swept = id === 'rest' ? [] : tasks.filter(({ repeat }) => !repeat);
  const which = swept.length < tasks.length ? `${swept.length} that don’t repeat` : `all ${swept.length}`;
  const deleteAll = () => {
    const open = stillOpen(store.data, swept);
    if (!open.length) return;
    const says = `Deleted ${open.length}`;
    store.batch(says, () => {
      for (const task of open) store.deleteTask(task.id);
    });
    if (isTouched) undoToast(store, says);
  };
  return buildElement(
    'section',
    { class: 'at-section' },
    sectionHead(title, note, warns ? 'warn' : undefined),
    makeDiv('task-rows', drawStretches(`all-tasks:${id}`, tasks, draw)),
    swept.length > 2 &&
      makeDiv(
        'at-sweep',
        makeButton('mini-btn is-danger', deleteAll, `Delete ${which}`),
        !isTouched && makeSpan('at-quiet', `${shortcutName('Z')} brings them back.`),
      ),
  );
}

function savedQuestions({ store, query, search }: SearchPage): HTMLElement[] {
  const filters = sortedBy(store.data.filters, ({ order }) => order, compareKeys);
  const ids = filters.map(({ id }) => id);
  return filters.map((filter) => {
    const isOn = filter.query === query();
    const pick = () => {
      memory.pickedFilter = isOn ? undefined : filter.id;
      search(isOn ? '' : filter.query);
    };
    const chip = makeButton(
      isOn ? 'mini-btn is-round on' : 'mini-btn is-round',
      pick,
      filter.name,
      makeSpan('at-count', countOf(store.data, filter.query)),
    );
    chip.title = filter.query;
    chip.ariaPressed = String(isOn);
    bindGroupOrderDrag(chip, chip, 'saved-questions', filter.id, ids, (order) =>
      store.batch('Moved the search', () => store.reorderFilter(order, filter.id, order.indexOf(filter.id))),
    );
    return chip;
  });
}

function hints({ store, query, search }: SearchPage): HTMLElement[] {
  const { data } = store;
  const find = (filters: SearchFilters) => tasksMatching(data, openTasks(data), filters);
  return suggestSearchFilters(data, query(), find).map(({ label, insert, count, hint }) => {
    const className =
      count === 0 ? 'mini-btn is-round at-chip is-hint is-empty' : 'mini-btn is-round at-chip is-hint';
    const chip = makeButton(className, () => search(`${insert} `), label, makeSpan('at-count', count));
    chip.title = hint;
    return chip;
  });
}

/** The controls for a saved query. */
function keptQuestion({ store }: SearchPage, { id, name }: SavedFilter): Child {
  const isLinked = store.data.shortcuts.some(
    ({ targetType, targetId }) => targetType === 'filter' && targetId === id,
  );
  const rename = (typed: string) => store.updateFilter(id, { name: typed });
  const link = makeButton('mini-btn', () => store.addShortcut('filter', id), 'Add to the sidebar');
  link.title = 'A link, like every shortcut. Forget the question and the link goes too.';
  const forget = makeButton('mini-btn', () => store.deleteFilter(id), 'forget it');
  forget.title =
    'It owns nothing — this stops keeping the question, and any sidebar link to it goes with it.';
  return [
    renameableLabel(name, 'at-name', rename),
    isLinked ? makeSpan('at-quiet', 'In the sidebar') : link,
    forget,
  ];
}

/** Describes how the query was understood, with the controls for saving it. */
function filterLine(page: SearchPage, filters: SearchFilters): Child {
  const { store, query, search } = page;
  const description = describeSearchFilters(filters);
  const { unknown } = filters;
  if (!description && unknown.length === 0) return null;

  const saved = store.data.filters.find((filter) => filter.query === query());
  const picked = store.data.filters.find(({ id }) => id === memory.pickedFilter);
  const canBeKept = filters.filtered && unknown.length === 0;
  const update = ({ id, name, query: was }: SavedFilter) => {
    const button = makeButton(
      'mini-btn',
      () => {
        store.updateFilter(id, { query: query() });
        memory.pickedFilter = undefined;
      },
      `update “${name}”`,
    );
    button.title = `Was: ${was}`;
    return button;
  };
  const keep = () => store.saveFilter(description ?? query(), query());
  return [
    description && makeSpan('at-description', description),
    unknown.map((token) => makeSpan('at-unknown', `no “${token}” — nothing matches`)),
    makeButton('mini-btn', () => search(''), 'show everything'),
    canBeKept && !saved && picked && update(picked),
    canBeKept && (saved ? keptQuestion(page, saved) : makeButton('mini-btn', keep, 'keep this question')),
  ];
}

function nothingFound(query: string, filters: SearchFilters): string {
  if (!filters.filtered && filters.unknown.length === 0) return `Nothing open matches “${query}”.`;
  const text = filters.text.trim().toLowerCase();
  const matches = text ? ` and matches “${text}”` : '';
  return `Nothing open is ${describeSearchFilters(filters) ?? 'in that state'}${matches}.`;
}

function foundTasks({ store, query }: SearchPage, filters: SearchFilters): Child {
  const { data } = store;
  const open = openTasks(data);
  if (open.length === 0) return emptyText('Nothing open. That is allowed to feel good.');
  const found = tasksMatching(data, open, filters);
  if (found.length === 0) return emptyText(nothingFound(query(), filters));
  const sitting = staleTasks(data).length;
  const silent = ghostingTasks(data).length;
  return [
    taskSections(data, found).map((section) => renderAllTasksSection(store, section)),
    makeDiv('at-quiet', `${open.length} open · ${sitting} sitting · ${silent} with no reply`),
  ];
}

/** The newest done tasks, behind a button. */
function doneDrawer(store: PlanStore): HTMLElement | undefined {
  const done = newestDone(store.data);
  if (done.length === 0) return undefined;
  const { showsDone } = memory;
  const toggle = makeButton(
    'text-btn at-done-toggle',
    () => {
      memory.showsDone = !showsDone;
    },
    makeSign('at-done-mark', showsDone ? '▾' : '▸'),
    showsDone ? 'Hide what is done' : `${done.length} done`,
  );
  toggle.title = 'Everything you have finished, newest first. Not affected by the search above.';
  toggle.ariaExpanded = String(showsDone);
  const rows = () =>
    done.slice(0, mostDoneShown).map((task) => renderTaskRow(store, task, { showWhen: true }));
  return buildElement(
    'section',
    { class: 'at-done' },
    toggle,
    showsDone && makeDiv('task-rows', rows()),
    showsDone &&
      done.length > mostDoneShown &&
      makeDiv('at-quiet', `Showing the ${mostDoneShown} most recent of ${done.length}.`),
  );
}

/**
 * The page that searches all open tasks. `setQuery` is called with the current query, which the address then contains.
 */
export function renderAllTasksPage({
  store,
  query,
  setQuery,
}: Pick<PageContext, 'store' | 'query' | 'setQuery'>): HTMLElement {
  const box = buildElement('input', {
    class: 'cmp-input at-search',
    type: 'search',
    placeholder: 'Find a task…',
    'aria-label': 'Find a task',
    autocomplete: 'off',
    value: query,
  });
  // The search field must stay while the person is typing, so only the parts around it are redrawn.
  const typing = new Trigger();
  const sayInAddress = storingShown(setQuery);
  const lookUp = () => {
    typing.note();
    sayInAddress(box.value.trim());
  };
  const isAsking = new Signal(false);
  const page: SearchPage = {
    store,
    query() {
      track(typing);
      return box.value.trim();
    },
    search(text) {
      box.value = text;
      // On a phone, the keyboard would cover the results.
      if (isAsking.value || !isPhoneWidth()) box.focus();
      lookUp();
    },
  };
  const filters = () => parseSearchFilters(store.data, page.query());

  box.addEventListener('input', lookUp);
  box.addEventListener('focus', () => {
    isAsking.value = true;
  });
  const asking = makeDiv(
    'at-asking',
    box,
    part('questions', () => makeDiv('at-chips', savedQuestions(page))),
    part('hints', () => makeDiv('at-chips', isAsking.value && hints(page))),
  );
  // The hints stay while one of them has the focus, because they can be reached by keyboard. They also stay until a
  // press has ended, so that the pressed element below doesn't move away.
  const hideHints = () => {
    if (!asking.contains(document.activeElement)) isAsking.value = false;
  };
  asking.addEventListener('focusout', () => {
    setTimeout(() => afterPointerUp(hideHints), hintsOutlastFocusMs);
  });
  return makeDiv(
    'view all-tasks',
    buildElement('h1', { class: 'page-title' }, 'All tasks'),
    asking,
    part('line', () => makeDiv('at-line wrap-row', filterLine(page, filters()))),
    part('results', () => makeDiv('at-results', foundTasks(page, filters()))),
    part('done', () => doneDrawer(store)),
  );
}
