import './habit-window.css';
import { pillarColor } from '#foundation/hues.ts';
import { pillarById } from '#foundation/pillars.ts';
import { pillarIdsOf } from '#foundation/record-links.ts';
import { recordById } from '#foundation/records.ts';
import { firstCharacter } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { pillarOfHabit } from '#planning/model/habit-roots.ts';
import { habitRule, isHabitTracking } from '#planning/model/habit-rules.ts';
import { impactEnabled, impactOf } from '#planning/model/impact.ts';
import type { Habit } from '#store/model/habit-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { buildFindTimePanel } from '../find-time.ts';
import { asTyped } from '../item-window.ts';
import { boardOfList } from '../model/plan-reads.ts';
import { impactSegments } from '../task-controls.ts';
import { priorityPinToggle } from '../task-marks.ts';
import { mentionNames, threadAccess } from '../thread-access.ts';
import { renderThreadTabs } from '../thread-tabs.ts';
import { buildWherePickers } from '../where-pickers.ts';
import { habitCalendar } from './habit-calendar.ts';
import { habitFieldRow } from './habit-field-row.ts';
import { graduationOffer, habitHelpPanel } from './habit-help.ts';
import { habitLinksField, listIdOfHabit } from './habit-links.ts';
import { habitRuleRows } from './habit-rule-rows.ts';
import { habitStats } from './habit-stats.ts';

/** What follows what is done in the window of a habit. */
export interface HabitWindowHooks {
  /** Draws the window and the page behind it. */
  changed: () => void;
  /** Draws the page behind the window. */
  rerender: () => void;
  cancel: () => void;
  save: () => void;
  remove: () => void;
  /** The habit was made for this window and is kept only by Save. */
  isNew: boolean;
}

/** Renames a habit; its letter follows unless the new name begins with it, too. */
function renameHabit(store: PlanStore, { id, label, letter }: Habit, name: string): boolean {
  if (!name || name === label) return false;
  const isKept = letter && name.toLowerCase().startsWith(letter.toLowerCase());
  store.updateHabit(id, { label: name, ...(!isKept && { letter: firstCharacter(name).toUpperCase() }) });
  return true;
}

function describeHabit(store: PlanStore, { id, description }: Habit, text: string): boolean {
  if (text === asTyped(description)) return false;
  store.updateHabit(id, { description: text || undefined });
  return true;
}

/** Stores a name and a description that are still being typed, without drawing anything. */
export function flushHabitTyping(store: PlanStore, habitId: string, root: ParentNode): void {
  const current = () => recordById(store.data.habits, habitId);
  const name = root.querySelector<HTMLInputElement>('input.tw-title')?.value.trim();
  const text = root.querySelector<HTMLTextAreaElement>('.tw-note')?.value;
  const habit = current();
  if (!habit) return;
  if (name !== undefined) renameHabit(store, habit, name);
  if (text !== undefined) describeHabit(store, habit, text);
}

function windowHead(store: PlanStore, habit: Habit, hooks: HabitWindowHooks): HTMLElement {
  const { id, label, letter, pinned = false } = habit;
  const { data } = store;
  const pillar = pillarById(data, pillarOfHabit(data, habit) ?? pillarIdsOf(habit)[0]);
  const name = renameableLabel(label, 'tw-title', (text) => {
    const current = recordById(store.data.habits, id);
    if (current && renameHabit(store, current, text)) hooks.changed();
  });
  const pin = priorityPinToggle(pinned, () => {
    store.setHabitPinned(id, !pinned);
    hooks.changed();
  });
  const close = makeButton('icon-btn tw-x', hooks.cancel, '×');
  close.title = close.ariaLabel = 'Close';
  const glyph = buildElement(
    'span',
    { class: 'hab-glyph', 'aria-hidden': 'true', style: { '--dot': pillar && pillarColor(data, pillar) } },
    letter || '•',
  );
  return buildElement(
    'header',
    { class: 'tw-head' },
    makeDiv('tw-name-line', glyph, name),
    makeDiv('tw-head-acts', pin, close),
  );
}

function descriptionField(store: PlanStore, { id, description }: Habit, rerender: () => void): HTMLElement {
  const field = buildElement('textarea', {
    class: 'cmp-input tw-note',
    rows: 3,
    placeholder: 'Description…',
    spellcheck: true,
    'aria-label': 'Description',
    value: description ?? '',
    onBlur: () => {
      const current = recordById(store.data.habits, id);
      if (current && describeHabit(store, current, field.value)) rerender();
    },
  });
  return field;
}

const sectionHead = (title: string) => buildElement('h3', { class: 'tw-head3' }, title);

/** How the habit went, and what may help it. */
function habitStory(store: PlanStore, habit: Habit, { changed, rerender }: HabitWindowHooks): HTMLElement {
  const stats = habitStats(store.data, habit);
  return makeDiv(
    'hab-story',
    descriptionField(store, habit, rerender),
    habitHelpPanel(store, habit, changed, rerender),
    graduationOffer(store, habit, changed),
    buildElement(
      'section',
      { class: 'hab-part' },
      sectionHead('The last four weeks'),
      habitCalendar(store, habit, changed),
    ),
    stats.length > 0 &&
      buildElement(
        'section',
        { class: 'hab-part' },
        sectionHead('How it is going'),
        makeDiv('hab-stats', stats),
      ),
  );
}

function listField(store: PlanStore, habit: Habit, changed: () => void): HTMLElement {
  const { data } = store;
  const { id } = habit;
  const { where } = buildWherePickers(store, {
    listId: listIdOfHabit(data, habit),
    forHabit: true,
    onChange: (listId) => {
      const board = boardOfList(data, listId);
      const pillars = pillarIdsOf(habit);
      store.batch('Moved', () => {
        store.setHabitBoard(id, board?.kind, board?.id);
        if (!board) store.setPillars('habit', id, pillars);
      });
      changed();
    },
  });
  return habitFieldRow('List', where);
}

/** Everything of a habit that can be set. */
function habitSideFields(store: PlanStore, habit: Habit, changed: () => void): HTMLElement[] {
  const setImpact = impactSegments(impactOf(habit), (impact) => {
    store.updateHabit(habit.id, { impact });
    changed();
  });
  const findTime = () => buildFindTimePanel(store, { kind: 'habit', habit }, changed);
  return [
    listField(store, habit, changed),
    ...(impactEnabled(store.data) ? [habitFieldRow('Impact', setImpact)] : []),
    ...habitRuleRows(store, habit, changed),
    ...(habitRule(habit).kind === 'limit' ? [] : [habitFieldRow('Scheduling', findTime(), { wide: true })]),
    sectionHead('Details'),
    habitFieldRow('Linked to', habitLinksField(store, habit, changed), { wide: true }),
  ];
}

function windowFoot(store: PlanStore, habit: Habit, hooks: HabitWindowHooks): HTMLElement {
  const { changed, save, remove, isNew } = hooks;
  const isTracked = isHabitTracking(habit);
  const graduate = makeButton(
    'mini-btn',
    () => {
      store.graduateHabit(habit.id);
      changed();
    },
    isTracked ? 'Graduate' : 'Graduated',
  );
  graduate.title = 'Stop tracking it and keep the record. It moves to Graduated.';
  graduate.disabled = !isTracked;
  const saveButton = makeButton('mini-btn is-main tw-save', save, 'Save');
  // What is being typed stays so until the press is over.
  saveButton.addEventListener('mousedown', (event) => event.preventDefault());
  return makeDiv(
    'tw-foot',
    !isNew && [makeButton('mini-btn tw-delete', remove, 'Delete'), graduate],
    saveButton,
  );
}

/** What the window of a habit shows: how it goes, and beside it everything that can be set. */
export function habitWindowContent(store: PlanStore, habit: Habit, hooks: HabitWindowHooks): HTMLElement[] {
  const { changed, isNew, rerender } = hooks;
  const isPhone = isPhoneWidth();
  const story = habitStory(store, habit, hooks);
  const fields = makeDiv('tw-fields', isPhone && story, habitSideFields(store, habit, changed));
  const names = mentionNames(store, 'habit', habit.id);
  const side = isNew
    ? makeDiv('tw-side-in', fields)
    : renderThreadTabs([fields], () => threadAccess(store, 'habit', habit.id, names), {
        names,
        redraw: rerender,
      });
  return [
    makeDiv('tw-main hab-main', windowHead(store, habit, hooks), !isPhone && makeDiv('tw-main-in', story)),
    makeDiv('tw-side', side, windowFoot(store, habit, hooks)),
  ];
}
