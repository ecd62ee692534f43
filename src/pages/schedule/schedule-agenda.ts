import { bindDayDrop } from '#calendar/grid/drop-on-day.ts';
import { itemTick } from '#calendar/grid/item-tick.ts';
import { openAgendaItem } from '#calendar/page/open-item.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { longDateLabel, todayKey } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { quietText } from '#pages/blocks/empty-block-text.ts';
import { type ScheduleItem, scheduleDayItems } from '#plan/calendar/schedule.ts';
import { habitPress, otherPressWords } from '#tasks/habits/mark-habit.ts';
import type { DrawnSchedule } from './drawn-schedule.ts';

/** The classes for the kind and state of an item in a schedule. */
export function scheduleItemClass(
  className: string,
  { kind, done, missed }: Pick<ScheduleItem, 'kind' | 'done' | 'missed'>,
): string {
  return [className, `is-${kind}`, done && 'is-done', missed && 'is-missed'].filter(Boolean).join(' ');
}

function habitTick({ store }: DrawnSchedule, item: ScheduleItem, day: DayKey): HTMLElement {
  const { id, title, done, missed } = item;
  const says = missed ? 'missed. Press to mark it done' : 'mark it for this day';
  const label = otherPressWords(store.data, id, day) ?? `${title} — ${says}.`;
  const press = habitPress(store, id, day);
  return itemTick(done ? 'on' : missed ? 'missed' : 'off', label, () => {
    if (press()) playSound('complete', store.data.settings);
  });
}

function agendaRow(schedule: DrawnSchedule, item: ScheduleItem, day: DayKey): HTMLElement {
  const row = buildElement(
    'li',
    { class: scheduleItemClass('agenda-row', item), style: { '--item': item.colour } },
    item.kind === 'habit' && habitTick(schedule, item, day),
    makeButton(
      'agenda-open',
      () => openAgendaItem(schedule.store, item, row),
      makeSpan('agenda-title', item.title),
      makeSpan('agenda-when', item.when),
    ),
  );
  return row;
}

/** The days of a schedule as a list of their items. Those beyond its limit are counted, and shown by a press. */
export function renderScheduleAgenda(schedule: DrawnSchedule): HTMLElement {
  const { store, blockId, settings, days } = schedule;
  const isUnfolded = ownSignal(`unfolded ${blockId}`, false);
  let room = isUnfolded.value ? Number.POSITIVE_INFINITY : settings.limit;
  let more = 0;
  const groups: HTMLElement[] = [];
  for (const day of days) {
    const all = scheduleDayItems(store.data, settings, day, schedule);
    const items = all.slice(0, room);
    more += all.length - items.length;
    if (items.length === 0) continue;
    room -= items.length;
    const group = makeDiv(
      'agenda-day',
      days.length > 1 && buildElement('h3', { class: 'agenda-day-name' }, longDateLabel(day)),
      buildElement(
        'ul',
        null,
        items.map((item) => agendaRow(schedule, item, day)),
      ),
    );
    bindDayDrop(store, group, day);
    groups.push(group);
  }
  const unfold = () => {
    isUnfolded.value = true;
  };
  if (groups.length > 0) {
    return makeDiv('agenda-list', groups, more > 0 && makeButton('mini-btn', unfold, `See ${more} more`));
  }

  const [day] = days;
  const isToday = days.length === 1 && day === todayKey();
  const empty = quietText(isToday ? 'Nothing on the calendar today.' : 'Nothing on the calendar.');
  if (day && days.length === 1) bindDayDrop(store, empty, day);
  return empty;
}
