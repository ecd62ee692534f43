import './balance-page.css';
import {
  addDays,
  durationLabel,
  isToday,
  shortDateLabel,
  shortDayOrYear,
  weekStart,
  yearIfFar,
} from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { emptyText, sectionHead } from '#foundation/ui/page-text.ts';
import { part } from '#foundation/ui/parts.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { type SelectChoice, selectControl } from '#foundation/ui/setting-rows.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { activityKindLabels } from '#plan/changes/activity.ts';
import type { ActivityEntry, ActivityKind } from '#plan/document/history-types.ts';
import { balanceActivity, balanceWeek } from '#plan/goals/balance.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById, userPillars } from '#plan/goals/pillars.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import { openLogTimeSheet } from './log-time.ts';
import { renderPillarAudit } from './pillar-audit.ts';

/** Which week the page shows: 0 for this week, 1 for last week, and so on. */
const weeksBack = new Signal(0);
const shownKind = new Signal<ActivityKind | 'all'>('all');

const mostWeeks = 8;

function weekPicker(): HTMLElement {
  const weeks = Array.from({ length: mostWeeks }, (_, back): SelectChoice => {
    const label =
      ['This week', 'Last week'][back] ?? `Week of ${shortDateLabel(addDays(weekStart(), -7 * back))}`;
    return { id: String(back), label };
  });
  return selectControl('Week', String(weeksBack.value), weeks, (picked) => {
    weeksBack.value = Number(picked);
  });
}

function timeRow(
  name: string,
  color: string,
  minutes: number,
  scale: number,
  targetMinutes = 0,
): HTMLElement {
  const spent = durationLabel(Math.round(minutes));
  return buildElement(
    'li',
    {
      class: 'balance-time',
      style: {
        '--dot': color,
        '--spent': minutes / scale,
        '--target': targetMinutes / scale,
      },
    },
    makeSpan('balance-time-name', name),
    makeSpan('balance-time-bar', targetMinutes > 0 && makeSpan('balance-time-target')),
    makeSpan('balance-time-sum', targetMinutes > 0 ? `${spent} of ${durationLabel(targetMinutes)}` : spent),
  );
}

/** The time that each pillar got in the chosen week, beside its target time. */
function renderWeek({ data }: PlanStore): HTMLElement {
  const { pillars, otherMinutes, share } = balanceWeek(data, addDays(weekStart(), -7 * weeksBack.value));
  const scale = Math.max(
    60,
    otherMinutes,
    ...pillars.flatMap(({ minutes, targetMinutes }) => [minutes, targetMinutes]),
  );
  return buildElement(
    'section',
    { class: 'balance-part' },
    sectionHead(
      'Time by pillar',
      share === undefined ? 'Nothing done or logged' : `${share}% went to your pillars`,
    ),
    buildElement(
      'ul',
      null,
      pillars.map(({ pillar, minutes, targetMinutes }) =>
        timeRow(pillar.name, pillarColor(data, pillar), minutes, scale, targetMinutes),
      ),
      otherMinutes > 0 && timeRow('No pillar', 'var(--ink-faint)', otherMinutes, scale),
    ),
  );
}

const kinds: readonly SelectChoice<ActivityKind | 'all'>[] = [
  { id: 'all', label: 'All' },
  ...(['done', 'missed', 'moved', 'deleted', 'logged'] as const).map((id) => ({
    id,
    label: activityKindLabels[id],
  })),
];

function entryRow(store: PlanStore, entry: ActivityEntry): HTMLElement {
  const { id, kind, what, title, pillarId, from, to } = entry;
  const pillar = pillarById(store.data, pillarId);
  const dayOf = (day: typeof from) => (day ? shortDateLabel(day) + yearIfFar(day) : 'No date');
  const facts: Child[] = [
    pillar &&
      makeSpan(
        'balance-pillar',
        buildElement('span', { class: 'pillar-dot', style: { '--dot': pillarColor(store.data, pillar) } }),
        pillar.name,
      ),
    kind === 'moved'
      ? makeSpan('', `${dayOf(from)} → ${dayOf(to)}`)
      : what === 'event' && makeSpan('', 'Event'),
  ];
  const remove = () => {
    store.removeActivity(id);
    undoToast(store, `Removed ${title}`);
  };
  return buildElement(
    'div',
    { class: 'balance-row wrap-row', dataset: { record: `activity:${id}` } },
    makeSpan(`balance-kind is-${kind}`, activityKindLabels[kind]),
    makeDiv('balance-words', makeSpan('', title), facts.some(Boolean) && makeDiv('balance-facts', facts)),
    kind === 'logged' && removeButton(`Remove ${title}`, remove),
  );
}

/** The log of completed, missed, moved and deleted items and of logged time, grouped by day. */
function renderActivity(store: PlanStore): HTMLElement {
  const entries = balanceActivity(store.data, shownKind.value);
  const firstOfDays = new Set(entries.filter(({ day }, at) => day !== entries[at - 1]?.day));
  const show = selectControl('Show', shownKind.value, kinds, (picked) => {
    shownKind.value = picked;
  });
  const rows = (some: readonly ActivityEntry[]) =>
    some.flatMap((entry) => {
      const row = entryRow(store, entry);
      if (!firstOfDays.has(entry)) return row;
      const day = isToday(entry.day) ? 'Today' : shortDayOrYear(entry.day);
      return [buildElement('h3', { class: 'balance-group' }, day), row];
    });
  return buildElement(
    'section',
    { class: 'balance-part' },
    makeDiv('balance-head wrap-row', sectionHead('Activity'), show),
    entries.length === 0 && emptyText('Nothing yet.'),
    drawStretches('activity', entries, rows),
  );
}

/** The Balance page: the time per pillar, the items that count for no pillar, and the activity log. */
export function renderBalancePage({ store, go }: PageContext): HTMLElement {
  const head = makeDiv(
    'title-row wrap-row',
    buildElement('h1', { class: 'page-title' }, 'Balance'),
    weekPicker(),
    makeButton('mini-btn', () => openLogTimeSheet(store), 'Log it'),
  );
  if (userPillars(store.data).length === 0) {
    return makeDiv(
      'view',
      head,
      emptyText('No pillars yet.'),
      makeButton('mini-btn', () => go('pillars'), 'Add a pillar'),
    );
  }
  return makeDiv(
    'view',
    head,
    part('week', () => renderWeek(store)),
    part('audit', () => renderPillarAudit(store)),
    part('activity', () => renderActivity(store)),
  );
}
