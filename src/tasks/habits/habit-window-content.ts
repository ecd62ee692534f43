import './habit-window.css';
import { latest, recordById } from '#foundation/records.ts';
import { firstCharacter } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { pillarOfHabit } from '#plan/habits/habit-owners.ts';
import { habitRule, isHabitTracking } from '#plan/habits/habit-rules.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { boardOfList } from '#plan/lists/owned-lists.ts';
import { impactEnabled, impactOf } from '#plan/tasks/impact.ts';
import { tellLostGoals } from '#shell/move-to-list.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { buildFindTimePanel } from '#tasks/pickers/find-time.ts';
import { buildWherePickers } from '#tasks/pickers/where-pickers.ts';
import { priorityPinToggle } from '#tasks/row/priority-pin.ts';
import { impactSegments } from '#tasks/task-controls.ts';
import { renderThreadTabs } from '#tasks/window/item-tabs.ts';
import { mentionNames, threadAccess } from '#tasks/window/item-thread.ts';
import { descriptionField, flushName, restoreForText, withTyped } from '#tasks/window/item-window.ts';
import { changeHabit } from './change-habit.ts';
import { habitCalendar } from './habit-calendar.ts';
import { habitFieldRow } from './habit-field-row.ts';
import { graduationOffer, habitHelpPanel } from './habit-help.ts';
import { habitLinksField, listIdOfHabit } from './habit-links.ts';
import { habitRuleRows } from './habit-rule-rows.ts';
import { habitStats } from './habit-stats.ts';

/** Functions that the window's buttons call. */
export interface HabitWindowHooks {
  cancel: () => void;
  save: () => void;
  remove: () => void;
  /** Whether the habit was created for this window. It is then only kept if the person presses Save. */
  isNew: boolean;
}

/** Renames a habit. Its letter changes as well, unless the new name also begins with it. */
function renameHabit(store: PlanStore, habitId: string, name: string): void {
  const habit = recordById(store.data.habits, habitId);
  if (!habit || !name || name === habit.label) return;
  const { letter } = habit;
  const isKept = letter && name.toLowerCase().startsWith(letter.toLowerCase());
  changeHabit(store, habitId, 'Renamed the habit', {
    label: name,
    ...(!isKept && { letter: firstCharacter(name).toUpperCase() }),
  });
}

/** Saves the description if it was edited. */
function storeDescription(store: PlanStore, habitId: string, field: HTMLTextAreaElement): void {
  if (!recordById(store.data.habits, habitId)) restoreForText(store, habitId, field);
  const habit = recordById(store.data.habits, habitId);
  const text = habit && withTyped(habit.description, field);
  if (text === undefined) return;
  store.goOn(field, 'Changed the description', () =>
    store.updateHabit(habitId, { description: text || undefined }),
  );
}

/** Saves a name and a description that are still being typed, without a redraw. */
export function flushHabitTyping(store: PlanStore, habitId: string, root: ParentNode): void {
  const text = root.querySelector<HTMLTextAreaElement>('.tw-note');
  flushName(root, (typed) => renameHabit(store, habitId, typed));
  if (text) storeDescription(store, habitId, text);
}

function windowHead(store: PlanStore, habit: Habit, hooks: HabitWindowHooks): HTMLElement {
  const { id, label, letter, pinned = false } = habit;
  const { data } = store;
  const pillar = pillarById(data, pillarOfHabit(data, habit) ?? pillarIdsOf(habit)[0]);
  const name = renameableLabel(label, 'tw-title', (text) => renameHabit(store, id, text));
  const pin = priorityPinToggle(pinned, () => store.setHabitPinned(id, !pinned));
  const close = makeButton('icon-btn tw-x', hooks.cancel, '×');
  close.title = close.ariaLabel = 'Close';
  const glyph = buildElement(
    'span',
    { class: 'hab-glyph', 'aria-hidden': 'true', style: { '--dot': pillar && pillarColor(data, pillar) } },
    letter || '•',
  );
  return makeDiv(
    'tw-head',
    buildElement('h2', { class: 'tw-name-line' }, glyph, name),
    makeDiv('tw-head-acts', pin, close),
  );
}

function about(store: PlanStore, { id }: Habit): HTMLElement {
  const keep = storingShown(storeDescription);
  const stored = () => {
    const now = recordById(store.data.habits, id);
    return now && (now.description ?? '');
  };
  const field = descriptionField(stored, () => keep(store, id, field));
  return field;
}

const sectionHead = (title: string) => buildElement('h3', { class: 'tw-head3' }, title);

/** How the habit is going, and suggestions. */
function habitStory(store: PlanStore, habit: Habit, isNew: boolean): HTMLElement {
  // A new habit has none yet. Above its weekdays on a phone, they would come and go while these are chosen.
  const stats = isNew ? [] : habitStats(store.data, habit);
  return makeDiv(
    'hab-story',
    about(store, habit),
    habitHelpPanel(store, habit),
    graduationOffer(store, habit),
    buildElement(
      'section',
      { class: 'hab-part' },
      sectionHead('The last four weeks'),
      habitCalendar(store, habit),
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

function listField(store: PlanStore, habit: Habit): HTMLElement {
  const { data } = store;
  const { id } = habit;
  const { where } = buildWherePickers(store, {
    listId: listIdOfHabit(data, habit),
    forHabit: true,
    onChange: (listId) => {
      const board = boardOfList(data, listId);
      const pillars = pillarIdsOf(latest(data.habits, habit));
      const move = () => {
        store.setHabitBoard(id, board?.kind, board?.id);
        if (!board) store.setPillars('habit', id, pillars);
      };
      tellLostGoals(store, [id], 'Moved', () => store.batch('Moved', move));
    },
  });
  return habitFieldRow('List', where);
}

/** All settings of a habit. */
function habitSideFields(store: PlanStore, habit: Habit): HTMLElement[] {
  const setImpact = impactSegments(impactOf(habit), (impact) =>
    changeHabit(store, habit.id, 'Changed the impact', { impact }),
  );
  const findTime = () => buildFindTimePanel(store, habit);
  return [
    listField(store, habit),
    ...(impactEnabled(store.data) ? [habitFieldRow('Impact', setImpact)] : []),
    ...habitRuleRows(store, habit),
    ...(habitRule(habit).kind === 'limit' ? [] : [habitFieldRow('Scheduling', findTime(), { wide: true })]),
    sectionHead('Details'),
    habitFieldRow('Linked to', habitLinksField(store, habit), { wide: true }),
  ];
}

/** Ends the tracking of a habit, or starts it again. */
function trackingButton(store: PlanStore, habit: Habit): HTMLElement {
  const { id, status } = habit;
  const isTracked = isHabitTracking(habit);
  const graduate = () => store.batch('Graduated the habit', () => store.graduateHabit(id));
  const resume = () => store.batch('Tracked the habit again', () => store.resumeHabit(id));
  const ended = status === 'graduated' ? 'Graduated' : 'Let go';
  const button = makeButton(
    'mini-btn',
    isTracked ? graduate : resume,
    isTracked ? 'Graduate' : `${ended} · track again`,
  );
  if (isTracked) button.title = 'Stop tracking it and keep the record. It moves to Graduated.';
  // The press changes its name and the buttons around it, and it keeps the focus all the same.
  button.dataset.record = `tracking:${id}`;
  return button;
}

function windowFoot(store: PlanStore, habit: Habit, hooks: HabitWindowHooks): HTMLElement {
  const { save, remove, isNew } = hooks;
  const saveButton = makeButton('mini-btn is-main tw-save', save, 'Save');
  // Keeps the focus in the text field until the button is released.
  saveButton.addEventListener('mousedown', (event) => event.preventDefault());
  return makeDiv(
    'tw-foot wrap-row',
    !isNew && [makeButton('mini-btn tw-delete', remove, 'Delete'), trackingButton(store, habit)],
    saveButton,
  );
}

/** The content of a habit's window: how the habit is going, and beside that all its settings. */
export function habitWindowContent(store: PlanStore, habit: Habit, hooks: HabitWindowHooks): HTMLElement[] {
  const { isNew } = hooks;
  const isPhone = isPhoneWidth();
  const story = habitStory(store, habit, isNew);
  const fields = makeDiv('tw-fields', isPhone && story, habitSideFields(store, habit));
  const names = mentionNames(store, 'habit', habit.id);
  const side = isNew
    ? makeDiv('tw-side-in', fields)
    : renderThreadTabs([fields], () => threadAccess(store, 'habit', habit.id, names), {
        names,
      });
  return [
    makeDiv('tw-main hab-main', windowHead(store, habit, hooks), !isPhone && makeDiv('tw-main-in', story)),
    makeDiv('tw-side', side, windowFoot(store, habit, hooks)),
  ];
}
