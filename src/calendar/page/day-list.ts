import './day-list.css';
import { itemTick } from '#calendar/grid/item-tick.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { buildElement, makeButton, makeSpan } from '#foundation/ui/element.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { type AgendaItem, agendaTime, dayAgendaItems } from '#plan/calendar/day-agenda.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { habitPress, otherPressWords } from '#tasks/habits/mark-habit.ts';
import { setTaskDone } from '#tasks/row/tick-press.ts';
import { openAgendaItem } from './open-item.ts';

function toggleTask(store: PlanStore, { id, done }: AgendaItem): void {
  if (!setTaskDone(store, id, !done)) return;
  if (!done) playSound('complete', store.data.settings);
  undoToast(store, done ? 'Marked not done' : 'Marked done');
}

function habitTickPress(store: PlanStore, { id }: AgendaItem, day: DayKey): () => void {
  const press = habitPress(store, id, day);
  return () => {
    if (press()) playSound('complete', store.data.settings);
  };
}

function tickLabel({ kind, done, missed }: AgendaItem): string {
  if (kind === 'task') return done ? 'Mark not done' : 'Mark done';
  if (missed) return 'Missed. Mark done';
  return 'Mark for this day';
}

function tickOf(store: PlanStore, item: AgendaItem, day: DayKey): HTMLElement {
  const says = otherPressWords(store.data, item.id, day) ?? tickLabel(item);
  const press = item.kind === 'task' ? () => toggleTask(store, item) : habitTickPress(store, item, day);
  return itemTick(item.missed ? 'missed' : item.done ? 'on' : 'off', says, press);
}

function agendaRow(store: PlanStore, item: AgendaItem, day: DayKey): HTMLElement {
  const { kind, title, where, colour, done, missed } = item;
  const open = makeButton('cal-row-title', () => openAgendaItem(store, item, row), title);
  const row = buildElement(
    'li',
    {
      class: ['cal-row', `is-${kind}`, done && 'is-done', missed && 'is-missed'].filter(Boolean).join(' '),
      style: { '--item': colour },
    },
    makeSpan('cal-row-time', agendaTime(item) || (kind === 'habit' ? 'sometime' : 'all day')),
    kind === 'event' ? makeSpan('cal-row-dot') : tickOf(store, item, day),
    open,
    makeSpan('cal-row-where one-line', where ?? 'Task'),
  );
  return row;
}

/** The items of a day as a list. */
export function renderDayList(store: PlanStore, day: DayKey): HTMLElement {
  const items = dayAgendaItems(store.data, day);
  return buildElement(
    'ul',
    { class: 'cal-list' },
    items.map((item) => agendaRow(store, item, day)),
  );
}
