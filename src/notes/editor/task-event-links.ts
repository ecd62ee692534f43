import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { openLinkPicker } from '#foundation/ui/link-picker.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { eventById, planEvents } from '#plan/calendar/calendar-events.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { isLinkable } from '#tasks/linkable-items.ts';
import { type RichLinkProvider, registerRichLinkProvider, type TextLinkKind } from './item-links.ts';

const daysBack = 30;
const daysAhead = 180;

interface Linkable {
  kind: TextLinkKind;
  id: string;
  label: string;
  sub: string;
}

/** What a text can link to: open tasks, followed by events within some days of today. */
function linkables({ data }: PlanStore): Linkable[] {
  const tasks = data.tasks
    .filter((task) => isLinkable(data, task))
    .map(({ id, title }) => ({ kind: 'task' as const, id, label: title, sub: 'Task' }));
  const [from, to] = [addDays(todayKey(), -daysBack), addDays(todayKey(), daysAhead)];
  const events = planEvents(data)
    .filter(({ date }) => date >= from && date <= to)
    .sort((a, b) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0))
    .map(({ id, title, date }) => ({
      kind: 'event' as const,
      id,
      label: title,
      sub: `Event · ${date}`,
    }));
  return [...tasks, ...events];
}

/**
 * A list or view of somebody else that has a task, if possible one where the person can mark it done. Pages of their
 * notebooks link to such tasks.
 */
function shareWithTask(taskId: string): string | undefined {
  const engine = getShareEngine();
  const shares = engine?.incoming().filter(({ id, meta }) => !meta?.gone && engine.task(id, taskId)) ?? [];
  return (shares.find(({ id }) => engine?.can(id, 'complete')) ?? shares[0])?.id;
}

/** The event that a link leads to. If the event repeats by now, this is the next one of its series, or the last. */
function linkedEvent({ data }: PlanStore, id: string): CalendarEvent | undefined {
  const event = eventById(data, id);
  if (event) return event;
  const series = planEvents(data)
    .filter(({ seriesId }) => seriesId === id)
    .sort((one, other) => compareKeys(one.date, other.date));
  return series.find(({ date }) => date >= todayKey()) ?? series.at(-1);
}

/** Provides the tasks and events of a plan. */
function taskEventLinks(store: PlanStore): RichLinkProvider {
  return {
    pick: (done) => {
      const options = new Map(linkables(store).map((option) => [`${option.kind}:${option.id}`, option]));
      const close = openLinkPicker(
        'Link to a task or event',
        [...options].map(([id, { label, sub }]) => ({ id, label, sub })),
        (picked) => {
          const option = options.get(picked);
          close();
          if (option) done({ kind: option.kind, id: option.id, label: option.label || 'Link' });
        },
      );
    },
    open: (kind, id) => {
      if (kind === 'task') {
        const shareId = shareWithTask(id);
        if (recordById(store.data.tasks, id)) openScreen('openTaskWindow', store, id);
        else if (shareId) openScreen('openSharedTask', shareId, id);
        else showPlainToast('That task is gone');
        return;
      }
      const event = linkedEvent(store, id);
      if (event) openScreen('openEventEditor', store, { event });
      else showPlainToast('That event is gone');
    },
  };
}

whenShellStarts(({ store }) => registerRichLinkProvider(taskEventLinks(store)));
