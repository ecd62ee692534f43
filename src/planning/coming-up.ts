import './coming-up.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, isToday, longDateLabel, shortDayLabel, todayKey } from '#foundation/dates.ts';
import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, pinIconPath } from '#foundation/ui/icons.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { ComingUpKind } from '#plan/document/settings-types.ts';
import { type ComingUpItem, comingUpItems } from '#plan/planning/coming-up-items.ts';
import { plannerSettings } from '#plan/planning/planner-prefs.ts';
import { doWithUndo } from '#planning/decisions/decide.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlannerTab } from '#shell/planner-tab.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { plannedWeekStart, weekPlanState } from './planner-state.ts';

const kindNames: Readonly<Record<ComingUpKind, string>> = {
  task: 'Task',
  event: 'Event',
  goal: 'Goal',
  milestone: 'Milestone',
};

const daysOfWeeksAhead = 30;

/** The days that a planner tab looks ahead to. */
interface Outlook {
  readonly after: DayKey;
  readonly until: DayKey;
  /** The first day that can still be planned in the tab. Tasks can be moved there. */
  readonly pullTo: DayKey;
  readonly pullLabel: string;
}

function outlookOf(tab: PlannerTab, comingDays: number): Outlook {
  const today = todayKey();
  if (tab === 'week') {
    const start = plannedWeekStart(weekPlanState());
    const after = addDays(start, 6);
    const isAhead = start > today;
    return {
      after,
      until: addDays(after, daysOfWeeksAhead),
      pullTo: isAhead ? start : today,
      pullLabel: isAhead ? 'That week' : 'This week',
    };
  }
  const day = tab === 'tomorrow' ? addDays(today, 1) : today;
  return { after: day, until: addDays(day, comingDays), pullTo: day, pullLabel: `Do ${tab}` };
}

const isOpenOnPhone = new Signal(false);

const foldKey = 'orvane.planner.coming.v1';

/** A wide screen remembers on this device that the section is folded. A phone begins folded after each reload. */
function isFolded(): boolean {
  if (isPhoneWidth()) return !isOpenOnPhone.value;
  return readStoredText(foldKey) === 'hide';
}

function setFolded(fold: boolean): void {
  if (isPhoneWidth()) isOpenOnPhone.value = !fold;
  else if (fold) writeStoredText(foldKey, 'hide');
  else removeStoredKey(foldKey);
}

function foldButton(): HTMLElement {
  const isHidden = isFolded();
  const [show, hide] = isPhoneWidth() ? ['▾', '▴'] : ['Show', 'Hide'];
  return buildElement(
    'button',
    {
      class: isPhoneWidth() ? 'icon-btn' : 'text-btn',
      type: 'button',
      'aria-expanded': String(!isHidden),
      'aria-label': `${isHidden ? 'Show' : 'Hide'} Coming up`,
      onClick: () => setFolded(!isHidden),
    },
    isHidden ? show : hide,
  );
}

/** Opens an item. Events and goals open in a popover beside the chip. */
function openItem(store: PlanStore, item: ComingUpItem, el: HTMLElement): void {
  if (item.kind === 'task') openScreen('openTaskWindow', store, item.task.id);
  else if (item.kind === 'event') openScreen('openEventPopover', store, item.event, { el });
  else openScreen('openGoalPopover', store, item.goal.id, el);
}

function pull(store: PlanStore, id: string, day: DayKey): void {
  const says = `Moved to ${isToday(day) ? 'today' : longDateLabel(day)}`;
  doWithUndo(store, () => {
    if (recordById(store.data.tasks, id)?.status !== 'open') return undefined;
    store.moveToDay([id], day, says);
    return says;
  });
}

function chip(store: PlanStore, item: ComingUpItem, outlook: Outlook): HTMLElement {
  const { kind, title, date } = item;
  const isDeadline = kind === 'task' && item.isDeadline;
  const when = shortDayLabel(date);
  const main = makeButton(
    'coming-main',
    () => openItem(store, item, main),
    buildIcon(pinIconPath, 12),
    makeSpan('coming-date', isDeadline ? `${when} · due` : when),
    makeSpan('coming-title one-line', kind === 'task' ? title : `${kindNames[kind]}: ${title}`),
  );
  main.title = `${kindNames[kind]}: ${title} — ${when}${isDeadline ? ' (due)' : ''}`;
  const { pullTo, pullLabel } = outlook;
  return buildElement(
    'li',
    { class: `coming-chip is-${kind}` },
    main,
    kind === 'task' && makeButton('coming-pull', () => pull(store, item.task.id, pullTo), pullLabel),
  );
}

/**
 * The pinned items that follow the days of a planner tab. Tasks among them can be moved to these days. The month
 * planner has no such section, because it shows these items itself.
 */
export function renderComingUp(store: PlanStore, tab: PlannerTab): HTMLElement | undefined {
  const { comingOn, comingKinds, comingDays } = plannerSettings(store.data);
  if (tab === 'month' || !comingOn) return undefined;
  const outlook = outlookOf(tab, comingDays);
  const { after, until, pullTo } = outlook;
  const items = comingUpItems(store.data, after, until, pullTo).filter(({ kind }) =>
    comingKinds.includes(kind),
  );
  const title = isPhoneWidth() ? 'Upcoming Priority Pin items' : 'Coming up';
  return buildElement(
    'section',
    { class: 'coming-up', 'aria-label': title },
    makeDiv('coming-head', buildElement('h2', null, title), foldButton()),
    items.length > 0 &&
      !isFolded() &&
      buildElement(
        'ul',
        { class: 'coming-items' },
        items.map((item) => chip(store, item, outlook)),
      ),
  );
}
